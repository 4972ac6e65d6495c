#pragma once

#include "catalog/media/mediainfo.h"
#include "catalog/records/itemdetails.h"

#include <optional>

// What people read about an item's media, made of its media information. Null when there is nothing to say.

// The whole in one line.
QString miGetMediaInfoStringRef(const tmMediaInfo &info, const ItemDetails &details);
// Duration in seconds, also when it is too long for the media information.
quint64 miGetDuration(const tmMediaInfo &info, const ItemDetails &details);

namespace PhotoText {
enum Code : int { PixelSize = 0, Format = 1, Resolution = 2 };
}
QString miGetPhotoInfo(const tmMediaInfo &info, PhotoText::Code kind);

namespace AudioValue {
enum Code : int { BitRate = 1, SampleRate = 2, BitsPerSample = 3, Channels = 4 }; // kbit/s, Hz
}
int miGetAudioInfo(AudioValue::Code selector, const tmMediaInfo &info, quint32 *value);

namespace AudioText {
enum Code : int { Duration = 1, BitRate = 2, SampleRate = 3, Channels = 4 };
}
QString miGetAudioString(AudioText::Code kind, const tmMediaInfo &info);
QString miBroadcastWaveID(const QString &comment); // the identifier among the lines that its reader stores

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
