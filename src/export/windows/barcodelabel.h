#pragma once

#include <QImage>

class QPainter;

// Sheets of labels on A4, in points.
namespace LabelSheet {
constexpr int columns = 2, rows = 27;
QRectF labelAt(int row, int column); // from the top left of the paper
}

// A label that tells which catalogue belongs to a medium.
struct BarcodeLabel {
    QImage barcode; // of pdf417Barcode()
    QString title;
    QString secondLine;

    void draw(QPainter &painter, const QRectF &label) const; // in points
};
