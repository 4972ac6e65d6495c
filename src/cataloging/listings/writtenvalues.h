#pragma once

#include "catalog/storage/cataloglist.h"

#include <vector>

// For a catalog that is made again from a list: copies what people wrote about items to the new items, also
// if they were renamed or moved. These are labels, comments and names that only the catalog has. Unchanged
// files also keep all other values that the list lacks. `fresh` must have a store for blocks that holds the
// old catalog's file, as after readPreviousVersion(). `former` receives the old ID of each item, by its
// number.
int keepWrittenValues(const CatalogContents &before, const QString &fileBefore, NewCatalog &fresh,
    std::vector<quint32> *former);
