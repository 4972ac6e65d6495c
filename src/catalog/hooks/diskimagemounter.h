#pragma once

#include "core/base/hook.h"

#include <QString>

// Opens a disk image, so that what was cataloged inside it has a path. Any thread.
class DiskImageMounter : public Hook<DiskImageMounter> {
public:
    // The path of a read-only copy of that file or folder, which lasts until the program quits; null when
    // there is none. It can take long, and on the main thread events are handled meanwhile.
    virtual QString mountDiskImage(const QString & /*image*/, const QString & /*member*/) { return {}; }

protected:
    DiskImageMounter() = default;
};
