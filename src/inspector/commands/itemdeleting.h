#pragma once

#include "catalog/items/itemref.h"

// Files and folders leave their catalogues, and with `withOriginals` go from their disks to the Trash.
// Catalogues and catalogue folders go to the Trash themselves, and never take anything on their volumes
// along. People are asked first. False when nothing was deleted.
bool askAndDeleteItems(const ItemList &items, bool withOriginals);

// What a moved file replaces, as people have agreed to. Can be undone. `entry` is noID when the catalog
// doesn't list it.
Result trashReplaced(const QString &path, quint32 catalog, quint32 entry);

bool canDeleteItem(const VextalItem &item); // of a hit: what stands behind it
void removeFromFoundItems(const ItemList &hits); // what they found stays
