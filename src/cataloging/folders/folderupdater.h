#pragma once

#include "catalog/items/itemref.h"
#include "core/base/results.h"

// Updates one folder of a catalog with everything in it. The rest of the catalog stays as it is, except for
// renamed and moved items:
//   1. Names are compared. If all are known, and no folder has changed since the last update, that's all
//      (compareNames).
//   2. If files are new or missing, or may have exchanged their names, the same rules as in an update of the
//      whole catalog tell which file each item is now (ItemFollower). Before something is lost that people
//      would miss, this looks for it in the whole catalog.
//   3. Only then is the catalog changed: new files get items, renamed and moved ones keep theirs, and items
//      that are still missing are removed. If other programs were moving files meanwhile, items that people
//      would miss stay until the next update.
// New files get their thumbnails with the next update of the whole catalog.
namespace VXFolderUpdater {

constexpr int CatalogIsLocked = -12; // or written by a newer version
constexpr int FolderIsNotOnDisk = -13; // or its volume is not mounted
constexpr int FolderStaysClosed = -15; // the settings of its catalog exclude it

// Updates a folder or a whole catalog. Shows a panel. If people press Stop, nothing is changed. Asks people
// whether this is the right volume if that isn't certain, and before it removes all items. Returns
// Result::UpdateRunning if the catalog is already being updated. Main thread.
Result updateFolder(const ItemRef &folder);

}
