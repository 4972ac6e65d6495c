#pragma once

#include "controls/models/rowselection.h"
#include "controls/models/shownrows.h"

#include <optional>

// The rows that a tree shows and which of them are selected, carried from one arrangement of the rows to the
// next by their items.
class TreeSelection {
public:
    const ShownRows &rows() const { return m_rows; }
    const RowSelection &selected() const { return m_selected; }
    void select(RowSelection rows);

    ItemList items() const; // the selected ones, from the top
    RowSelection rowsOf(const ItemList &items) const; // of those that are shown

    // Takes the new rows; what was selected and is still shown stays selected. Answers how far the
    // `visibleCount` rows from `firstVisible` on have moved down, leaving aside one that went its own way.
    int rearrange(ShownRows newRows, int firstVisible, int visibleCount);

private:
    ShownRows m_rows;
    RowSelection m_selected;
    mutable std::optional<ItemList> m_items; // every item of a menu asks for them
};
