#pragma once

#include "metadata/pictures/pictureexport.h"

#include <optional>

// What Glintwick is to make of a file's picture. Little-endian:
//    0  u32  longest side, 0 = full size
//    4  u8   PictureFormat    5  u8  1 = pixels are wanted (HelperPicture)
//    6  u8   1 = with EXIF    7  u8  1 = with IPTC    8  u8  quality, 0 to 100
//    9  u32  length of the ICC profile to convert to, which follows
// and then, where it takes the place of the file's picture, a HelperPicture.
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
