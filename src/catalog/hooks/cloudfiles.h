#pragma once

#include "core/base/hook.h"
#include "core/base/results.h"

#include <QString>

class VextalItem;

// Files that lie with an online service. Main thread.
class CloudFiles : public Hook<CloudFiles> {
public:
    // Where the service can do it. It begins at once; the entry follows when the service has confirmed it.
    virtual Result rename(const VextalItem &, const QString & /*name*/) { return Result::Failed; }

protected:
    CloudFiles() = default;
};
