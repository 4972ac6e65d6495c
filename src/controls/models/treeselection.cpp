/*
 * Keeps the selection attached to its items while the rows of a tree change. rearrange() notes the
 * old rows of the items that matter, passes through the new rows once and carries over the
 * selection, the anchor and the movement of the visible rows. The list of selected items is made
 * when it is first needed, and select() drops it, so a change of the selection has to go through
 * there.
 */
#include "controls/models/treeselection.h"

#include "catalog/items/vextalitem.h"
#include "controls/models/itemrowtable.h"
#include "controls/models/itemtreemodel.h"

#include <QSet>
#include <optional>

ItemList TreeSelection::items() const
{
    if (!m_items)
        m_items = m_rows.itemsAt(m_selected);
    return *m_items;
}

void TreeSelection::select(RowSelection rows)
{
    m_selected = std::move(rows);
    m_items.reset();
}

RowSelection TreeSelection::rowsOf(const ItemList &items) const
{
    RowSelection all(m_rows.count());
    all.selectAll();
    // Finds out that everything is selected without collecting the identity of each item.
    if (items.size() == m_rows.count() && haveSameObjects(items, m_rows.itemsAt(all)))
        return all;
    QSet<pmrToken> wanted;
    wanted.reserve(items.size());
    // Compares identities instead of objects, so that an item is also found if the tree holds
    // another object for it. Duplicates in the list make no difference.
    for (const ItemRef &item : items)
        wanted.insert(identityOf(*item));
    RowSelection found(m_rows.count());
    if (wanted.isEmpty())
        return found;
    found.keepPlaceOf(m_selected, m_selected.rowBefore());
    m_rows.forEach([&](int row, const ItemRef &item) {
        if (wanted.contains(identityOf(*item)))
            found.set(row, true);
    });
    return found;
}

// How far the first row moved that still has the same neighbor, or else the first row that still exists.
static int commonShift(const std::vector<std::optional<int>> &shifts)
{
    // {none, 2, 5, 5} gives 5, because two neighbors agree. {none, 2, 5} gives 2, and if no
    // watched row is left, the result is 0.
    for (size_t i = 1; i < shifts.size(); ++i) {
        if (shifts[i] && shifts[i] == shifts[i - 1])
            return *shifts[i];
    }
    for (const std::optional<int> &shift : shifts) {
        if (shift)
            return *shift;
    }
    return 0;
}

int TreeSelection::rearrange(ShownRows newRows, int firstVisible, int visibleCount)
{
    // Includes the row above the visible ones, which shows whether a folder at the top was opened or closed.
    const int firstWatched = std::max(firstVisible - 1, 0);
    std::vector<std::optional<int>> shifts(visibleCount > 0 ? visibleCount + 1 : 0);
    ItemRowTable oldRows(newRows.hasSameObjectsAs(m_rows));
    const auto follow = [&](int row) {
        if (const ItemRef item = m_rows.itemAt(row))
            oldRows.insert(item.get(), row);
    };
    const int rowBefore = m_selected.rowBefore(); // once, because this looks for the first selected row
    // The anchor and the row before needn't be selected, so they are noted separately. If there is
    // no such row, itemAt() returns null and nothing is noted.
    follow(m_selected.anchor());
    follow(rowBefore);
    for (int i = 0; i < int(shifts.size()); ++i)
        follow(firstWatched + i);
    for (int row = m_selected.first(); row >= 0; row = m_selected.next(row))
        follow(row);

    RowSelection carried(newRows.count());
    int newRowBefore = -1;
    const auto carry = [&](int row, const ItemRef &item) {
        const int oldRow = oldRows.rowOf(item.get());
        if (oldRow < 0)
            return;
        carried.set(row, m_selected.contains(oldRow));
        if (oldRow == m_selected.anchor())
            carried.setAnchor(row);
        if (oldRow == rowBefore)
            newRowBefore = row;
        // If the first visible row is 10, row 9 is the first watched one. An item that moves from
        // row 12 to 15 then sets shifts[3] to 3.
        if (oldRow >= firstWatched && oldRow - firstWatched < int(shifts.size()))
            shifts[oldRow - firstWatched] = row - oldRow;
    };
    if (oldRows.size() > 0)
        newRows.forEach(carry);
    carried.keepPlaceOf(m_selected, newRowBefore);
    // Not earlier, because the table was filled with plain pointers to items that the old rows
    // keep alive.
    m_rows = std::move(newRows);
    select(std::move(carried));
    return commonShift(shifts);
}
