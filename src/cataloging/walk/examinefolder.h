#pragma once

#include "cataloging/update/foundfolder.h"
#include "cataloging/update/scansource.h"
#include "platform/files/folderreading.h"

class PreviousVersion;

// Whether the error means that only this file or folder is damaged. The rest of the disk may be readable.
bool isDamagedEntry(int error);

constexpr quint32 deepestFolder = 2000; // anything deeper is a loop of folders on a damaged volume

// Reads a folder and does everything for its entries that doesn't depend on other folders. So several threads
// can do this at once. `previous` is null for a new catalog.
void examineFolder(const ScanSource &source, const PreviousVersion *previous, FoundFolder &folder,
    const std::atomic<bool> &stop);
// The same for a folder whose list of entries is already known.
void examineListing(const ScanSource &source, const PreviousVersion *previous, FoundFolder &folder,
    platform::FolderListing &listing, const std::atomic<bool> &stop);
