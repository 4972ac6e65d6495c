#pragma once

#include "core/text/textid.h"

#include <span>

// An order in which files leave a window: as a gallery, a slide show or a contact sheet.
struct ItemOrder {
    TextID title;
    const char *getter = nullptr; // ItemGetter; none: no values are compared
};
std::span<const ItemOrder> itemOrders(); // preferences keep their places; more can follow behind them
