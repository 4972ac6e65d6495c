#pragma once

#include "metadata/client/helperprotocol.h"

#include <QSize>

// The headers of a DPX picture (SMPTE 268M). FFmpeg decodes the pixels.
//     0  "SDPX": big-endian, "XPDS": little-endian
//     4  u32  where the pixels begin
//    28  u32  length of the industry headers: 128 for television, 256 for film, else both
//   772  u32  width          776  u32  height
//  1664  the industry headers: 256 bytes for film, then the one for television, which begins with a u32: the
//        time code as four pairs of decimal digits
struct DpxHeader {
    QSize size;
    QString timeCodeString; // null if there is none

    static std::optional<DpxHeader> decode(QByteArrayView firstBytes);
};

// Reads the size, the thumbnail (none if `thumbSize` is 0) and, as "comment", the time code. Empty if the
// file isn't a DPX file.
std::optional<cgSimpleResult> dpxRecords(const QString &path, quint32 thumbSize);
