#pragma once

#include "catalog/library/catalogadding.h"

// Replaces the items of a catalog with what an update has found. If others have moved the catalog's file, the
// result is saved there; if they have deleted it, it is created again. `startedFrom` is the catalog as the
// update first read it, so edits made since then are kept. If somebody else has updated the catalog in the
// meantime, these edits can't be determined: then their update stays, and this returns
// Result::UpdateOvertaken.
Result lsDoAnUpdate(NewCatalog &&catalog, quint32 id, const CatalogContents &startedFrom = CatalogContents(),
    const WaitForWriting &waitFor = writeAtOnce);
