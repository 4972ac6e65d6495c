#pragma once

#include "catalog/contents/itemvalues.h"
#include "core/base/results.h"

// An item that is to come into a catalog with all that is known of it.
struct AddedItem {
    ItemRecord record; // gets its ID; without `newFolder`, `parent` is a folder of the catalog
    ItemValues values; // the name as it is stored, and as all texts in UTF-8
    qsizetype newFolder = -1; // the place of its folder in the same list, before its own
};

// All with one edit, or none. Announces each, and saves nothing. New folders get the size of what they hold.
Result dbCatItemAddItems(quint32 catalog, std::vector<AddedItem> &items);
