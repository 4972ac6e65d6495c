#pragma once

#include "catalog/media/mediainfo.h"
#include "catalog/records/itemdetails.h"

#include <optional>

// Describes an item's media to people. Null if there is nothing to say.

// Everything in one line.
QString miGetMediaInfoStringRef(const tmMediaInfo &info, const ItemDetails &details);
// In seconds, even if the duration is too long for the media information.
quint64 miGetDuration(const tmMediaInfo &info, const ItemDetails &details);

namespace PhotoText {
enum Code : int { PixelSize = 0, Format = 1, Resolution = 2 };
}
QString miGetPhotoInfo(const tmMediaInfo &info, PhotoText::Code kind);

namespace AudioValue {
enum Code : int { BitRate = 1, SampleRate = 2, BitsPerSample = 3, Channels = 4 }; // in kbit/s and Hz
}
int miGetAudioInfo(AudioValue::Code selector, const tmMediaInfo &info, quint32 *value);

namespace AudioText {
enum Code : int { Duration = 1, BitRate = 2, SampleRate = 3, Channels = 4 };
}
QString miGetAudioString(AudioText::Code kind, const tmMediaInfo &info);
QString miBroadcastWaveID(const QString &comment); // finds the identifier in the comment stored by the reader

namespace VideoText {
enum Code : int {
    Duration = 13,
    FrameSize = 14,
    Codec = 15,
    FrameRate = 16,
    Container = 17,
    AspectRatio = 18
};
}
QString miGetVideoString(VideoText::Code selector, const tmMediaInfo &info);
QString miVideoAspectRatioString(quint32 width, quint32 height);
