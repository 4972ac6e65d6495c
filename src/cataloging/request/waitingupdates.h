#pragma once

#include "core/base/hook.h"

#include <QString>

// Scheduled updates that wait until no other catalogue is being made or updated. Main thread.
class WaitingUpdates : public Hook<WaitingUpdates> {
public:
    // True when one of them still needs the volume. It is then ejected behind the last of them.
    virtual bool willEject(const QString & /*volumePath*/) { return false; }

protected:
    WaitingUpdates() = default;
};
