#pragma once

#include "catalog/storage/catalog.h"
#include "search/duplicates/duplicatesearch.h"

#include <QHash>

// Several catalogs can list the same file: one of the volume, one of a folder on it, and one of a subfolder.
// This finds such files. Only the entry in the catalog that was updated last counts. For every other catalog,
// the result maps its items to the entries that count. Only compares catalogs, because volumes may be
// disconnected.
using EntriesThatCount = QHash<quint32, DuplicateMember>; // by item
std::vector<EntriesThatCount> findListedAgain(
    const std::vector<CatalogRef> &catalogs, const Progress &progress);
