#pragma once

#include "catalog/items/clouditems.h"
#include "core/base/hook.h"

#include <QtGlobal>
#include <optional>

// Updates the catalogs of online services. Main thread.
class CloudCatalogs : public Hook<CloudCatalogs> {
public:
    // Returns the result of the update, or nothing if the catalog isn't of an online service.
    virtual std::optional<int> updateCloudCatalog(quint32 /*catalog*/, bool /*unattended*/) { return {}; }

protected:
    CloudCatalogs() = default;
};
