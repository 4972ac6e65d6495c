#pragma once

#include "catalog/items/itemref.h"

// Asks people, and then deletes these items from their cloud stores and from the catalogs. If duplicates were
// selected, last copies are kept.
void askAndDeleteInClouds(const ItemList &items);
