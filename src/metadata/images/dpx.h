#pragma once

#include "metadata/client/helperprotocol.h"

#include <QSize>

// The headers of a DPX picture (SMPTE 268M), of which FFmpeg decodes the pixels:
//     0  "SDPX": big-endian, "XPDS": little-endian
//     4  u32  where the pixels begin
//    28  u32  length of the industry headers: 128 television, 256 film, else both
//   772  u32  width          776  u32  height
//  1664  the industry headers: that of film has 256 bytes, that of television begins with a u32, the time
//        code as four pairs of decimal digits
struct DpxHeader {
    QSize size;
    QString timeCodeString; // null without a time code

    static std::optional<DpxHeader> decode(QByteArrayView firstBytes);
};

// Size, thumbnail (0: none) and, as "comment", the time code. Empty when it is no DPX file.
std::optional<cgSimpleResult> dpxRecords(const QString &path, quint32 thumbSize);
