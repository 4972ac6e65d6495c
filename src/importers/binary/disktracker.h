#pragma once

#include "cataloging/listings/listedcatalog.h"

#include <functional>
#include <optional>

// What both versions of DiskTracker have in common: a disk's files and folders lie in one row, each folder
// before its contents.

struct DiskTrackerEntry {
    ListedItem item;
    bool isFolder = false;
    bool isLeftOut = false; // with all that lies in it
    quint16 folderKind = 0;
    quint32 count = 0; // of a folder: the entries directly in it
};

// False when `next` has none before all were read. The count is that of the disk's top.
bool addDiskTrackerEntries(
    quint32 count, const std::function<std::optional<DiskTrackerEntry>()> &next, ListedCatalog &disk);
