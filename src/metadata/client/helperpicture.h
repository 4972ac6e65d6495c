#pragma once

#include <QImage>
#include <functional>
#include <optional>

class crashGuardBlock;

struct FilePicture {
    QImage image; // upright, in the colours of its profile (inSRgb() for the screen); null: there is none
    QSize fileSize; // of the upright picture in the file
};

// The one way for the main program to the picture in a file: Glintwick decodes it, so a file that crashes
// its decoder costs nothing but that picture. No side is longer than asked for, and nothing is enlarged; 0 is
// full size. Of a camera file comes the preview in it, where that is large enough.
//
// From any thread; it waits, so never on the main one. `isWanted` is asked there now and then.
FilePicture loadImageFromURL(
    const QString &path, int longestSide, const std::function<bool()> &isWanted = {});
// As large as fits into that.
FilePicture loadImageFromURL(
    const QString &path, const QSize &within, const std::function<bool()> &isWanted = {});
// The same for a picture that came from the web or stands in a foreign file.
FilePicture loadImageFromData(
    const QByteArray &picture, int longestSide, const std::function<bool()> &isWanted = {});

// For single requests outside of cataloguing: lends a helper that is idle, or else a new one.
void withIdleHelper(const std::function<bool()> &isWanted, const std::function<void(crashGuardBlock &)> &ask);

// A picture on its way through the pipe, little-endian:
//    0  u32  width
//    4  u32  height
//    8  u32  1: it has transparent parts
//   12  u32  width in the file
//   16  u32  height in the file
//   20  u32  length of the ICC profile
// and then the rows from the top, each pixel a 32-bit 0xAARRGGBB as this computer stores it, and the profile.
struct HelperPicture : FilePicture {
    static constexpr int longestSide = 65535;
    static constexpr int longestSideInFile = 1 << 24; // far beyond any panorama
    static constexpr qint64 mostPixels = 256 << 20; // larger pictures come reduced, also at full size
    static constexpr quint32 headSize = 24;
    static constexpr quint32 largestProfile = 4 << 20;

    // The size that is asked for, as the parameter of the request.
    static quint32 encodeWithin(const QSize &size); // an empty one: full size
    static QSize decodeWithin(quint32 parameter);

    QByteArray encode() const; // empty without a picture
    static std::optional<HelperPicture> decode(const QByteArray &bytes); // shares them
};
