#pragma once

#include "core/base/hook.h"

// Running searches, which need the catalogs that they read. Stop them before you remove catalogs.
class Searches : public Hook<Searches> {
public:
    virtual bool findIsRunning() { return false; } // any thread
    virtual void stopFinds() { } // main thread; waits until all have ended

protected:
    Searches() = default;
};
