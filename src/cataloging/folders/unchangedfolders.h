#pragma once

#include "catalog/storage/snapshot.h"
#include "cataloging/update/foundfolder.h"
#include "cataloging/update/scansource.h"

// Makes the search for moved files fast. If a folder still has the date under which it was cataloged, nothing
// was moved there, so it needn't be read. On servers and large disks, that saves most of the time. Folders
// with subfolders are always read, because something may have been moved into those.
class UnchangedFolders {
public:
    // `updated` is the path of the folder that people want to update. It's read with everything in it.
    UnchangedFolders(const ScanSource &source, const CatalogSnapshot &catalog, const QByteArray &updated);

    // Any thread.
    bool contain(const FoundFolder &folder, const CatalogSnapshot &catalog) const;
    // Whether no file was added, removed or replaced in the folder itself.
    bool haveDateOf(const FoundFolder &folder, const CatalogSnapshot &catalog) const;

private:
    const ScanSource &m_source;
    const QByteArray m_updated;
    const TMTime m_settled; // folders changed after this may have changed again while they were cataloged
    const bool m_haveDates;
};
