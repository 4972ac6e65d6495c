#pragma once

#include "catalog/items/itemref.h"
#include "online/places/oneplace.h"

#include <functional>

class QMenu;

// What people can do with a place of the list, and with the items and photos there.
void fillPlaceMenu(QMenu &menu, const TavOnePlace &place, const std::function<void()> &renamed);
// After they have confirmed it.
void givePlaceTo(const ItemList &items, const TavOnePlace &place);
