#pragma once

#include "cataloging/folders/folderchanges.h"

#include <QHash>

// The items of which it isn't certain what they are now.
struct SoughtItems {
    QSet<quint32> missing; // with everything in them
    QSet<quint32> wanted; // those that people would miss, and others that may be one of the new files
    // Those whose files have kept their names, but not their content. These files count as new, too; here are
    // their places in `FolderChanges::added`.
    QHash<quint32, size_t> changed;
};

// Finds out which new file or folder each of the wanted items is now, by the same rules as an update of the
// whole catalog (MovedItems). In `changes`, these items then follow their files, and the other missing ones
// are gone. A backup that a program has left gets the same comment and label.
int followHeirs(const CatalogSnapshot &catalog, SoughtItems items, FolderChanges &changes);
