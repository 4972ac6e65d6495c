#pragma once

#include "catalog/items/itemref.h"
#include "online/places/oneplace.h"

#include <functional>

class QMenu;

// Adds actions for a listed place, and for the items and photos there.
void fillPlaceMenu(QMenu &menu, const TavOnePlace &place, const std::function<void()> &renamed);
// Asks people to confirm first.
void givePlaceTo(const ItemList &items, const TavOnePlace &place);
