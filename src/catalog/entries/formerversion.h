#pragma once

#include "catalog/storage/snapshot.h"
#include "catalog/versions/moveditems.h"

// A catalog just before an update, for finding out afterward which file is which.
struct FormerVersion {
    explicit FormerVersion(const CatalogSnapshot &catalog);
    MovedItems comparedWith(const CatalogSnapshot &now) const;

    CatalogSnapshot catalog;
    Thumbnails thumbnails;
};
