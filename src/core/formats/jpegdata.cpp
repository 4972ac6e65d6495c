#include "core/formats/jpegdata.h"

#include <QBuffer>
#include <QColorSpace>
#include <QImageWriter>
#include <QPainter>
#include <cmath>

static constexpr double thumbnailQuality = 0.2;

// People who set the quality to 20% still expect a good picture, but at 20% of the encoder's own scale they
// would see blocks.
int encoderQuality(double quality)
{
    constexpr double worst = 40, best = 100;
    return int(std::lround(worst + (best - worst) * qBound(0.0, quality, 1.0)));
}

QImage onWhite(const QImage &image)
{
    if (!image.hasAlphaChannel())
        return image;
    QImage result(image.size(), QImage::Format_RGB32);
    result.fill(Qt::white);
    QPainter(&result).drawImage(0, 0, image);
    return result;
}

bool hasGrayOrInkProfile(const QImage &image)
{
    constexpr qsizetype kindOfColors = 16; // position in an ICC profile
    const QByteArray profile = image.colorSpace().iccProfile();
    return !profile.isEmpty() && profile.mid(kindOfColors, 4) != "RGB ";
}

QImage inRgb(const QImage &original)
{
    const QImage image = hasGrayOrInkProfile(original) ? inSRgb(original) : original;
    constexpr int usualDepth = 32;
    const bool isDeep = image.depth() > usualDepth || image.format() == QImage::Format_Grayscale16;
    if (image.hasAlphaChannel())
        return image.convertToFormat(
            isDeep ? QImage::Format_RGBA64_Premultiplied : QImage::Format_ARGB32_Premultiplied);
    return image.convertToFormat(isDeep ? QImage::Format_RGBX64 : QImage::Format_RGB32);
}

QImage inSRgb(const QImage &image)
{
    const QColorSpace sRgb(QColorSpace::SRgb);
    return image.colorSpace().isValid() && image.colorSpace() != sRgb ? image.convertedToColorSpace(sRgb)
                                                                      : image;
}

QImage withoutTexts(const QImage &image)
{
    QImage plain(image.constBits(), image.width(), image.height(), image.bytesPerLine(), image.format());
    plain.setColorTable(image.colorTable());
    plain.setColorSpace(image.colorSpace());
    plain.setDotsPerMeterX(image.dotsPerMeterX());
    plain.setDotsPerMeterY(image.dotsPerMeterY());
    return plain;
}

QByteArray jpegData(const QImage &image, double quality)
{
    constexpr int dotsPerMeter = 2835; // 72 dpi
    if (image.isNull())
        return {};
    const QImage colored = onWhite(inSRgb(image));
    QImage plain = withoutTexts(colored);
    plain.setDotsPerMeterX(dotsPerMeter);
    plain.setDotsPerMeterY(dotsPerMeter);
    plain.setColorSpace({}); // a profile would be larger than the picture
    QByteArray data;
    QBuffer buffer(&data);
    QImageWriter writer(&buffer, "jpeg");
    writer.setQuality(encoderQuality(quality));
    return writer.write(plain) ? data : QByteArray();
}

static QImage scaled(const QImage &image, double longestEdge)
{
    constexpr double smallestEdge = 64, smallestSide = 5;
    if (longestEdge < smallestEdge || image.width() < smallestSide || image.height() < smallestSide)
        return {};
    const double factor = std::max(1.0, std::max(image.width(), image.height()) / longestEdge);
    if (image.width() / factor < smallestSide || image.height() / factor < smallestSide)
        return {};
    if (factor == 1)
        return image;
    const QSize size(int(std::lround(image.width() / factor)), int(std::lround(image.height() / factor)));
    return image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

QByteArray scaledJPEGDatafor(const QImage &image, double longestEdge, double quality)
{
    return jpegData(scaled(image, longestEdge), quality);
}

QByteArray scaledAndMirroredJPEGDataFor(const QImage &image, double longestEdge, double quality)
{
    return jpegData(scaled(image, longestEdge).mirrored(true, false), quality);
}

QByteArray dataFromNSImageMaxBytes(const QImage &image, int longestSide, qint64 mostBytes, double quality)
{
    constexpr int smallestSide = 64, sideStep = 32;
    constexpr int qualityStep = 5, worstQuality = 10; // in hundredths, to avoid rounding errors
    int hundredths = int(std::lround(quality * 100));
    for (int side = longestSide - sideStep; side >= smallestSide; side -= sideStep) {
        hundredths -= qualityStep;
        if (hundredths <= 0)
            hundredths = worstQuality;
        const QByteArray data = scaledJPEGDatafor(image, side, hundredths / 100.0);
        if (!data.isEmpty() && data.size() <= mostBytes)
            return data;
    }
    return {};
}

QByteArray compressedJPGDataWithMaxSize(const QImage &image, quint32 limit)
{
    constexpr int smallestEdge = 64, edgeStep = 16;
    constexpr double worstQuality = 0.05, qualityStep = 0.05;
    int edge = std::max(image.width(), image.height());
    double quality = thumbnailQuality;
    QByteArray data = scaledJPEGDatafor(image, edge, quality);
    while (data.size() > qsizetype(limit)) {
        if (quality > worstQuality + qualityStep / 2)
            quality -= qualityStep;
        else
            edge -= edgeStep;
        if (edge <= smallestEdge)
            return {};
        data = scaledJPEGDatafor(image, edge, quality);
    }
    return data;
}
