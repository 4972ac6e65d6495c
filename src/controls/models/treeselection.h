#pragma once

#include "controls/models/rowselection.h"
#include "controls/models/shownrows.h"

#include <optional>

// The rows that a tree shows and which of them are selected. When the rows change, the selection follows its
// items.
class TreeSelection {
public:
    const ShownRows &rows() const { return m_rows; }
    const RowSelection &selected() const { return m_selected; }
    void select(RowSelection rows);

    ItemList items() const; // selected items from top to bottom
    RowSelection rowsOf(const ItemList &items) const; // selects those of the items that are shown

    // Uses the new rows. Selected items that are still shown stay selected. Returns how far the
    // `visibleCount` rows that started at `firstVisible` have moved down. A single row that moved differently
    // is ignored.
    int rearrange(ShownRows newRows, int firstVisible, int visibleCount);

private:
    ShownRows m_rows;
    RowSelection m_selected;
    mutable std::optional<ItemList> m_items; // cached, because every menu item asks for them
};
