#pragma once

#include "catalog/entries/itemadding.h"
#include "catalog/storage/snapshot.h"
#include "cataloging/update/scansource.h"

class Progress;

// A file or folder that was renamed or moved on the disk.
struct FollowedItem {
    quint32 id = 0;
    quint32 folder = 0; // where it is now; without `newFolder`, a folder of the catalog
    qsizetype newFolder = -1; // the place of its folder in `FolderChanges::added`
    QByteArray name; // on disk, as the catalog stores it
};

// In what a catalogued folder, with everything in it, differs from the one on disk. An item is what has its
// name there. What is new is compared with what is gone, as an update of the whole catalog does it. These
// stay as they are, and are not looked into:
//   - archives, disk images and documents that are a folder on one side and a file on the other,
//   - image sequences, while one of their frames is there,
//   - packages and folders that the settings of the catalogue keep closed, and other volumes,
//   - folders that cannot be read.
struct FolderChanges {
    struct Unread {
        QByteArray path;
        int error;
    };
    int result = 0; // any other: the rest is not to be used
    std::vector<AddedItem> added;
    std::vector<FollowedItem> moved;
    std::vector<quint32> gone;
    std::vector<quint32> emptied; // folders below the top in which nothing is left, though they had items
    std::vector<Unread> unread;
};

struct CatalogedFolder {
    quint32 id = 0; // 0: the top
    QByteArray path;
    quint32 level = 1; // of what lies in it
};

bool isAnnotated(const ItemRecord &item); // has a label, a comment or a name that people gave it

// For a thread of its own.
FolderChanges findFolderChanges(const ScanSource &source, const CatalogSnapshot &catalog,
    const CatalogedFolder &folder, Progress &progress);
