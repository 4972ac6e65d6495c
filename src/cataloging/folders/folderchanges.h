#pragma once

#include "catalog/entries/itemadding.h"
#include "catalog/storage/snapshot.h"
#include "catalog/versions/thumbnails.h"
#include "cataloging/update/scansource.h"

#include <QHash>
#include <QSet>
#include <optional>

class Progress;

// A file or folder on the disk that doesn't seem to be in the catalog.
struct NewItem {
    AddedItem item; // `newFolder` is an index in `FolderChanges::added`
    QByteArray path;
    // Set if it is outside the updated folder, or turned out to be the file of an item. The catalog then
    // doesn't get it, unless a moved item is in it.
    bool isOnlyCompared = false;
    bool hasVanished = false; // since the folders were compared
    quint32 likely = 0; // the item that it seems to be
    std::optional<ThumbnailFacts> thumbnail = {}; // of the one in the file, if that was read

    QByteArray name() const // on disk, in the form that catalogs store
    {
        return item.values.value(ItemField::NameOnDisk, item.values.value(ItemField::Name));
    }
};

// An item whose file or folder was renamed or moved on the disk.
struct FollowedItem {
    quint32 id = 0;
    quint32 folder = 0; // its folder now, if that is in the catalog; see `newFolder`
    qsizetype newFolder = -1; // if its folder is new: the index in `FolderChanges::added`
    QByteArray name; // as on disk, in the form that catalogs store
    QByteArray path;
    bool isDoubtful = false; // it may be another photo of a burst, or a backup of a file that was edited
    TMTime newBirth = 0; // if it was created again, as copies are
};

// A file that has kept its name, but not its content. It was edited, or another file took its name.
struct ChangedFile {
    quint32 item = 0;
    NewItem now;
};

// An item whose file has another content now, with what was read from that.
struct EditedItem {
    quint32 id = 0;
    AddedItem now;
    bool hasSamePicture = false;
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
    std::vector<NewItem> added;
    std::vector<FollowedItem> moved;
    std::vector<quint32> gone;
    std::vector<quint32> emptied; // subfolders that had items and are empty now
    std::vector<quint32> unclear; // missing files that may have been renamed, see MovedItems::isUnclear()
    std::vector<Unread> unread;
    std::vector<ChangedFile> changed; // in any folder that had to be examined
    QHash<quint32, qint64> dates; // of the folders when they were read; see platform::FolderListing
    bool areOfOlderDisk = false; // see PreviousVersion::isOlder()
    // Other programs are renaming or moving files right now, so missing ones may still be somewhere.
    bool areMoving = false;
    std::vector<EditedItem> edited; // found by followEditedFiles()
    QSet<quint32> inAlbums; // items of the catalog
};

struct CatalogedFolder {
    quint32 id = 0; // 0: the top folder
    QByteArray path;
    quint32 level = 1; // the folder level of its contents
};

// Call this on a background thread.
FolderChanges findFolderChanges(const ScanSource &source, const CatalogSnapshot &catalog,
    const CatalogedFolder &folder, Progress &progress);
