#pragma once

#include <QImage>
#include <QString>
#include <memory>

struct exifDataRecord;

// Where a picture lies: in a file, or in memory when the path is empty.
struct ImageFile {
    QString path;
    QByteArray bytes;

    QByteArray firstBytes() const;
    std::unique_ptr<QIODevice> device() const; // open; null when that fails
};

enum class ColorModel { Other, Rgb, Gray, Cmyk };

struct ImageFacts {
    QSize size;
    int orientation = 0; // 1 to 8, as EXIF counts, of size and pixels alike; 0: as the file's tags say
    int depth = 0; // bits of a channel
    ColorModel model = ColorModel::Other;
    int dotsPerInchX = 0;
    int dotsPerInchY = 0;
    int whiteLevel = 0; // of a camera's raw values
};

// One way to get a picture out of a file. Each kind of decoder has one function to open a file: it answers
// null for a file that is not its own.
class ImageDecoder {
public:
    virtual ~ImageDecoder() = default;
    virtual ImageFacts facts() const = 0;
    // The picture, no more reduced than to this longer side; null when it cannot be decoded.
    virtual QImage decode(int longestSide) = 0;
    // A small picture that lies beside the large one; null when there is none.
    virtual QImage embedded(int) { return {}; }
    // What only the decoder knows of the camera.
    virtual void complete(exifDataRecord &) const { }
};
using DecoderRef = std::unique_ptr<ImageDecoder>;

DecoderRef openWithQt(const ImageFile &); // JPEG, PNG, TIFF, GIF, BMP, WebP, ICNS
DecoderRef openHeif(const ImageFile &); // HEIC, AVIF
DecoderRef openRaw(const ImageFile &); // cameras' own formats, DNG
DecoderRef openWithFfmpeg(const ImageFile &); // JPEG 2000, JPEG XL, OpenEXR, DPX, FITS
DecoderRef openTarga(const ImageFile &); // has no mark, so ask only for files of that name
DecoderRef openPhotoshop(const ImageFile &);
DecoderRef openRadiance(const ImageFile &);

// What a large Photoshop document (.psb) says about itself, in the form of an ordinary one.
QByteArray headOfLargeDocument(const QString &path);

// A few bytes can claim any size. What is larger is not decoded: it would take more than two gigabytes.
inline constexpr qint64 mostPixels = 512 << 20;

// For decoders that cannot do it while they decode.
QImage reducedTo(const QImage &image, int longestSide);
