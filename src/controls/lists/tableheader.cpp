/*
 * Paints the column titles and provides the arrow that the outline view shares for its folders.
 * QHeaderView calls paintSection for the visible columns, and paintEvent then fills what they
 * leave free. The room that paintSection takes for the sort arrow is already part of the width
 * from sectionSizeFromContents.
 */
#include "controls/lists/tableheader.h"

#include "controls/lists/listcells.h"
#include "controls/look/appearance.h"

#include <QPainter>

static constexpr int indicatorRoom = 14;

void drawChevron(QPainter &painter, const QPointF &centre, Qt::ArrowType direction, const QColor &color)
{
    static constexpr QPointF pointingDown[] = {{-3.5, -1.75}, {0, 1.75}, {3.5, -1.75}};
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(centre);
    // Qt turns clockwise for positive angles, so -90 takes the tip from (0, 1.75) to (1.75, 0),
    // which points right.
    painter.rotate(direction == Qt::UpArrow ? 180 : direction == Qt::RightArrow ? -90 : 0);
    painter.setPen(QPen(color, 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.drawPolyline(pointingDown, std::size(pointingDown));
    painter.restore();
}

VXColorTableHeader::VXColorTableHeader(QWidget *parent)
    : QHeaderView(Qt::Horizontal, parent)
{
    setStretchLastSection(true);
}

static void drawBackground(QPainter &painter, const QRect &rect)
{
    const KVAppearance &colors = KVAppearance::singleton();
    painter.fillRect(rect, colors.secondaryBackgroundColor());
    painter.fillRect(rect.x(), rect.bottom(), rect.width(), 1, colors.dividerColor());
}

void VXColorTableHeader::paintEvent(QPaintEvent *event)
{
    QHeaderView::paintEvent(event);
    QPainter painter(viewport());
    // Columns 300 wide in a view of 400 leave 300 to 399. If they reach the right edge, the
    // rectangle is empty and isValid() is false.
    const QRect beyondColumns = viewport()->rect().adjusted(length() - offset(), 0, 0, 0);
    if (beyondColumns.isValid())
        drawBackground(painter, beyondColumns);
}

void VXColorTableHeader::paintSection(QPainter *painter, const QRect &rect, int column) const
{
    const KVAppearance &colors = KVAppearance::singleton();
    drawBackground(*painter, rect);
    // In a header 24 high, the line covers 5 to 17. That leaves 5 pixels above it and 5 between it
    // and the divider at 23.
    painter->fillRect(rect.right(), rect.y() + 5, 1, rect.height() - 11, colors.dividerColor());

    const bool isSorted = isSortIndicatorShown() && sortIndicatorSection() == column;
    QRect title = rect.adjusted(QSRPlainTextCell::margin, 0, -QSRPlainTextCell::margin, -1);
    if (isSorted) {
        // The arrow spans about 7 pixels, from 8 to 1 left of the title's edge, within the 14 that
        // the title then gives up.
        drawChevron(*painter, QPointF(title.right() - 4.5, QRectF(title).center().y()),
            sortIndicatorOrder() == Qt::AscendingOrder ? Qt::UpArrow : Qt::DownArrow, colors.iconColor());
        title.setRight(title.right() - indicatorRoom);
    }
    const bool isRightAligned =
        model()->headerData(column, Qt::Horizontal, Qt::TextAlignmentRole).toInt() & Qt::AlignRight;
    const QString text = model()->headerData(column, Qt::Horizontal).toString();
    painter->setFont(font());
    painter->setPen(isSorted ? colors.textColor() : colors.secondaryTextColor());
    painter->drawText(title, Qt::AlignVCenter | (isRightAligned ? Qt::AlignRight : Qt::AlignLeft),
        fontMetrics().elidedText(text, Qt::ElideMiddle, title.width()));
}

QSize VXColorTableHeader::sectionSizeFromContents(int column) const
{
    const int text = fontMetrics().horizontalAdvance(model()->headerData(column, Qt::Horizontal).toString());
    // The indicator's room is included for unsorted columns too, so sorting doesn't shorten a
    // title. Text 60 wide leaves 61 for the title in a sorted column.
    return {text + 1 + 2 * QSRPlainTextCell::margin + indicatorRoom, QSRPlainTextCell::rowHeight(font()) + 3};
}
