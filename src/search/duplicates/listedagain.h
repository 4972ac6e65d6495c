#pragma once

#include "catalog/storage/catalog.h"
#include "search/duplicates/duplicatesearch.h"

#include <QHash>
#include <QSet>

// Several catalogs can cover the same folder of a disk: one of the whole disk, one of the folder, and those
// of earlier years. Only the one that was updated last tells what is there. This is what a catalog's items
// are worth beside the other catalogs.
struct EntriesInCatalog {
    // Items that a newer catalog lists, too. Their entries there count instead.
    QHash<quint32, DuplicateMember> listedAgain;
    // Items that aren't where a newer catalog would list them. Their files were probably renamed, moved or
    // deleted, so they don't count as copies of other files.
    QSet<quint32> noCopies;
    size_t age = 0; // 0 for the newest catalog, 1 for the next one, and so on
    size_t disk = 0; // the age of the newest catalog of the same disk
};

// Only compares catalogs, because volumes may be disconnected.
std::vector<EntriesInCatalog> compareCatalogs(
    const std::vector<CatalogRef> &catalogs, const Progress &progress);
