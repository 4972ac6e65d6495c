#pragma once

#include <QImage>

class QPainter;

// An A4 sheet of labels. All measurements are in points.
namespace LabelSheet {
constexpr int columns = 2, rows = 27;
QRectF labelAt(int row, int column); // relative to the top left corner of the paper
}

// A label for a medium, which says which catalog it belongs to.
struct BarcodeLabel {
    QImage barcode; // from pdf417Barcode()
    QString title;
    QString secondLine;

    void draw(QPainter &painter, const QRectF &label) const; // the rectangle is in points
};
