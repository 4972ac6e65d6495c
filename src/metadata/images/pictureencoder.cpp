#include "metadata/images/pictureencoder.h"

#include "core/formats/jpegdata.h"
#include "metadata/pictures/keptmetadata.h"

#include <QBuffer>
#include <QImageWriter>

// Pictures without a profile are treated as sRGB, as all programs do.
static QImage inColorSpace(const QImage &picture, QColorSpace wanted)
{
    if (!wanted.isValid() && hasGrayOrInkProfile(picture))
        wanted = QColorSpace::SRgb; // some formats don't allow a gray profile
    if (!wanted.isValid())
        return picture;
    QImage colored = inRgb(picture);
    if (!colored.colorSpace().isValid())
        colored.setColorSpace(QColorSpace::SRgb);
    colored.convertToColorSpace(wanted);
    colored.setColorSpace({}); // otherwise, an equivalent profile would stay
    colored.setColorSpace(wanted);
    return colored;
}

// The texts of a PNG can include XMP and EXIF values, such as "exif:GPSLatitude". KeptMetadata writes what
// people want to keep of those, so that no position gets into a picture for the web.
static QImage withChosenTexts(const QImage &picture, const PictureOrder &order)
{
    QImage chosen = withoutTexts(picture);
    for (const QString &name : picture.textKeys()) {
        if (order.keepsIptc && !name.contains(':') && !name.startsWith("Raw profile"))
            chosen.setText(name, picture.text(name));
    }
    return chosen;
}

static QByteArray withQt(const QImage &picture, const char *format, int quality = -1)
{
    QByteArray data;
    QBuffer buffer(&data);
    QImageWriter writer(&buffer, format);
    writer.setQuality(quality);
    if (writer.format() == "tiff")
        writer.setCompression(1); // LZW, which is lossless
    return writer.write(picture) ? data : QByteArray();
}

QByteArray encodedPicture(const QImage &picture, const PictureOrder &order, const QString &path)
{
    const QImage colored = inColorSpace(picture, order.colorSpace);
    if (colored.isNull())
        return {};
    KeptMetadata metadata(path, order);
    const QImage chosen = withChosenTexts(colored, order);
    const QColorSpace colors = colored.colorSpace();
    metadata.describePicture(colored.size(), !colors.isValid() || colors == QColorSpace(QColorSpace::SRgb));
    switch (order.format) {
    case PictureFormat::Jpeg:
        return metadata.into(withQt(onWhite(chosen), "jpeg", order.quality));
    case PictureFormat::Tiff: { // its palettes have no transparent colors, and Qt saves two colors as black
                                // and white
        const bool losesColors = chosen.colorCount() > 0 && (chosen.hasAlphaChannel() || chosen.depth() == 1);
        return metadata.into(withQt(losesColors ? inRgb(chosen) : chosen, "tiff"));
    }
    case PictureFormat::Png:
        return metadata.into(withQt(chosen, "png"));
    case PictureFormat::Heic:
        return heicData(colored, order.quality, metadata.exif(), metadata.xmp());
    }
    return {};
}
