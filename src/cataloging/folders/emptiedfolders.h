#pragma once

#include <QtGlobal>
#include <vector>

class CatalogSnapshot;

// An empty folder on the disk can mean two things: people emptied it, or a sync client is still filling it.
// So people are asked before the folder's items are removed from the catalog, together with their comments
// and labels, and from albums.
bool mayRemoveItemsIn(const CatalogSnapshot &catalog, const std::vector<quint32> &folders);

// Asks, and then removes the items.
void askToRemoveItemsIn(quint32 catalog, const std::vector<quint32> &folders);
