#pragma once

#include "core/files/trash.h"

#include <vector>

// Files that people have moved to the Trash, with their sidecars, and the catalog's items for these files.
// Sidecars can have items, too.
struct TrashedFiles {
    QList<TrashedItem> files;
    std::vector<quint32> items;
};

// Moves an item's file or folder to the Trash. The caller must remove the item from the catalog, but only
// after settleInTrash(). `item` is
// noID if the catalog doesn't list the file. Adds what was moved to `trashed`. Fails if people may not change
// items, or if a different photo has taken the place of the cataloged one.
Result trashFileOfItem(quint32 catalog, quint32 item, const QString &path, TrashedFiles *trashed);

// If a disk is pulled out too early, the files are back in their folders afterward. So this waits until the
// disk has saved the moves. After an error, the items must stay in the catalog, with their comments. Main
// thread.
Result settleInTrash(const QList<TrashedItem> &files);
