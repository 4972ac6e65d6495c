/*
 * Turns drag events over the view into one state: either a place between items, shown by a gap and
 * a marker, or a target item. Moves are evaluated one by one, and the view is repainted only if
 * the state changed. A drop is evaluated once more and then carried out by the data source.
 */
#include "controls/iconview/iconviewdrops.h"

#include "controls/iconview/iconview.h"

#include <QDropEvent>
#include <QMimeData>

static constexpr int insertionGap = 16, markerWidth = 6;

void IconViewDrops::setFormats(const QString &itemFormat, const QStringList &otherFormats)
{
    m_itemFormat = itemFormat;
    m_formats = otherFormats + QStringList(itemFormat);
}

bool IconViewDrops::handle(QEvent &event, bool isOwnDrag)
{
    switch (event.type()) {
    case QEvent::DragEnter:
        // Accept the event even if nothing can be dropped here, because otherwise Qt sends no further moves.
        event.setAccepted(isOwnDrag || isForTheGrid(static_cast<QDropEvent &>(event)));
        return true;
    case QEvent::DragMove: {
        auto &move = static_cast<QDropEvent &>(event);
        // Scrolls before evaluating, so that the item under the pointer is looked up at the new
        // scroll position.
        m_view.scrollBy(m_view.gridLayout().autoScrollDistance(move.position().toPoint()));
        show(evaluate(move, isOwnDrag));
        event.setAccepted(m_state.isAccepted);
        return true;
    }
    case QEvent::DragLeave:
        show({});
        return true;
    case QEvent::Drop:
        event.setAccepted(perform(static_cast<QDropEvent &>(event), isOwnDrag));
        return true;
    default:
        return false;
    }
}

// If the view can't use the dragged files, the window around it gets them.
bool IconViewDrops::isForTheGrid(const QDropEvent &event) const
{
    const QMimeData &data = *event.mimeData();
    // Dragged files are judged for the view as a whole, so the target is -1.
    if (int view = -1; data.hasUrls() && !data.hasFormat(m_itemFormat))
        return m_view.dataSource().validateDrop(event, &view) != Qt::IgnoreAction;
    return std::ranges::any_of(m_formats, [&](const QString &format) { return data.hasFormat(format); });
}

IconViewDrops::State IconViewDrops::evaluate(QDropEvent &event, bool isOwnDrag) const
{
    const QPoint point = event.position().toPoint();
    if (m_view.canRearrangeOrder() && (isOwnDrag || event.mimeData()->hasFormat(m_itemFormat)))
        return {.isOver = true, .isAccepted = true, .insertion = m_view.gridLayout().insertionAt(point)};

    int target = m_view.getItemIndexAtPoint(point);
    const Qt::DropAction action = m_view.dataSource().validateDrop(event, &target);
    if (action == Qt::IgnoreAction)
        return {.isOver = true};
    event.setDropAction(action);
    return {.isOver = true, .isAccepted = true, .target = target};
}

// Checks the drop again, since the items may have changed since the last move.
bool IconViewDrops::perform(QDropEvent &event, bool isOwnDrag)
{
    const State state = evaluate(event, isOwnDrag);
    // Clears the state first, because the drop may replace this view and its helpers with it.
    show({});
    MVXIconViewDataSourceProtocol &source = m_view.dataSource();
    if (state.insertion.index < 0)
        return state.isAccepted && source.acceptDrop(event, state.target);
    if (isOwnDrag)
        source.moveSelectionBeforeCurrentItemAtIndex(state.insertion.index);
    else
        source.insertItemsFromPasteBoard(*event.mimeData(), state.insertion.index);
    return true;
}

void IconViewDrops::show(const State &state)
{
    if (std::exchange(m_state, state) != state)
        m_view.viewport()->update();
}

// Forgets an insertion place, since its index counted the old items. The next move finds it again.
void IconViewDrops::follow(int newTarget)
{
    m_state = {.isOver = m_state.isOver, .isAccepted = newTarget >= 0, .target = newTarget};
}

// For an insertion before item 5 in a grid line with items 4 to 7, items 5, 6 and 7 get the gap,
// but item 8 in the next line doesn't. In a strip, all items from the insertion on get it.
int IconViewDrops::gapBefore(int index, const IconGridLayout &layout) const
{
    const auto [before, line] = m_state.insertion;
    return before >= 0 && index >= before && (layout.isStrip || layout.lineOf(index) == line) ? insertionGap
                                                                                              : 0;
}

QRect IconViewDrops::insertionMarker() const
{
    const IconGridLayout layout = m_view.gridLayout();
    const auto [before, line] = m_state.insertion;
    if (before < 0 || layout.count == 0)
        return {};
    // An insertion before item 8 can also mean the end of the line with items 4 to 7. The marker
    // then goes behind item 7.
    const bool endsLine = before == layout.count || layout.lineOf(before) != line;
    const QRect cell = layout.cellRect(endsLine ? before - 1 : before);
    // Within a line, the free space runs from x - spacing to x + 16. With x = 100 and a spacing of
    // 4 that is 96 to 116, so the middle is 106.
    const int middle = endsLine ? cell.x() + cell.width() + layout.spacing / 2
                                : cell.x() + (insertionGap - layout.spacing) / 2;
    return {middle - markerWidth / 2, cell.y(), markerWidth, cell.height()};
}
