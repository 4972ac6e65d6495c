#pragma once

#include "mediatools/converting/conversionchoice.h"
#include "mediatools/converting/conversionorder.h"

// What people want of films. Each number is a place in its table, which the menus show.
struct MovieConversion {
    enum Format : int { Mov, Mp4, Mkv, Avi, Srt, Mp3, M4a };
    enum VideoCodec : int { SameVideo, H264, Hevc };
    enum AudioFormat : int { SameAudio, AudioToMp3, AudioToAac, OtherAudio };

    int fileFormatWanted = Mp4;
    int videoCodecWanted = SameVideo;
    int videoSizeWanted = 0;
    int videoBitrateWanted = 0;
    int videoFPSWanted = 0;
    int audioFormatWanted = SameAudio;
    int audioBitrateWanted = 0;
    int audioChannelWanted = 0;
    bool copyMetadata = true;
    QString replacementAudioFilePath; // for OtherAudio

    bool makesFilm() const { return fileFormatWanted < Srt; } // else all choices of video and audio are moot
};

const ConversionChoices &movieFormats();
const ConversionChoices &videoCodecs();
const ConversionChoices &videoSizes();
const ConversionChoices &videoBitrates();
const ConversionChoices &frameRates();
const ConversionChoices &movieAudioFormats();

// Looks into the source for its tracks and colors.
ConversionOrder movieArguments(const MovieConversion &wanted, const QString &source);
