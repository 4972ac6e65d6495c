#pragma once

#include <QImage>

// The text as a PDF417 barcode, black on white, within the white margin that scanners need. A module is one
// pixel wide, so it must be enlarged by whole numbers or drawn by drawBarcode(). Null when no barcode can
// hold the text.
QImage pdf417Barcode(const QString &text);

class QPainter;
class QRectF;

// Fills the rectangle. The modules are drawn as shapes: a stretched picture would blur in print.
void drawBarcode(QPainter &painter, const QRectF &target, const QImage &barcode);
