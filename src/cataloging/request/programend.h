#pragma once

#include "core/base/hook.h"

// Quits the program after the last cataloging has ended, if a request asked for that. Main thread.
class ProgramEnd : public Hook<ProgramEnd> {
public:
    virtual void quit() { }

protected:
    ProgramEnd() = default;
};
