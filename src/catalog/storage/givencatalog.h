#pragma once

#include "catalog/storage/cataloglist.h"
#include "core/base/results.h"

// A catalog file that somebody gave to people.
struct GivenCatalog {
    MacSeconds modified = 0;
    CatalogRef known; // the listed catalog that the file is a copy of, or null
    bool isSameVersion = false; // neither has been saved since the copy was made
    // If `known` is null, the path of the damaged catalog that the file is a backup of. The library doesn't
    // list damaged files.
    QString damagedFile;
};

Result examineGivenCatalog(const QString &path, GivenCatalog *given); // changes neither the file nor the list

// Whether the file can't be read any more because of its contents. The catalog may still be in memory.
bool hasDamagedFile(const Catalog &catalog);
// For a backup that has replaced a damaged file and isn't in the list yet: gives it all that
// CatalogStorage::keepEdits() has kept of the catalog, not only the unsaved edits. Thumbnails are never kept,
// so the backup's remain. Any thread.
Result restoreKeptCatalog(const QString &backup);
