#pragma once

#include "core/base/hook.h"

#include <QString>

// What the preferences need of the database that is open, to move its folder. Main thread.
class OpenDatabase : public Hook<OpenDatabase> {
public:
    // Opens the database at its new place. False when it stays where it is.
    virtual bool changePath(const QString & /*path*/) { return true; }
    // Before the program ends because people chose to quit. False when they stay, to keep their changes.
    virtual bool saveForQuitting() { return true; }

protected:
    OpenDatabase() = default;
};
