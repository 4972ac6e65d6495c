#pragma once

#include "catalog/library/catalogadding.h"
#include "catalog/versions/moveditems.h"

// Replaces the items of a catalog with what an update has found. If others have moved the catalog's file, the
// result is saved there; if they have deleted it, it is created again. `startedFrom` is the catalog as the
// update first read it, so edits made since then are kept. If somebody else has updated the catalog in the
// meantime, these edits can't be determined: then their update stays, and this returns
// Result::UpdateOvertaken.
Result lsDoAnUpdate(NewCatalog &&catalog, quint32 id, const CatalogContents &startedFrom = CatalogContents(),
    const WaitForWriting &waitFor = writeAtOnce);

// Finds the items of `before` in `fresh`, the items of the update. `catalogFile` still has the thumbnails
// from before. Use it while these exist.
MovedItems itemsAfter(const NewCatalog &update, const ItemData &before, MacSeconds updated,
    const QString &catalogFile, const ItemData &fresh);
