#pragma once

#include "cataloging/update/foundfolder.h"
#include "cataloging/update/scansource.h"
#include "platform/files/folderreading.h"

// Makes the record for one entry of a folder. Empty if the settings exclude it. Reads labels, comments and
// tags from the disk if the entry has any. Any thread.
std::optional<FoundEntry> recordEntry(
    const ScanSource &source, const FoundFolder &folder, const platform::FolderEntry &entry);

constexpr char musicPlayerFolder[] = "iPod_Control"; // cataloged although it is hidden
