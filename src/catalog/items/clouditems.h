#pragma once

#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"

// Such a catalog has no volume, so nobody is asked to insert one. Any thread.
inline bool isCloudCatalog(quint32 catalog)
{
    return dbHasCatalogFeature(catalog, CatalogFeature::Backblaze)
        || dbHasCatalogFeature(catalog, CatalogFeature::Dropbox);
}

// Whether a file or folder is in a cloud store, so it has no path.
inline bool isInCloud(const VextalItem &item)
{
    return item.isOnBackblaze() || item.isOnDropbox();
}
