/*
 * Changes which items of the icon view are selected. The other methods build a new RowSelection,
 * mostly from the current one, and hand it to setSelection(), which repaints the visible
 * differences, stores it and then informs accessibility and the delegate.
 */
#include "controls/iconview/iconview.h"

#include "controls/iconview/iconviewaccessibility.h"
#include "controls/iconview/iconviewmouse.h"

void QSRIconView::setSelection(RowSelection selection)
{
    // A selection made for another number of items is ignored, since its rows may no longer match.
    if (selection.rowCount() != itemCount())
        return;
    const IndexRange visible = visibleItems();
    for (int index = visible.first; index < visible.end; ++index) {
        if (selection.contains(index) != m_selection.contains(index))
            redrawItemAtIndex(index);
    }
    if (selection != m_selection)
        m_mouse->delayedRename().selectionChanged();
    // Keeps the old anchor while it is still selected.
    if (selection.anchor() < 0)
        selection.setAnchor(
            selection.contains(m_selection.anchor()) ? m_selection.anchor() : selection.first());
    m_selection = std::move(selection);
    IconViewAccessibility::selectionChanged(*this);
    delegate().newSelection();
}

void QSRIconView::selectItem(int index, bool extend)
{
    if (index < 0 || index >= itemCount())
        return;
    // In a strip, also scrolls to the next item in the same direction.
    if (m_mode == QSRIconViewMode::Strip)
        scrollIndexToVisible(index + (index > m_selection.last() ? 1 : -1));
    // Comes after the neighbor, so that the item itself is in view even if both don't fit.
    scrollIndexToVisible(index);
    selectAllItemsBetween(index, index, extend);
}

void QSRIconView::selectAllItemsBetween(int from, int to, bool extend)
{
    RowSelection selection = extend && m_canSelectMultipleItems ? m_selection : RowSelection(itemCount());
    // With single selection, the range shrinks to its last item.
    selection.setRange(m_canSelectMultipleItems ? from : to, to, true);
    selection.setAnchor(to);
    setSelection(std::move(selection));
}

void QSRIconView::unselectAllItemsBetween(int from, int to)
{
    RowSelection selection = m_selection;
    selection.setRange(from, to, false);
    setSelection(std::move(selection));
}

// With 3 to 8 selected, index 10 adds 8 to 10, index 1 adds 1 to 3, and index 5 unselects 6 to 8.
// Index 3 or 8 changes nothing.
void QSRIconView::expandSelectionWithShiftToIndex(int index)
{
    const int first = m_selection.first(), last = m_selection.last();
    if (m_selection.isEmpty())
        selectAllItemsBetween(0, index, false);
    else if (index < first || index > last)
        selectAllItemsBetween(index < first ? first : last, index, true);
    else if (index != first && index != last)
        unselectAllItemsBetween(index + 1, last);
}

void QSRIconView::selectAll()
{
    if (!m_canSelectMultipleItems)
        return;
    RowSelection selection(itemCount());
    selection.selectAll();
    setSelection(std::move(selection));
}

void QSRIconView::deselectAll()
{
    setSelection(RowSelection(itemCount()));
}
