#pragma once

#include "catalog/items/itemref.h"
#include "core/base/results.h"

// Brings one folder of a catalogue, with everything in it, in line with the disk, and leaves the rest of the
// catalogue as it is. What has its name in the catalogue already keeps its item untouched, and so does what
// was renamed or moved: an update of the whole catalog knows it again by the same rules. New photos, films
// and songs are read; their thumbnails come with the next update of the whole catalogue.
namespace VXFolderUpdater {

constexpr int CatalogIsLocked = -12; // or written by a newer version
constexpr int FolderIsNotOnDisk = -13; // or its volume is not mounted
constexpr int FolderStaysClosed = -15; // by the settings of its catalogue

// Of a folder or a catalogue. Shows a panel with Stop, which leaves everything as it was until the new files
// are being read. Asks people whether this is the volume, when that is not certain, and before it removes
// everything. Result::UpdateRunning while the catalogue is being updated. Main thread.
Result updateFolder(const ItemRef &folder);

}
