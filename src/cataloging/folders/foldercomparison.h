#pragma once

#include "catalog/entries/itemadding.h"
#include "catalog/storage/snapshot.h"
#include "cataloging/update/metadataupdater.h"
#include "cataloging/update/scansource.h"

#include <QHash>
#include <optional>

class PreviousVersion;
class Progress;
class UnchangedFolders;

struct CatalogedFolder {
    quint32 id = 0; // 0: the top folder
    QByteArray path;
    quint32 level = 1; // the folder level of its contents
};

// A file or folder on the disk that the catalog doesn't have, or not with this content.
struct FoundItem {
    AddedItem item; // `newFolder` is an index in FolderDifferences::found
    QByteArray path;
    quint32 likely = 0; // the item that it seems to be
    quint32 equal = 0; // the item whose metadata is also true of this file, so that it needn't be read
    quint32 replaced = 0; // the item that has its name, but another content
    bool isOpen = false; // a folder whose contents were compared, too
    // Set when the file was read:
    bool wasRead = false, hasVanished = false;
    std::optional<ThumbnailFacts> thumbnail = {}; // nothing if it can't be read

    QByteArray name() const // on disk, in the form that catalogs store
    {
        return item.values.value(ItemField::NameOnDisk, item.values.value(ItemField::Name));
    }
};

struct UnreadPath {
    QByteArray path;
    int error;
};

// The differences between a cataloged folder, with everything in it, and the same folder on disk. These are
// not compared and stay as they are:
//   - archives, disk images and documents that are a folder on one side and a file on the other,
//   - image sequences, as long as one of their files exists,
//   - packages and folders that the catalog's settings exclude, and other volumes,
//   - folders that can't be read.
struct FolderDifferences {
    int result = 0; // if this isn't 0, don't use the other values
    std::vector<FoundItem> found;
    std::vector<quint32> missing; // without their contents
    std::vector<quint32> emptied; // subfolders that had items and are empty now
    std::vector<UnreadPath> unread;
    bool haveChanged = false; // since the last update, so files may have replaced others
    QHash<quint32, qint64> dates; // when the folders last changed; see platform::FolderListing
};

// Only compares names, which is fast. Call these functions on a background thread.
FolderDifferences compareNames(const ScanSource &source, const CatalogSnapshot &catalog,
    const CatalogedFolder &folder, Progress &progress);
// Also finds changed files, except where UnchangedFolders says that there are none, and recognizes files and
// folders as an update of the whole catalog does while it reads the disk. A renamed folder counts as missing,
// with everything in it, and as a new one.
FolderDifferences compareFiles(const ScanSource &source, const CatalogSnapshot &catalog,
    const CatalogedFolder &folder, Progress &progress, const PreviousVersion &version,
    const UnchangedFolders &unchanged);
