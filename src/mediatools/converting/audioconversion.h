#pragma once

#include "mediatools/converting/conversionchoice.h"
#include "mediatools/converting/conversionorder.h"

// The options for converting songs. Those with a table of the same name are indexes into it.
struct AudioConversion {
    enum Format : int { Mp3, M4a, Alac, Aiff, Wav, Flac, Ogg, Caf };

    int fileFormatWanted = Mp3;
    int audioBitrateWanted = 0;
    int audioChannelWanted = 0;
    bool audioBitrateVBR = false; // variable bit rate in the best quality
    quint32 audioSampleRateWanted = 0; // in Hz; 0 keeps the original rate
    bool copyMetadata = true;
};

const ConversionChoices &audioFormats();
const ConversionChoices &sampleRates();

// Reads the tracks of the source file.
ConversionOrder audioArguments(const AudioConversion &wanted, const QString &source);
