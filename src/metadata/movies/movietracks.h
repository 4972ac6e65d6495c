#pragma once

#include "metadata/movies/movie.h"
#include "metadata/movies/movierecords.h"

// The codes under which codecs are kept: those of QuickTime, and those made of FFmpeg's names.
struct CodecCodes {
    quint32 (*video)(const AVCodecParameters &);
    quint32 (*sound)(const AVCodecParameters &);
};
extern const CodecCodes quickTimeCodes, containerCodes;

// Duration, size, exact frame rate, codec, time code, sound tracks, subtitles and chapters.
void readMovieTracks(const Movie &movie, const CodecCodes &codes, MovieRecords &records);
// In bits a second; 0: unknown.
qint64 bitRateOfFile(const Movie &movie);
qint64 bitRateOfVideo(const Movie &movie);
QString colorProfileName(const AVCodecParameters &video); // "BT.709 (1-1-1)"; null when it names none
