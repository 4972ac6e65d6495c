#pragma once

#include "core/text/textid.h"

#include <span>

// An order in which items are exported from a window, for galleries, slide shows and contact sheets.
struct ItemOrder {
    TextID title;
    const char *getter = nullptr; // the name of an ItemGetter; null if no values are compared
};
std::span<const ItemOrder> itemOrders(); // preferences store the index, so add new ones only at the end
