#pragma once

#include "core/base/hook.h"

#include <QtGlobal>
#include <functional>
#include <vector>

// Searches and their results. Searches need the catalogs that they read, so stop them before you remove
// catalogs.
class Searches : public Hook<Searches> {
public:
    virtual bool findIsRunning() { return false; } // any thread
    virtual void stopFinds() { } // main thread; waits until all have ended
    // Call this before items are deleted, on the main thread. If the items are restored later, call the
    // returned function to show them among the results again.
    virtual std::function<void()> placesOf(quint32 /*catalog*/, const std::vector<quint32> & /*items*/)
    {
        return [] {};
    }

protected:
    Searches() = default;
};
