#pragma once

#include "catalog/items/itemref.h"

#include <vector>

// Several catalogs can list a file, and people may have selected it in each of them. This returns all
// selected items of each file, in the order of the selection. On disks that aren't connected, each item
// counts as a file of its own. Any thread.
std::vector<ItemList> selectedFiles(const ItemList &items);
ItemList eachFileOnce(const ItemList &items); // the first item of each file
ItemList eachItemOnce(const ItemList &items); // several hits of a search can stand for the same item

// For work that goes disk by disk, so that people with one drive can exchange their discs. Otherwise, the
// items stay in their order.
std::vector<ItemList> itemsByDisk(const ItemList &items);
ItemList diskByDisk(const ItemList &items);
