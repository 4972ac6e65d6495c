#pragma once

#include "mediatools/converting/conversionchoice.h"
#include "mediatools/converting/conversionorder.h"

// The options for converting videos. Each number is an index into the table that the menu shows.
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
    QString replacementAudioFilePath; // used with OtherAudio

    // Otherwise, the video and audio options don't matter.
    bool makesFilm() const { return fileFormatWanted < Srt; }
};

const ConversionChoices &movieFormats();
const ConversionChoices &videoCodecs();
const ConversionChoices &videoSizes();
const ConversionChoices &videoBitrates();
const ConversionChoices &frameRates();
const ConversionChoices &movieAudioFormats();

// Reads the tracks and colors of the source file.
ConversionOrder movieArguments(const MovieConversion &wanted, const QString &source);
