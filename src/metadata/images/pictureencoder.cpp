#include "metadata/images/pictureencoder.h"

#include "core/formats/jpegdata.h"
#include "metadata/pictures/keptmetadata.h"

#include <QBuffer>
#include <QImageWriter>

// A picture without a profile has the colours of sRGB, as everybody shows it.
static QImage inColorSpace(const QImage &picture, QColorSpace wanted)
{
    constexpr qsizetype kindOfColors = 16; // in a profile
    const bool isGray = picture.colorSpace().iccProfile().mid(kindOfColors, 4) == "GRAY";
    if (!wanted.isValid() && isGray)
        wanted = QColorSpace::SRgb; // not every format takes such a profile
    if (!wanted.isValid())
        return picture;
    QImage colored = inRgb(picture);
    if (!colored.colorSpace().isValid())
        colored.setColorSpace(QColorSpace::SRgb);
    colored.convertToColorSpace(wanted);
    colored.setColorSpace({}); // a profile that means the same would stay
    colored.setColorSpace(wanted);
    return colored;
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
