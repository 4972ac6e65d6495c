/*
 * Opens an encoded picture as a device, whether it is a file or a byte array, and scales decoded
 * pictures down.
 */
#include "metadata/images/imagedecoder.h"

#include <QBuffer>
#include <QFile>

std::unique_ptr<QIODevice> ImageFile::device() const
{
    std::unique_ptr<QIODevice> device;
    if (path.isEmpty()) {
        auto buffer = std::make_unique<QBuffer>();
        buffer->setData(bytes);
        device = std::move(buffer);
    } else {
        device = std::make_unique<QFile>(path);
    }
    return device->open(QIODevice::ReadOnly) ? std::move(device) : nullptr;
}

QByteArray ImageFile::firstBytes() const
{
    constexpr qint64 enough = 64;
    const std::unique_ptr<QIODevice> file = device();
    return file ? file->read(enough) : QByteArray();
}

QImage reducedTo(const QImage &image, int longestSide)
{
    if (std::max(image.width(), image.height()) <= longestSide)
        return image;
    const QSize size = image.size().scaled(longestSide, longestSide, Qt::KeepAspectRatio);
    // The shorter side can be rounded down to 0: 2000 x 1 pixels reduced to 100 give 100 x 0,
    // which becomes 100 x 1 here.
    return image.scaled(size.expandedTo({1, 1}), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}
