#pragma once

#include "catalog/storage/catalog.h"
#include "search/duplicates/duplicatesearch.h"

#include <QHash>

// Several catalogs can list the same file: one of a volume, one of a folder on it, and one of a folder in
// that. For each catalog, the items that another one lists too, with the entry that counts: that of the
// catalog updated last. Only the catalogs are asked, since their volumes may be away.
using EntriesThatCount = QHash<quint32, DuplicateMember>; // by item
std::vector<EntriesThatCount> findListedAgain(
    const std::vector<CatalogRef> &catalogs, const Progress &progress);
