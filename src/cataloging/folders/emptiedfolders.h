/*
 * Declares the questions that come before a removal, and a function that asks them and removes the
 * items itself.
 */
#pragma once

#include "cataloging/update/valueditems.h"

class CatalogSnapshot;

bool mayRemoveItemsIn(const CatalogSnapshot &catalog, const std::vector<quint32> &emptyFolders);
bool mayRemoveUnclear(const CatalogSnapshot &catalog, const std::vector<quint32> &files);

// Asks, and then removes the items.
void askToRemove(quint32 catalog, const MissedItems &missed);
