#pragma once

#include "catalog/items/itemref.h"

class Progress;

// Finds items whose files, or their sidecars, were changed by another program after they were cataloged.
// Ignores files that aren't available. Any thread; checks the disk for each item.
ItemList changedFilesAmong(const ItemList &items, const Progress &progress);
