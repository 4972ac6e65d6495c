#pragma once

#include "mediatools/converting/conversionchoice.h"
#include "mediatools/converting/conversionorder.h"

// What people want of songs. The format and what has a table by that name are places in it.
struct AudioConversion {
    enum Format : int { Mp3, M4a, Alac, Aiff, Wav, Flac, Ogg, Caf };

    int fileFormatWanted = Mp3;
    int audioBitrateWanted = 0;
    int audioChannelWanted = 0;
    bool audioBitrateVBR = false; // the best that a variable one can give
    quint32 audioSampleRateWanted = 0; // Hz; 0: as it is
    bool copyMetadata = true;
};

const ConversionChoices &audioFormats();
const ConversionChoices &sampleRates();

// Looks into the source for its tracks.
ConversionOrder audioArguments(const AudioConversion &wanted, const QString &source);
