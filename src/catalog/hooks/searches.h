#pragma once

#include "core/base/hook.h"

// The searches that read catalogs, which must not go away under them.
class Searches : public Hook<Searches> {
public:
    virtual bool findIsRunning() { return false; } // any thread
    virtual void stopFinds() { } // main thread; returns when none runs

protected:
    Searches() = default;
};
