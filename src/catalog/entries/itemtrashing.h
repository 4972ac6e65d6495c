#pragma once

#include "core/files/trash.h"

#include <vector>

// What the Trash took at people's wish: files with their sidecars, and the items of the catalog that have
// lost their file by that. Sidecars can be items too.
struct TrashedFiles {
    QList<TrashedItem> files;
    std::vector<quint32> items;
};

// The file or folder of an item, which stays in the catalog until the caller removes it. `item` is noID for a
// file that the catalog doesn't list. Adds to `trashed`; refuses what people may not change, and a different
// photo that has taken the place of the cataloged one.
Result trashFileOfItem(quint32 catalog, quint32 item, const QString &path, TrashedFiles *trashed);
