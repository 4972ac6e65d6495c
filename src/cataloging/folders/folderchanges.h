#pragma once

#include "catalog/entries/itemadding.h"
#include "catalog/storage/snapshot.h"
#include "cataloging/update/scansource.h"

class Progress;

// A file or folder that was renamed or moved on the disk.
struct FollowedItem {
    quint32 id = 0;
    quint32 folder = 0; // its folder now, if that is in the catalog; see `newFolder`
    qsizetype newFolder = -1; // if its folder is new: the index in `FolderChanges::added`
    QByteArray name; // as on disk, in the form that catalogs store
};

// The differences between a cataloged folder, with everything in it, and the same folder on disk. Items are
// matched by their names. New items are then compared with missing ones to find renamed and moved files, by
// the same rules as in an update of the whole catalog. These are not compared and stay as they are:
//   - archives, disk images and documents that are a folder on one side and a file on the other,
//   - image sequences, as long as one of their files exists,
//   - packages and folders that the catalog's settings exclude, and other volumes,
//   - folders that can't be read.
struct FolderChanges {
    struct Unread {
        QByteArray path;
        int error;
    };
    int result = 0; // if this isn't 0, don't use the other values
    std::vector<AddedItem> added;
    std::vector<FollowedItem> moved;
    std::vector<quint32> gone;
    std::vector<quint32> emptied; // subfolders that had items and are empty now
    std::vector<Unread> unread;
};

struct CatalogedFolder {
    quint32 id = 0; // 0: the top folder
    QByteArray path;
    quint32 level = 1; // the folder level of its contents
};

bool isAnnotated(const ItemRecord &item); // whether it has a label, a comment or a name that people gave it

// Call this on a background thread.
FolderChanges findFolderChanges(const ScanSource &source, const CatalogSnapshot &catalog,
    const CatalogedFolder &folder, Progress &progress);
