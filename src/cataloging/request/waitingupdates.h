#pragma once

#include "core/base/hook.h"

#include <QString>

// Scheduled updates that are waiting until no other catalog is being made or updated. Main thread.
class WaitingUpdates : public Hook<WaitingUpdates> {
public:
    // Returns true if one of them still needs the volume. It is then ejected after the last of them.
    virtual bool willEject(const QString & /*volumePath*/) { return false; }

protected:
    WaitingUpdates() = default;
};
