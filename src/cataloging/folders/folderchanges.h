#pragma once

#include "catalog/entries/itemadding.h"
#include "catalog/storage/snapshot.h"
#include "cataloging/update/scansource.h"

class Progress;

// In what a catalogued folder, with everything in it, differs from the one on disk. An item is what has its
// name there, as for an update of the whole catalogue. These stay as they are, and are not looked into:
//   - archives, disk images and documents that are a folder on one side and a file on the other,
//   - image sequences, while one of their frames is there,
//   - packages and folders that the settings of the catalogue keep closed, and other volumes,
//   - folders that cannot be read.
struct FolderChanges {
    int result = 0; // any other: the rest is not to be used
    std::vector<AddedItem> added;
    std::vector<quint32> gone;
    QByteArrayList unread; // paths
};

struct CatalogedFolder {
    quint32 id = 0; // 0: the top
    QByteArray path;
    quint32 level = 1; // of what lies in it
};

// For a thread of its own.
FolderChanges findFolderChanges(const ScanSource &source, const CatalogSnapshot &catalog,
    const CatalogedFolder &folder, Progress &progress);
