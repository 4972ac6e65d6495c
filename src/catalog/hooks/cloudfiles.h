#pragma once

#include "core/base/hook.h"
#include "core/base/results.h"

#include <QString>

class VextalItem;

// Files in a cloud store. Main thread.
class CloudFiles : public Hook<CloudFiles> {
public:
    // Starts renaming a file if its service supports that. The catalog changes when the service has confirmed
    // it.
    virtual Result rename(const VextalItem &, const QString & /*name*/) { return Result::Failed; }

protected:
    CloudFiles() = default;
};
