#pragma once

#include "catalog/items/itemref.h"

class Progress;

// Those of the items whose files, or the sidecars beside them, another program has changed since their
// catalogs learned what they hold. What isn't at hand doesn't count. Any thread; it looks at the disk for
// each item.
ItemList changedFilesAmong(const ItemList &items, const Progress &progress);
