#pragma once

#include "core/base/hook.h"

#include <QtGlobal>
#include <optional>

// Catalogues of what lies with an online service. Main thread.
class CloudCatalogs : public Hook<CloudCatalogs> {
public:
    // The result of the run. Empty: it is none of these, and its files are walked.
    virtual std::optional<int> updateCloudCatalog(quint32 /*catalog*/, bool /*unattended*/) { return {}; }

protected:
    CloudCatalogs() = default;
};
