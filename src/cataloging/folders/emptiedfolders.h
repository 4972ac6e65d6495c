#pragma once

#include <QtGlobal>
#include <vector>

class CatalogSnapshot;

// A folder that is empty on the disk looks the same whether people emptied it, or a sync client is just
// setting it up again. So they are asked before the items that the catalog has there go, with their comments
// and labels.
bool mayRemoveItemsIn(const CatalogSnapshot &catalog, const std::vector<quint32> &folders);

// Asks, and removes them.
void askToRemoveItemsIn(quint32 catalog, const std::vector<quint32> &folders);
