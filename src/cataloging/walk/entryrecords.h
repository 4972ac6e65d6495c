#pragma once

#include "cataloging/update/foundfolder.h"
#include "cataloging/update/scansource.h"
#include "platform/folderreading.h"

// What a catalogue makes of one entry of a folder; empty for one that the settings leave out. Asks the disk
// for labels, comments and tags where the entry has any. Any thread.
std::optional<FoundEntry> recordEntry(
    const ScanSource &source, const FoundFolder &folder, const platform::FolderEntry &entry);

constexpr char musicPlayerFolder[] = "iPod_Control"; // catalogued though it is hidden
