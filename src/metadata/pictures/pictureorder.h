#pragma once

#include "metadata/pictures/pictureexport.h"

#include <optional>

// Tells Glintwick how to export a file's picture. Little-endian:
//    0  u32  longest side, 0 = full size
//    4  u8   PictureFormat    5  u8  1 = reply with pixels (HelperPicture)
//    6  u8   1 = with EXIF    7  u8  1 = with IPTC    8  u8  quality, 0 to 100
//    9  u32  length of the ICC profile to convert to, which follows
// If another picture replaces the file's own, a HelperPicture follows.
struct PictureOrder {
    int longestSide = 0;
    PictureFormat format = PictureFormat::Jpeg;
    bool wantsPixels = false;
    bool keepsExif = false;
    bool keepsIptc = false;
    int quality = 0;
    QColorSpace colorSpace;
    QImage picture;

    QByteArray encode() const;
    static std::optional<PictureOrder> decode(QByteArrayView bytes);
};
