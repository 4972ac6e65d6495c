/*
 * Keeps the icon view's scroll offset, in pixels, and places what depends on it. Geometry is
 * computed anew from the current mode, cell size, viewport and offset by gridLayout(), so nothing
 * cached has to be invalidated. Scrolling by hand or by code ends in scrollToOffset(), which
 * clamps the offset, remembers an anchor item and moves the pixels. A resize or a new cell size
 * goes through placeAnchorItem() instead, which derives the offset from that anchor. The scroll
 * bar mirrors the offset, in coarser units if the content is very long.
 */
#include "controls/iconview/iconview.h"

#include "controls/iconview/iconnameeditor.h"
#include "controls/iconview/iconviewdrops.h"
#include "controls/iconview/iconviewhover.h"
#include "controls/iconview/iconviewmouse.h"

#include <QCoreApplication>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QWheelEvent>

static constexpr int cellSpacing = 10;
static constexpr int cellFoot = 2; // added with the annotations
static constexpr int scrollStep = 40;
static constexpr qint64 scrollBarLimit = 1 << 30;

IndexRange QSRIconView::visibleItems() const
{
    // A page starts at the first item: with 5 items and room for 12, the range is 0 to 5, without
    // its end.
    if (m_mode == QSRIconViewMode::Page)
        return {0, std::min(itemCount(), IconPages(pageSetupForScreen(), itemCount()).itemsPerPage())};
    return gridLayout().visibleItems();
}

IconGridLayout QSRIconView::gridLayout() const
{
    // m_cellSize leaves out the annotations, so that switching them changes the height without
    // touching the chosen size.
    const int annotations = m_cellAddsAnnotations ? metrics().objectInfoHeight() + cellFoot : 0;
    QSize cell = m_cellSize + QSize(0, annotations);
    if (m_mode == QSRIconViewMode::Grid)
        cell.setHeight(std::max(cell.height(), metrics().leastCellHeight(cell.width())));
    return {.isStrip = m_mode == QSRIconViewMode::Strip,
        .count = itemCount(),
        .cell = cell,
        .viewport = viewport()->size(),
        .spacing = cellSpacing,
        .offset = m_offset};
}

QRect QSRIconView::rectForItemAtIndex(int index) const
{
    const IconGridLayout layout = gridLayout();
    return layout.cellRect(index).translated(m_drops->gapBefore(index, layout), 0);
}

ItemRef QSRIconView::itemAtPoint(const QPoint &point) const
{
    const int index = getItemIndexAtPoint(point);
    return index < 0 ? nullptr : dataSource().editNameOfItemAtIndex(index).item;
}

QRect QSRIconView::placeOfItem(const ItemRef &item) const
{
    const int index = dataSource().indexOfItem(item);
    return index < 0 ? QRect() : rectForItemAtIndex(index);
}

void QSRIconView::scrollToItem(const ItemRef &item)
{
    scrollIndexToVisible(dataSource().indexOfItem(item));
}

int QSRIconView::numItemsPerRow() const
{
    return m_mode == QSRIconViewMode::Strip ? itemCount() : gridLayout().itemsPerLine();
}

void QSRIconView::scrollIndexToVisible(int index)
{
    if (index >= 0 && index < itemCount())
        scrollToOffset(gridLayout().offsetShowing(index));
}

void QSRIconView::scrollToFirstItemIndex(int index)
{
    if (index < 0 || index >= itemCount())
        return;
    // Evaluated again after scrolling, with a new layout, because a clamped offset may keep the
    // line from becoming the first.
    const auto isInFirstLine = [&] {
        const IconGridLayout layout = gridLayout();
        return layout.lineOf(index) == layout.lineOf(layout.visibleItems().first);
    };
    if (!isInFirstLine())
        scrollToOffset(gridLayout().offsetWithItemFirst(index));
    if (isInFirstLine() && m_offset > 0) { // keep this item in place, not the first of its row
        takeAnchorItem();
        // Both items are in the same line, so the hidden distance just taken fits this one too.
        m_anchorItem.index = index;
    }
}

void QSRIconView::scrollBy(qint64 distance)
{
    scrollToOffset(m_offset + distance);
}

void QSRIconView::scrollToOffset(qint64 offset)
{
    const qint64 before = m_offset;
    setOffset(offset);
    // Compares the clamped value, so scrolling past either end changes nothing.
    if (m_offset == before)
        return;
    takeAnchorItem();

    // Parts that don't move with the items must be repainted, or they would leave traces.
    const IconGridLayout layout = gridLayout();
    // Going from offset 100 to 140 gives -40, which moves the pixels up or left by 40.
    const qint64 distance = before - m_offset;
    if (std::abs(distance) >= layout.viewportLength() || m_mouse->hasBand() || m_drops->isOver())
        viewport()->update();
    else
        viewport()->scroll(
            layout.isStrip ? int(distance) : 0, layout.isStrip ? 0 : int(distance), viewport()->rect());
    m_editor->place();
    m_hover->update();
    m_mouse->updateBand();
}

// Neither repaints nor takes a new anchor. Callers do the first; placeAnchorItem() relies on the
// second, so that repeated resizing doesn't drift away from the item.
void QSRIconView::setOffset(qint64 offset)
{
    m_offset = std::clamp<qint64>(offset, 0, gridLayout().maximumOffset());
    updateScrollBar();
}

void QSRIconView::changeLayout(const std::function<void()> &change)
{
    change();
    placeAnchorItem();
}

void QSRIconView::takeAnchorItem()
{
    const int first = visibleItems().first;
    m_anchorItem = {first, m_offset - gridLayout().offsetWithItemFirst(first)};
}

void QSRIconView::placeAnchorItem()
{
    const IconGridLayout layout = gridLayout();
    // If 50 pixels of the anchor's line were hidden and lines are now 40 apart, only 39 stay
    // hidden, so the view still begins within that line.
    setOffset(layout.offsetWithItemFirst(m_anchorItem.index)
        + std::min<qint64>(m_anchorItem.hidden, layout.linePitch() - 1));
    m_editor->place();
    m_hover->update();
    viewport()->update();
}

// Keeps the item visible that people are looking at: a selected one, or else the one in the center.
void QSRIconView::changeCellSize(const QSize &size, bool addsAnnotations)
{
    const IndexRange visible = visibleItems();
    const int selected = m_selection.next(visible.first - 1);
    const bool keepsSelected = visible.contains(selected);
    // Without a visible selected item, the middle is kept, such as 15 for the range 10 to 20. A
    // view that is at its start stays there.
    const int kept = keepsSelected ? selected : m_offset > 0 ? (visible.first + visible.end) / 2 : 0;
    changeLayout([&] {
        m_cellSize = size;
        m_cellAddsAnnotations = addsAnnotations;
    });
    if (keepsSelected || !visibleItems().contains(kept))
        scrollIndexToVisible(kept);
}

void QSRIconView::resizeCellsBy(int points, bool addsAnnotations)
{
    const int width = cellSize() + points;
    // A step that would pass a limit is dropped as a whole, not shortened.
    if (points == 0 || width < minimumCellWidth || width > maximumCellWidth)
        return;
    changeCellSize({width, width}, addsAnnotations);
    delegate().cellSizeWasChanged(width);
}

QScrollBar *QSRIconView::scrollBar() const
{
    return m_mode == QSRIconViewMode::Strip ? horizontalScrollBar() : verticalScrollBar();
}

void QSRIconView::updateScrollBar()
{
    // Changing the bar calls scrollContentsBy(), which would replace the exact offset with the
    // rounded one.
    const QScopedValueRollback setting(m_isSettingScrollBar, true);
    const IconGridLayout layout = gridLayout();
    // A maximum offset of 3 * 2^30 gives units of 4 pixels, so the range fits into an int. Lengths
    // are rounded up: offset 10 becomes 3 units, which read back as 12, and setOffset() clamps
    // what goes past the end.
    m_scrollBarUnit = layout.maximumOffset() / scrollBarLimit + 1;
    const auto inUnits = [this](
                             qint64 length) { return int((length + m_scrollBarUnit - 1) / m_scrollBarUnit); };
    QScrollBar *bar = scrollBar();
    bar->setRange(0, inUnits(layout.maximumOffset()));
    bar->setSingleStep(inUnits(scrollStep));
    bar->setPageStep(inUnits(layout.viewportLength()));
    bar->setValue(inUnits(m_offset));
}

void QSRIconView::scrollContentsBy(int, int)
{
    if (!m_isSettingScrollBar)
        scrollToOffset(scrollBar()->value() * m_scrollBarUnit);
}

void QSRIconView::resizeEvent(QResizeEvent *)
{
    placeAnchorItem();
}

void QSRIconView::wheelEvent(QWheelEvent *event)
{
    constexpr int anglePerPoint = 12; // ten points per notch
    if (event->modifiers() & Qt::ControlModifier && m_mode == QSRIconViewMode::Grid && m_canSelectItems)
        resizeCellsBy(event->angleDelta().y() / anglePerPoint, true);
    else if (m_mode == QSRIconViewMode::Strip)
        QCoreApplication::sendEvent(scrollBar(), event); // works for both directions of the wheel
    else
        QAbstractScrollArea::wheelEvent(event);
}
