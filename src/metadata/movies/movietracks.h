#pragma once

#include "metadata/movies/movie.h"
#include "metadata/movies/movierecords.h"

// Functions that return the code a catalog stores for a codec: QuickTime's own, or one made from FFmpeg's
// name.
struct CodecCodes {
    quint32 (*video)(const AVCodecParameters &);
    quint32 (*sound)(const AVCodecParameters &);
};
extern const CodecCodes quickTimeCodes, containerCodes;

// Reads the duration, size, exact frame rate, codec, time code, audio tracks, subtitles and chapters.
void readMovieTracks(const Movie &movie, const CodecCodes &codes, MovieRecords &records);
// In bits per second; 0: unknown.
qint64 bitRateOfFile(const Movie &movie);
qint64 bitRateOfVideo(const Movie &movie);
// The name has the form "BT.709 (1-1-1)"; null if the track names none.
QString colorProfileName(const AVCodecParameters &video);
