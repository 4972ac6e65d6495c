#pragma once

#include "catalog/library/catalogadding.h"

// Puts what an update has found in the place of a catalog's items, wherever others have moved its file
// meanwhile; one that they have deleted comes back. `startedFrom` is the catalog as the update read it:
// what anybody has changed in its items since then stays. After somebody else's update nobody can tell what
// that is, so theirs holds and the answer is Result::UpdateOvertaken.
Result lsDoAnUpdate(NewCatalog &&catalog, quint32 id, const CatalogContents &startedFrom = CatalogContents(),
    const WaitForWriting &waitFor = writeAtOnce);
