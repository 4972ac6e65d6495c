#pragma once

#include "controls/rowselection.h"
#include "controls/shownrows.h"

// The rows that a tree shows and which of them are selected, carried from one arrangement of the rows to the
// next by their items.
struct TreeSelection {
    ShownRows rows;
    RowSelection selected;

    ItemList items() const; // the selected ones, from the top
    RowSelection rowsOf(const ItemList &items) const; // of those that are shown

    // Takes the new rows; what was selected and is still shown stays selected. Answers how far the
    // `visibleCount` rows from `firstVisible` on have moved down, leaving aside one that went its own way.
    int rearrange(ShownRows newRows, int firstVisible, int visibleCount);
};
