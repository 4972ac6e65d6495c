#pragma once

#include "cataloging/folders/foldercomparison.h"

#include <QSet>

// An item whose file or folder was renamed or moved on the disk.
struct FollowedItem {
    quint32 id = 0;
    quint32 folder = 0; // its folder now, if that is in the catalog; see `newFolder`
    qsizetype newFolder = -1; // if its folder is new: the index in `FolderChanges::added`
    QByteArray name; // as on disk, in the form that catalogs store
    QByteArray path; // on disk
    QByteArray leftSidecars = {}; // see LeftSidecars::noteFor()
};

// An item whose file has another content now, with what was read from that.
struct EditedItem {
    quint32 id = 0;
    AddedItem now;
    bool hasSamePicture = false;
};

// What must change in the catalog when people update one folder.
struct FolderChanges {
    int result = 0; // if this isn't 0, don't use the other values
    std::vector<AddedItem> added;
    std::vector<FollowedItem> moved;
    std::vector<EditedItem> edited;
    std::vector<quint32> gone; // sorted, with everything in them
    std::vector<quint32> emptied; // subfolders that had items and are empty now
    std::vector<quint32> unclear; // missing files that may have been renamed, see MovedItems::isUnclear()
    bool areOfOlderDisk = false; // see PreviousVersion::isOlder()
    std::vector<UnreadPath> unread;
    QSet<quint32> inAlbums; // items of the catalog
};

// Call this on a background thread.
FolderChanges findFolderChanges(const ScanSource &source, const CatalogSnapshot &catalog,
    const CatalogedFolder &folder, Progress &progress);
