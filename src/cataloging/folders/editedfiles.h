#pragma once

#include "cataloging/folders/folderchanges.h"

// People can edit a file and also rename or move it. Then only its content tells which one it is. So before
// Update Folder changes the catalog, this reads the new photos, videos, songs and PDFs of the folder. It
// compares them with the items that people would miss, by the same rules as an update of the whole catalog
// (MovedItems). An item that is found follows its file, and a backup that a program has left gets the same
// comment and label.
//
// Files that have kept their names can be other ones, too. Those that may be a missing item, or whose own
// item may be a new file, are also read. Each of them can lead to another item and its file, such as after
// people renumbered photos or exchanged folders, so this goes on until nothing more is found. If the old file
// of such an item isn't found, or only a backup of it, the item stays as it is until the whole catalog is
// updated.
//
// Completes `changes`, which then has no more items elsewhere than it needs. Returns Result::Cancelled if
// people have pressed Stop. Call it on a background thread.
int followEditedFiles(const ScanSource &source, const CatalogSnapshot &catalog, quint32 folder,
    FolderChanges &changes, Progress &progress);
