#pragma once

#include "catalog/items/itemref.h"

#include <vector>

// Turns a selection into files. Several catalogs can list the same file, and people may have selected it in
// each of them. Returns all selected items of each file, in the order of the selection. Begin with this
// before you rename, delete, copy or convert files. It only knows files on connected disks. Any thread.
std::vector<ItemList> selectedFiles(const ItemList &items);
ItemList firstOfEach(const std::vector<ItemList> &files);

// For work that needs one disk after the other, so that people with one drive can exchange their discs.
std::vector<ItemList> itemsByDisk(const ItemList &items);
ItemList filesByDisk(const ItemList &items); // one item for each file
