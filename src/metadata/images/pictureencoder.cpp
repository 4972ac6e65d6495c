#include "metadata/images/pictureencoder.h"

#include "core/formats/jpegdata.h"
#include "metadata/pictures/keptmetadata.h"

#include <QBuffer>
#include <QImageWriter>

// A picture without a profile has the colours of sRGB, as everybody shows it.
static QImage inColorSpace(const QImage &picture, const QColorSpace &wanted)
{
    if (!wanted.isValid())
        return picture;
    const bool isDeep = picture.depth() > 32 || picture.format() == QImage::Format_Grayscale16;
    QImage colored = picture.convertToFormat(picture.hasAlphaChannel()
            ? (isDeep ? QImage::Format_RGBA64 : QImage::Format_ARGB32)
            : (isDeep ? QImage::Format_RGBX64 : QImage::Format_RGB32));
    colored.setColorSpace(picture.colorSpace().isValid() ? picture.colorSpace() : QColorSpace::SRgb);
    return colored.convertedToColorSpace(wanted);
}

static QByteArray withQt(const QImage &picture, const char *format, int quality = -1)
{
    QByteArray data;
    QBuffer buffer(&data);
    QImageWriter writer(&buffer, format);
    writer.setQuality(quality);
    if (writer.format() == "tiff")
        writer.setCompression(1); // LZW, which loses nothing
    return writer.write(picture) ? data : QByteArray();
}

QByteArray encodedPicture(const QImage &picture, const PictureOrder &order, const QString &path)
{
    const QImage colored = inColorSpace(picture, order.colorSpace);
    if (colored.isNull())
        return {};
    KeptMetadata metadata(path, order);
    const QColorSpace colors = colored.colorSpace();
    metadata.describePicture(colored.size(), !colors.isValid() || colors == QColorSpace(QColorSpace::SRgb));
    switch (order.format) {
    case PictureFormat::Jpeg:
        return metadata.into(withQt(onWhite(colored), "jpeg", order.quality));
    case PictureFormat::Tiff:
        return metadata.into(withQt(colored, "tiff"));
    case PictureFormat::Png:
        return metadata.into(withQt(colored, "png"));
    case PictureFormat::Heic:
        return heicData(colored, order.quality, metadata.exif(), metadata.xmp());
    }
    return {};
}
