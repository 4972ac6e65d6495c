#pragma once

#include "core/files/trash.h"

#include <vector>

// Files that people have moved to the Trash, with their sidecars, and the catalog's items for these files.
// Sidecars can have items, too.
struct TrashedFiles {
    QList<TrashedItem> files;
    std::vector<quint32> items;
};

// Moves an item's file or folder to the Trash. The caller must remove the item from the catalog. `item` is
// noID if the catalog doesn't list the file. Adds what was moved to `trashed`. Fails if people may not change
// items, or if a different photo has taken the place of the cataloged one.
Result trashFileOfItem(quint32 catalog, quint32 item, const QString &path, TrashedFiles *trashed);
