#pragma once

#include "core/base/hook.h"

#include <QString>

// Opens a disk image, so that what was catalogued inside it has a path. Any thread.
class DiskImageMounter : public Hook<DiskImageMounter> {
public:
    virtual QString mountDiskImage(const QString & /*image*/) { return {}; } // null: it cannot be mounted

protected:
    DiskImageMounter() = default;
};
