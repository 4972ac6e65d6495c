/*
 * Paints the rows, their cells and the outline of a drop or menu target in place of Qt's own row
 * painting. QTreeView::paintEvent calls drawRow for the visible rows, which fills the background,
 * sets the text color in the option and lets drawCells pass that on to the delegates.
 * indentationOf also serves the mouse code, so the arrows are drawn where clicks on them are
 * expected.
 */
#include "controls/lists/outlineview.h"

#include "controls/lists/tableheader.h"
#include "controls/look/appearance.h"
#include "controls/look/itempainting.h"
#include "controls/models/itemtreemodel.h"

#include <QHeaderView>
#include <QPainter>

int KVOutlineView::indentationOf(const QModelIndex &index) const
{
    int depth = rootIsDecorated() ? 1 : 0;
    // Stops at rootIndex(), so the children of the shown container have depth 0, or 1 with a
    // decorated root. With an indentation of 20, a decorated top item gets 20 and its child 40.
    for (QModelIndex above = index.parent(); above.isValid() && above != rootIndex(); above = above.parent())
        ++depth;
    return depth * indentation();
}

static void drawOutline(QPainter &painter, const QRect &rect, const QColor &color, double width)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(color, width));
    // Moved inwards by half the pen's width, so that the whole stroke lies within the rectangle.
    painter.drawRoundedRect(QRectF(rect).adjusted(width / 2, width / 2, -width / 2, -width / 2), 3, 3);
    painter.restore();
}

void KVOutlineView::drawCells(QPainter &painter, QStyleOptionViewItem option, const QModelIndex &index) const
{
    const QRect row = option.rect;
    for (int place = std::max(header()->visualIndexAt(0), 0); place < header()->count(); ++place) {
        const int column = header()->logicalIndex(place);
        if (isColumnHidden(column))
            continue;
        option.rect = QRect(columnViewportPosition(column), row.y(), columnWidth(column), row.height());
        // Places run from left to right, so the columns after this one are out of sight too.
        if (option.rect.left() > row.right())
            break;
        if (column == 0) {
            option.rect.setLeft(option.rect.left() + indentationOf(index));
            // With an indentation of 20, a name that starts at 20 has its arrow centered at 11.
            const QPointF arrow(option.rect.left() - indentation() / 2.0 + 1, QRectF(row).center().y());
            if (itemsExpandable() && option.rect.width() > 0 && m_model->hasChildren(index))
                drawChevron(painter, arrow, isExpanded(index) ? Qt::DownArrow : Qt::RightArrow,
                    withAlpha(option.palette.color(QPalette::Text), 0.7));
        }
        const QModelIndex cell = index.siblingAtColumn(column);
        if (option.rect.width() > 0)
            itemDelegateForIndex(cell)->paint(&painter, option, cell);
    }
}

void KVOutlineView::drawRow(
    QPainter *painter, const QStyleOptionViewItem &rowOption, const QModelIndex &index) const
{
    const KVAppearance &colors = KVAppearance::singleton();
    const int row = rowForIndex(index);
    const bool isSelected = selectedRows().contains(row);
    // An open editor has the focus itself, but the row should still look active.
    const bool isActive = hasFocus() || editor();
    QStyleOptionViewItem option = rowOption;
    option.rect = QRect(0, rowOption.rect.y(), viewport()->width(), rowOption.rect.height());
    option.state.setFlag(QStyle::State_Selected, isSelected).setFlag(QStyle::State_Active, isActive);
    if (isSelected && isActive) {
        painter->fillRect(option.rect, colors.controlSelectedBackgroundColor());
        option.palette.setColor(QPalette::Text, colors.selectedTextColor());
    } else if (isSelected) {
        painter->fillRect(option.rect, colors.controlinactiveBackgroundColor());
    } else if (alternatingRowColors() && row % 2 == 1) {
        painter->fillRect(option.rect, palette().alternateBase());
    }
    drawCells(*painter, option, index);
    if (m_outlinedRow == row)
        drawOutline(*painter, option.rect, colors.controlSelectedBackgroundColor(), 2);
}

void KVOutlineView::paintEvent(QPaintEvent *event)
{
    QTreeView::paintEvent(event);
    QPainter painter(viewport());
    // Odd rows are striped, as in drawRow. The loop starts at the first odd number from the row
    // count up: 6 rows and 7 rows both give 7. This needs rows of equal height.
    const auto topOf = [this](int row) { return row * rowPitch() - verticalOffset(); };
    // Continues the stripes below the last row.
    for (int row = numberOfRows() | 1; alternatingRowColors() && topOf(row) < viewport()->height(); row += 2)
        painter.fillRect(0, topOf(row), viewport()->width(), rowPitch(), palette().alternateBase());
    if (m_outlinedRow == -1)
        drawOutline(
            painter, viewport()->rect(), KVAppearance::singleton().controlSelectedBackgroundColor(), 2);
}
