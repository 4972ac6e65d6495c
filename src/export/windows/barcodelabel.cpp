/*
 * Calculates where a label lies on a sheet of paper, and draws one label with its barcode in the
 * left half and two lines of text beside it.
 */
#include "export/windows/barcodelabel.h"

#include "core/barcodes/barcode.h"

#include <QPainter>

QRectF LabelSheet::labelAt(int row, int column)
{
    constexpr double paperHeight = 841.89, width = 282, height = 29.52, lowestBottom = 21;
    constexpr double lefts[columns] = {0.3, 292};
    // Rows count from the top, but distances are measured from the bottom edge. The last row has
    // its bottom at 21, so its top is at 841.89 - 21 - 29.52 = 791.37.
    const double bottom = lowestBottom + (rows - 1 - row) * height;
    return {lefts[column], paperHeight - bottom - height, width, height};
}

void BarcodeLabel::draw(QPainter &painter, const QRectF &label) const
{
    // The barcode's white margin may extend beyond the label.
    constexpr double marginLeft = 8, marginAbove = 10;
    drawBarcode(painter,
        {label.x() - marginLeft, label.y() - marginAbove, label.width() / 2,
            label.height() + 2 * marginAbove},
        barcode);

    constexpr double fontSize = 10, firstBaseline = 10, betweenLines = 15; // from the top of the label
    QFont font("Arial");
    font.setPixelSize(int(fontSize));
    painter.setFont(font);
    painter.setPen(Qt::black);
    const QFontMetricsF metrics(font, painter.device());
    // On a label 282 wide, the barcode's area ends at 133 and the text starts at 138.5, which
    // leaves 143.5 for each line.
    const double left = label.center().x() - 2.5, room = label.right() - left;
    const auto drawLine = [&](const QString &text, double baseline) {
        // Line breaks and repeated spaces become single spaces, as each text has just one line.
        const QString line = text.simplified();
        painter.drawText(
            QPointF(left, label.y() + baseline), metrics.elidedText(line, Qt::ElideMiddle, room));
    };
    drawLine(title, firstBaseline);
    drawLine(secondLine, firstBaseline + betweenLines);
}
