#pragma once

#include "cataloging/folders/folderchanges.h"

// People may have moved a missing file over another one. If its item were removed now and the file edited
// later, the next update of the whole catalog couldn't recognize it. It would take it for an edited version
// of the other file, and give it that one's comment, label and albums. So its item stays in the catalog until
// then.
//
// Call this at the end, when `changes.gone` is complete. Returns Result::Cancelled if people have pressed
// Stop. Call it on a background thread.
int keepReplacements(
    const ScanSource &source, const CatalogSnapshot &catalog, FolderChanges &changes, Progress &progress);
