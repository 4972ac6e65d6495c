#pragma once

#include <QImage>
#include <functional>
#include <optional>

class crashGuardBlock;

// The one way for the main program to the picture in a file: Glintwick decodes it, so a file that crashes
// its decoder costs nothing but that picture. Upright, with the longer side at most that long, and in the
// colour space of its profile (inSRgb() for the screen). Null when the file has none.
//
// From any thread; it waits, so better not from the main one. `isWanted` is asked there now and then.
QImage pictureOfFile(const QString &path, int longestSide, const std::function<bool()> &isWanted = {});

// For single requests outside of cataloguing: lends a helper that is idle, or else a new one.
void withIdleHelper(const std::function<bool()> &isWanted, const std::function<void(crashGuardBlock &)> &ask);

// A picture on its way through the pipe, little-endian:
//    0  u32  width
//    4  u32  height
//    8  u32  1: it has transparent parts
//   12  u32  length of the ICC profile, which follows
// and then the rows from the top, each pixel a 32-bit 0xAARRGGBB as this computer stores it.
struct HelperPicture {
    static constexpr int longestSide = 16384;
    static constexpr quint32 headSize = 16;
    static constexpr quint32 largestProfile = 4 << 20;
    QImage image;

    QByteArray encode() const; // empty without a picture
    static std::optional<HelperPicture> decode(QByteArrayView bytes);
};
