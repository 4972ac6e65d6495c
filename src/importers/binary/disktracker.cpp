/*
 * Turns a flat list of entries into a tree without recursion. A stack holds the open folders and
 * how many entries each still expects, and what next() returns belongs to the folder on top.
 */
#include "importers/binary/disktracker.h"

namespace {
struct DiskTrackerFolder {
    quint32 id = 0;
    quint32 left = 0; // number of entries still to be read
    bool isInArchive = false; // applies to its contents
};

bool isArchive(const DiskTrackerEntry &folder)
{
    return folder.folderKind >= 1 && folder.folderKind <= 5;
}
}

bool addDiskTrackerEntries(
    quint32 count, const std::function<std::optional<DiskTrackerEntry>()> &next, ListedCatalog &disk)
{
    if (count == 0)
        disk.keepEmpty();
    std::vector<DiskTrackerFolder> folders{{0, count}};
    while (!folders.empty()) {
        if (folders.back().left == 0) {
            folders.pop_back();
            continue;
        }
        // If the first of 2 entries is a folder with 3, the stack then expects 1 and 3, so those 3
        // are read before the second.
        --folders.back().left;
        std::optional<DiskTrackerEntry> entry = next();
        if (!entry)
            return false;
        // This must be a copy, as push_back() below may move the elements.
        const DiskTrackerFolder parent = folders.back();
        const quint32 parentID = entry->isLeftOut ? ListedCatalog::leftOut : parent.id;
        if (parent.isInArchive)
            entry->item.flags |= ItemFlag::Archive;
        if (!entry->isFolder) {
            if (entry->isLeftOut)
                disk.countUnlisted(entry->item.size, parent.id);
            disk.addFile(entry->item, parentID);
            continue;
        }
        if (isArchive(*entry))
            entry->item.flags |= ItemFlag::ArchiveFile;
        const bool isInArchive = parent.isInArchive || isArchive(*entry);
        entry->item.creator = isInArchive ? fileCode("SIT!") : 0;
        // An empty folder is pushed too and removed in the next round.
        folders.push_back({disk.addFolder(entry->item, parentID), entry->count, isInArchive});
    }
    return true;
}
