#pragma once

#include "catalog/library/catalogdata.h"
#include "core/base/hook.h"

#include <QtGlobal>
#include <optional>

// It has no volume, and nobody is asked to insert one. Any thread.
inline bool isCloudCatalog(quint32 catalog)
{
    return dbHasCatalogFeature(catalog, CatalogFeature::Backblaze)
        || dbHasCatalogFeature(catalog, CatalogFeature::Dropbox);
}

// Catalogues of what lies with an online service. Main thread.
class CloudCatalogs : public Hook<CloudCatalogs> {
public:
    // The result of the run. Empty: it is none of these, and its files are walked.
    virtual std::optional<int> updateCloudCatalog(quint32 /*catalog*/, bool /*unattended*/) { return {}; }

protected:
    CloudCatalogs() = default;
};
