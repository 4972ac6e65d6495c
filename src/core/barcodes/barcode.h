#pragma once

#include <QImage>
#include <QRect>
#include <QString>
#include <optional>

// The text as a PDF417 barcode, black on white, with the white margin that scanners need. Each module of the
// barcode is one pixel, so enlarge the picture only by whole numbers, or use drawBarcode(). Null if the text
// is too long for a barcode.
QImage pdf417Barcode(const QString &text);

class QPainter;
class QRectF;

// Fills the rectangle. Draws the modules as shapes, because a scaled picture would print blurred.
void drawBarcode(QPainter &painter, const QRectF &target, const QImage &barcode);

// Finds an EAN or UPC barcode in a picture, no matter how it is rotated. Any thread.
struct ProductCode {
    QString digits;
    QRect place; // in the picture, with a small margin
};
std::optional<ProductCode> findProductCode(const QImage &picture);
