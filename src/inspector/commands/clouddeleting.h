#pragma once

#include "catalog/items/itemref.h"

// Asks people, and then deletes what lies with online services there and in the catalogues. The last copies
// among duplicates stay.
void askAndDeleteInClouds(const ItemList &items);
