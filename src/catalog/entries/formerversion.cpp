#include "catalog/entries/formerversion.h"

static Thumbnails thumbnailsOf(const CatalogSnapshot &catalog)
{
    return storedThumbnails(catalog.data(), catalog.catalog()->path());
}

FormerVersion::FormerVersion(const CatalogSnapshot &catalog)
    : catalog(catalog)
    , thumbnails(thumbnailsOf(catalog))
{
}

MovedItems FormerVersion::comparedWith(const CatalogSnapshot &now) const
{
    return {catalog.data(), thumbnails, now.data(), thumbnailsOf(now), catalog.block().mCatalogUpdated};
}
