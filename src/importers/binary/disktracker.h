#pragma once

#include "cataloging/listings/listedcatalog.h"

#include <functional>
#include <optional>

// Shared by both versions of DiskTracker: a disk's files and folders are in one list, each folder before its
// contents.

struct DiskTrackerEntry {
    ListedItem item;
    bool isFolder = false;
    bool isLeftOut = false; // including its contents
    quint16 folderKind = 0;
    quint32 count = 0; // for a folder: number of entries directly in it
};

// Adds all entries of a disk. `count` is the number of entries at the top level. Returns false if `next` runs
// out of entries too early.
bool addDiskTrackerEntries(
    quint32 count, const std::function<std::optional<DiskTrackerEntry>()> &next, ListedCatalog &disk);
