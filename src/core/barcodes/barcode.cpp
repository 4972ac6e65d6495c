#include "core/barcodes/barcode.h"

#include "core/base/format.h"
#include "core/base/log.h"

#include <QPainter>

#define ZX_USE_UTF8
#include <ZXing/BitMatrix.h>
#include <ZXing/CharacterSet.h>
#include <ZXing/MultiFormatWriter.h>
#include <ZXing/ReadBarcode.h>

QImage pdf417Barcode(const QString &text)
{
    try {
        const ZXing::BitMatrix modules = ZXing::MultiFormatWriter(ZXing::BarcodeFormat::PDF417)
                                             .setEncoding(ZXing::CharacterSet::UTF8) // needed for Japanese
                                             .encode(text.toStdString(), 0, 0);
        QImage barcode(modules.width(), modules.height(), QImage::Format_Grayscale8);
        for (int y = 0; y < modules.height(); ++y) {
            for (int x = 0; x < modules.width(); ++x)
                barcode.scanLine(y)[x] = modules.get(x, y) ? 0 : 255;
        }
        return barcode;
    } catch (const std::exception &error) {
        TavLog(formatText("error generating barcode %@", {error.what()}));
        return {};
    }
}

void drawBarcode(QPainter &painter, const QRectF &target, const QImage &barcode)
{
    painter.fillRect(target, Qt::white);
    const auto line = [&](int y) {
        return QByteArrayView(reinterpret_cast<const char *>(barcode.constScanLine(y)), barcode.width());
    };
    const double width = target.width() / barcode.width(), height = target.height() / barcode.height();
    for (int top = 0, bottom; top < barcode.height(); top = bottom) {
        for (bottom = top + 1; bottom < barcode.height() && line(bottom) == line(top); ++bottom) { }
        const QByteArrayView modules = line(top);
        for (int begin = 0, end; begin < modules.size(); begin = end) {
            for (end = begin + 1; end < modules.size() && modules[end] == modules[begin]; ++end) { }
            if (modules[begin] == 0)
                painter.fillRect(QRectF(target.x() + begin * width, target.y() + top * height,
                                     (end - begin) * width, (bottom - top) * height),
                    Qt::black);
        }
    }
}

// For this kind of barcode, the library only reports the line on which it was read.
static QRect bandAround(const ZXing::Position &line)
{
    constexpr int margin = 20;
    QPolygon corners;
    for (const ZXing::PointI &corner : line)
        corners << QPoint(corner.x, corner.y);
    const QRect box = corners.boundingRect();
    const int height = qMax(box.width(), box.height()) / 2;
    QRect band({}, box.size().expandedTo({height, height}));
    band.moveCenter(box.center());
    return band.adjusted(-margin, -margin, margin, margin);
}

std::optional<ProductCode> findProductCode(const QImage &picture)
{
    using ZXing::BarcodeFormat;
    const QImage gray = picture.convertToFormat(QImage::Format_Grayscale8);
    if (gray.isNull())
        return {}; // some versions of the library throw an exception
    const ZXing::ImageView view(
        gray.constBits(), gray.width(), gray.height(), ZXing::ImageFormat::Lum, int(gray.bytesPerLine()));
    const ZXing::Result found = ZXing::ReadBarcode(view,
        ZXing::DecodeHints().setFormats(
            BarcodeFormat::EAN13 | BarcodeFormat::EAN8 | BarcodeFormat::UPCA | BarcodeFormat::UPCE));
    if (!found.isValid())
        return {};
    return ProductCode{QString::fromStdString(found.text()), bandAround(found.position()) & gray.rect()};
}
