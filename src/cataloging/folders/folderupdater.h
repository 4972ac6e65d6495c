#pragma once

#include "catalog/items/itemref.h"
#include "core/base/results.h"

// Updates one folder of a catalog with everything in it, and leaves the rest of the catalog alone. Files that
// are still there keep their items unchanged. So do renamed and moved files, which are recognized by the same
// rules as in an update of the whole catalog, even if they were edited, too. New photos, videos and songs are
// read, but get their thumbnails only with the next update of the whole catalog.
namespace VXFolderUpdater {

constexpr int CatalogIsLocked = -12; // or written by a newer version
constexpr int FolderIsNotOnDisk = -13; // or its volume is not mounted
constexpr int FolderStaysClosed = -15; // the settings of its catalog exclude it

// Updates a folder or a whole catalog. Shows a panel; if people press Stop before new files are read, nothing
// is changed. If they do so later, missing items that may be among those files stay until the next update.
// Asks people whether this is the right volume if that isn't certain, and before it removes all items.
// Returns Result::UpdateRunning if the catalog is already being updated. Main thread.
Result updateFolder(const ItemRef &folder);

}
