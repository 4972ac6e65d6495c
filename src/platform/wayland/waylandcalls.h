#pragma once

#include <QString>

// Functions for Wayland that Qt doesn't have. They are in a module, because they aren't needed elsewhere.
// Main thread.
class WaylandCalls {
public:
    virtual QString activationToken() = 0; // empty if the desktop doesn't provide one

protected:
    ~WaylandCalls() = default;
};
