#pragma once

#include <QImage>
#include <functional>
#include <optional>

class crashGuardBlock;

struct FilePicture {
    // Upright, in the colors of its profile (use inSRgb() for the screen). Null if there is none.
    QImage image;
    QSize fileSize; // full size of the upright picture in the file
};

// The main program reads pictures in files only through these functions: Glintwick decodes them, so a file
// that crashes the decoder costs only that picture. The result's longer side is at most `longestSide`, and
// pictures are never enlarged; 0 asks for full size. For a camera's raw file, the embedded preview is used if
// it is large enough.
//
// Call this on any thread except the main one, because it waits. It calls `isWanted` on the same thread from
// time to time; false cancels.
FilePicture loadImageFromURL(
    const QString &path, int longestSide, const std::function<bool()> &isWanted = {});
// The largest picture that fits into `within`.
FilePicture loadImageFromURL(
    const QString &path, const QSize &within, const std::function<bool()> &isWanted = {});
// The same for a picture from the web or from another program's file.
FilePicture loadImageFromData(
    const QByteArray &picture, int longestSide, const std::function<bool()> &isWanted = {});

// For single requests outside of cataloging: calls `ask` with an idle helper, or starts a new one.
void withIdleHelper(const std::function<bool()> &isWanted, const std::function<void(crashGuardBlock &)> &ask);

// The format of a picture in the pipe, little-endian:
//    0  u32  width
//    4  u32  height
//    8  u32  1: it has transparency
//   12  u32  width in the file
//   16  u32  height in the file
//   20  u32  length of the ICC profile
// Then come the rows from top to bottom, each pixel as a 32-bit 0xAARRGGBB in this computer's byte order, and
// then the profile.
struct HelperPicture : FilePicture {
    static constexpr int longestSide = 65535;
    static constexpr int longestSideInFile = 1 << 24; // much larger than any panorama
    // Larger pictures are scaled down, even if full size was asked for.
    static constexpr qint64 mostPixels = 256 << 20;
    static constexpr quint32 headSize = 24;
    static constexpr quint32 largestProfile = 4 << 20;

    // The requested size as the parameter of a request.
    static quint32 encodeWithin(const QSize &size); // an empty size asks for full size
    static QSize decodeWithin(quint32 parameter);

    QByteArray encode() const; // empty if there is no picture
    // The picture shares the memory of `bytes`.
    static std::optional<HelperPicture> decode(const QByteArray &bytes);
};
