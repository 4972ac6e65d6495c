#pragma once

#include <QString>

// What Qt doesn't do for us on Wayland. It lies in a module, since nobody needs it elsewhere. Main thread.
class WaylandCalls {
public:
    virtual QString activationToken() = 0; // empty when the desktop gives none

protected:
    ~WaylandCalls() = default;
};
