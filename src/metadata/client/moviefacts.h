#pragma once

#include "catalog/records/itemdetails.h"

#include <QSize>
#include <optional>

// The properties of a video, before the catalog rounds them. As a reply of Glintwick, little-endian:
//    0  u64  duration in microseconds     24  u32  video codec
//    8  u32  width    12  u32  height     28  u8   flags: 1 = frames can be decoded, 2 = ends early
//   16  u64  frames per million seconds  29  16 bytes  AudioTrack, all 0 if there is none
//   45       the time code, UTF-8
struct MovieFacts {
    double duration = 0; // seconds
    QSize size = {0, 0}; // as shown on the screen
    double frameRate = 0;
    quint32 videoCodec = 0; // its first character most significant
    bool hasFrames = false;
    bool endsEarly = false; // the file is incomplete, and its last frames are missing
    AudioTrack firstSound;
    QString timeCode;

    QByteArray encode() const;
    static std::optional<MovieFacts> decode(QByteArrayView bytes);
};
