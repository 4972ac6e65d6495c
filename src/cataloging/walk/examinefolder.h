#pragma once

#include "cataloging/update/foundfolder.h"
#include "cataloging/update/scansource.h"
#include "platform/folderreading.h"

class PreviousVersion;

// Whether that error means that one file or folder is damaged. The rest of the disk may well be readable.
bool isDamagedEntry(int error);

constexpr quint32 deepestFolder = 2000; // more is a ring of folders on a damaged volume

// Reads a folder and does all for its entries that does not depend on other folders, so that several can be
// examined at once. `previous` is null for a new catalogue.
void examineFolder(const ScanSource &source, const PreviousVersion *previous, FoundFolder &folder,
    const std::atomic<bool> &stop);
// The same for a folder whose entries are known.
void examineListing(const ScanSource &source, const PreviousVersion *previous, FoundFolder &folder,
    platform::FolderListing &listing, const std::atomic<bool> &stop);
