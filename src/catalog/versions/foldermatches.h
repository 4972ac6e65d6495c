#pragma once

#include "catalog/versions/comparedversion.h"

// Tells which folder is which. People rename, move, copy and exchange folders, so a folder is recognized by,
// in this order:
//   - its number on the disk, if both versions know it,
//   - its name and place, if it still has one of its files,
//   - its files, if most of them are together in a folder with the same creation date, or in a new folder
//     while the old one is gone,
//   - its creation date, for a folder without files that could tell more.
// Otherwise, it's the folder with its name and place.
// An archive or disk image counts as the file that it is on the disk, whether or not the catalogs show its
// contents. Only for what is in it, it's a folder.
class FolderMatches {
public:
    // The item with the same name in the same folder of the other version, wherever that folder is now. If
    // the item is a folder itself, or a file with a number, this is where that has gone.
    ComparedItem inItsPlace(const ComparedItem &item);
    // Where the contents of the folder or archive around the item have gone.
    ComparedItem folderOf(const ComparedItem &item);
    // Whether that is certain: it has the same content there, or its number tells that it was renamed or
    // moved.
    bool hasStayed(const ComparedItem &item);

private:
    ComparedItem namesake(const ComparedItem &item);
    ComparedItem namesake(const ComparedItem &item, bool isOneFile);
    ComparedItem withSameNumber(const ComparedItem &item);
    ComparedItem recognize(const ComparedItem &item);
    ComparedItem likeliestFolder(const ComparedItem &folder);
    bool hasStayedAs(const ComparedItem &folder, const ComparedItem &sameName);
    ComparedItem exchangedFolder(const ComparedItem &folder);
    bool isRestoredAs(const ComparedItem &folder, const ComparedItem &there);
    ComparedItem whereFilesAre(const ComparedItem &folder);
    ComparedItem findFilesOf(const ComparedItem &folder);
    ComparedItem renamedFolder(const ComparedItem &folder);
    ComparedItem recognizeArchive(const ComparedItem &archive);
    ComparedItem movedArchive(const ComparedItem &archive);
    std::vector<ComparedItem> movedTwins(const ComparedItem &archive);

    QHash<ComparedItem, ComparedItem> m_places, m_archives, m_whereFilesAre; // results for both versions
};
