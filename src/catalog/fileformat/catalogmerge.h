#pragma once

#include "catalog/contents/catalogcontents.h"
#include "catalog/records/valuemerge.h"
#include "catalog/versions/lostedits.h"

// Merges the changes of two people. Takes the catalog that's now in the file (`theirs`) and applies what was
// changed here since the last read or save (from `base` to `mine`), value by value and flag by flag. Items
// are found by their ID or, if the catalog was updated in the meantime, by name in the place where their
// folder is now. `lost` receives what couldn't be applied, and the texts that were replaced by newer ones.
CatalogContents mergeCatalogs(const CatalogContents &base, const CatalogContents &mine,
    const CatalogContents &theirs, LostEdits *lost, const NewerByItem &newer = mineIsNewer);

// What is lost if the catalog is gone before the changes between `base` and `mine` were saved.
LostEdits editsOfDeletedCatalog(const CatalogContents &base, const CatalogContents &mine);
