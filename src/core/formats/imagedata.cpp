#include "core/formats/imagedata.h"

#include "core/base/bytes.h"
#include "core/formats/jpegdata.h"

#include <QBuffer>
#include <QImageReader>

static constexpr int largestPicture = 2048; // in megabytes; Qt's default is too small for today's photos

bool isFormatOfPixels(const QByteArray &format)
{
    return !format.isEmpty() && !format.startsWith("svg");
}

bool isPictureOfPixels(const QByteArray &data)
{
    QBuffer buffer;
    buffer.setData(data);
    return isFormatOfPixels(QImageReader(&buffer).format());
}

QImage storedPicture(const QByteArray &data)
{
    QBuffer buffer;
    buffer.setData(data);
    QImageReader reader(&buffer);
    return isFormatOfPixels(reader.format()) ? reader.read() : QImage();
}

QImage imageFromData(const QByteArray &data, int maximumSize)
{
    static const bool limitIsSet = (QImageReader::setAllocationLimit(largestPicture), true);
    Q_UNUSED(limitIsSet);
    QBuffer buffer;
    buffer.setData(data);
    QImageReader reader(&buffer);
    if (!isFormatOfPixels(reader.format()))
        return {};
    reader.setAutoTransform(true);
    const QSize full = reader.size();
    if (qMax(full.width(), full.height()) > maximumSize)
        reader.setScaledSize(full.scaled(maximumSize, maximumSize, Qt::KeepAspectRatio).expandedTo({1, 1}));
    const QImage image = reader.read();
    if (qMax(image.width(), image.height()) <= maximumSize)
        return image;
    return image.scaled(maximumSize, maximumSize, Qt::KeepAspectRatio, Qt::SmoothTransformation);
}

QByteArray resizeJPGDataAs(const QByteArray &data, int maximumSize, const QByteArray &format)
{
    const QImage image = imageFromData(data, maximumSize);
    QByteArray result;
    QBuffer buffer(&result);
    buffer.open(QIODevice::WriteOnly);
    return !image.isNull() && onWhite(image).save(&buffer, format.constData()) ? result : QByteArray();
}

QByteArray icnsDataWithWidth(const QImage &image, int width)
{
    const char *type = width == 128 ? "ic07" : width == 256 ? "ic08" : width == 512 ? "ic09" : nullptr;
    if (!type || image.isNull())
        return {};
    QByteArray png;
    QBuffer buffer(&png);
    buffer.open(QIODevice::WriteOnly);
    if (!image.scaled(width, width, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).save(&buffer, "png"))
        return {};
    constexpr qsizetype header = 8;
    ByteWriter writer(ByteReader::BigEndian);
    writer.bytes("icns").u32(quint32(2 * header + png.size()));
    writer.bytes(type).u32(quint32(header + png.size())).bytes(png);
    return writer.result();
}
