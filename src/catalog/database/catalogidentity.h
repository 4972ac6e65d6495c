#pragma once

#include "catalog/storage/cataloglist.h"

// Whether a catalog's file is gone although its folder is there. A file of the same name may be another
// catalog that was renamed or copied to this place.
bool isCatalogFileGone(const Catalog &catalog);

// Returns the catalog that `found` belongs to if somebody else has renamed or moved its file; null for a new
// catalog. Device and file numbers aren't enough to tell, because file systems reuse them, and a copy has the
// same contents as its original. So it must be the same catalog, and the old file must be gone.
CatalogRef syncFindCatFile(const Catalog &found);

// Searches all folders of the database for the file, which others may have renamed or moved. Waits a few
// seconds if they are still changing the folders. Main thread.
enum class CatalogFileIs { There, Gone, OutOfSight };
CatalogFileIs followCatalogFile(const Catalog &catalog);
// Call this before people rename or move a catalog: another computer may have done so a moment ago. Main
// thread.
void findCatalogFileAgain(quint32 catalog);
