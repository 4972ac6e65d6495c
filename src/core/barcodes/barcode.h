#pragma once

#include <QImage>
#include <QRect>
#include <QString>
#include <optional>

// The text as a PDF417 barcode, black on white, within the white margin that scanners need. A module is one
// pixel wide, so it must be enlarged by whole numbers or drawn by drawBarcode(). Null when no barcode can
// hold the text.
QImage pdf417Barcode(const QString &text);

class QPainter;
class QRectF;

// Fills the rectangle. The modules are drawn as shapes: a stretched picture would blur in print.
void drawBarcode(QPainter &painter, const QRectF &target, const QImage &barcode);

// The EAN or UPC barcode in a picture, whatever way it is held. Any thread.
struct ProductCode {
    QString digits;
    QRect place; // in the picture, with some room around it
};
std::optional<ProductCode> findProductCode(const QImage &picture);
