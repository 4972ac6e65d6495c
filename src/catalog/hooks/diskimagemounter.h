#pragma once

#include "core/base/hook.h"

#include <QString>

// Provides files from disk images, so that items inside them have a path. Any thread.
class DiskImageMounter : public Hook<DiskImageMounter> {
public:
    // Extracts a file or folder and returns the path of a read-only copy, which exists until the program
    // quits; null if that fails. This can take a while. On the main thread, it handles events in the
    // meantime.
    virtual QString mountDiskImage(const QString & /*image*/, const QString & /*member*/) { return {}; }

protected:
    DiskImageMounter() = default;
};
