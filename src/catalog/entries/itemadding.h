#pragma once

#include "catalog/contents/itemvalues.h"
#include "core/base/results.h"

// A new item for a catalog, with everything known about it.
struct AddedItem {
    ItemRecord record; // gets an ID; unless `newFolder` is set, `parent` is an existing folder
    ItemValues values; // all texts are UTF-8, and the name is in its stored form
    // if its folder is new, too: the folder's index in the list, which must be lower
    qsizetype newFolder = -1;
};

// Adds all items in one edit, or none. Posts a notification for each, but doesn't save the catalog. New
// folders get the total size of their contents.
Result dbCatItemAddItems(quint32 catalog, std::vector<AddedItem> &items);
