#pragma once

#include "catalog/records/itemdetails.h"

#include <QSize>
#include <optional>

// What a film is, before the catalogue rounds it. As a reply of Glintwick, little-endian:
//    0  u64  duration in microseconds     24  u32  video codec
//    8  u32  width    12  u32  height     28  u8   1 = frames can be decoded
//   16  u64  frames in a million seconds  29  16 bytes  AudioTrack, all 0 without one
//   45       the time code, UTF-8
struct MovieFacts {
    double duration = 0; // seconds
    QSize size = {0, 0}; // at which it is shown
    double frameRate = 0;
    quint32 videoCodec = 0; // its first character most significant
    bool hasFrames = false;
    AudioTrack firstSound;
    QString timeCode;

    QByteArray encode() const;
    static std::optional<MovieFacts> decode(QByteArrayView bytes);
};
