#pragma once

#include "catalog/library/catalogdata.h"
#include "core/base/hook.h"

#include <QtGlobal>
#include <optional>

// Such a catalog has no volume, so nobody is asked to insert one. Any thread.
inline bool isCloudCatalog(quint32 catalog)
{
    return dbHasCatalogFeature(catalog, CatalogFeature::Backblaze)
        || dbHasCatalogFeature(catalog, CatalogFeature::Dropbox);
}

// Updates the catalogs of online services. Main thread.
class CloudCatalogs : public Hook<CloudCatalogs> {
public:
    // Returns the result of the update, or nothing if the catalog isn't of an online service.
    virtual std::optional<int> updateCloudCatalog(quint32 /*catalog*/, bool /*unattended*/) { return {}; }

protected:
    CloudCatalogs() = default;
};
