#pragma once

#include "catalog/items/itemref.h"
#include "search/duplicates/duplicatesearch.h"

#include <set>

// Of the items that people have chosen in a list of duplicates, those whose files must stay on the disk. A
// file may only go when another of its group stays that is there now, as it was catalogued, and is not the
// very same file by another way; or when people have chosen the whole group. May ask disks for each item.
std::set<DuplicateMember> lastCopiesAmong(const ItemList &items);
bool isThereAsCatalogued(const DuplicateMember &member); // on a disk
