#pragma once

#include <QImage>
#include <QString>
#include <memory>

struct exifDataRecord;

// An encoded picture, either in a file or in memory (if the path is empty).
struct ImageFile {
    QString path;
    QByteArray bytes;

    QByteArray firstBytes() const;
    std::unique_ptr<QIODevice> device() const; // already open; null on failure
};

enum class ColorModel { Other, Rgb, Gray, Cmyk };

struct ImageFacts {
    QSize size;
    int orientation = 0; // 1 to 8, as EXIF counts, for both size and pixels; 0: use the file's tags
    int depth = 0; // bits per channel
    ColorModel model = ColorModel::Other;
    int dotsPerInchX = 0;
    int dotsPerInchY = 0;
    int whiteLevel = 0; // for raw files from cameras
};

// Decodes one picture file. Each kind of decoder has a function that opens a file, and returns null if it
// doesn't support the file.
class ImageDecoder {
public:
    virtual ~ImageDecoder() = default;
    virtual ImageFacts facts() const = 0;
    // Decodes the picture, scaled down if its longer side exceeds `longestSide`. Null on failure.
    virtual QImage decode(int longestSide) = 0;
    // Whether part of the picture is missing in the file, and decode() fills it with gray, white or black.
    virtual bool isCutOff() const { return false; }
    // A smaller picture that is stored in the same file; null if there is none.
    virtual QImage embedded(int) { return {}; }
    // Adds camera data that only this decoder can read.
    virtual void complete(exifDataRecord &) const { }
};
using DecoderRef = std::unique_ptr<ImageDecoder>;

DecoderRef openWithQt(const ImageFile &); // JPEG, PNG, TIFF, GIF, BMP, WebP, ICNS
DecoderRef openHeif(const ImageFile &); // HEIC, AVIF
DecoderRef openRaw(const ImageFile &); // raw formats of cameras, DNG
DecoderRef openWithFfmpeg(const ImageFile &); // JPEG 2000, JPEG XL, OpenEXR, DPX, FITS
// Targa files have no signature, so call it only for files with that suffix.
DecoderRef openTarga(const ImageFile &);
DecoderRef openPhotoshop(const ImageFile &);
DecoderRef openRadiance(const ImageFile &);

// Returns the metadata sections of a large Photoshop document (.psb) in the form of an ordinary .psd file.
QByteArray headOfLargeDocument(const QString &path);

// A damaged file can claim any size. Larger pictures aren't decoded, because they would need more than 2 GB
// of memory.
inline constexpr qint64 mostPixels = 512 << 20;

// For decoders that can't scale down while they decode.
QImage reducedTo(const QImage &image, int longestSide);
