#pragma once

#include "catalog/items/itemref.h"
#include "core/base/results.h"

// Updates one folder of a catalog with everything in it. The rest of the catalog stays as it is, except for
// renamed and moved items:
//   1. Names are compared. An item whose file is still there stays as it is (KnownItems).
//   2. New files are compared with missing items by size and dates, to find those that were renamed or moved.
//      Before something is lost that people would miss, this looks for it in the whole catalog (FormerItems).
//      Then it also follows files that were renamed or moved there. It does the same if a new file seems to
//      come from a folder that is gone, because that may have been renamed, and the file is just a copy.
//   3. New photos, videos and songs are read. Now items are also found whose files were edited
//      (followEditedFiles).
//   4. Only then is the catalog changed: new files get items, renamed and moved ones keep theirs, and items
//      that are still missing are removed. If other programs were moving files meanwhile, items that people
//      would miss stay until the next update. So do items whose files have replaced others
//      (keepReplacements).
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
