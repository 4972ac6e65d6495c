#pragma once

#include "core/base/hook.h"

// Ends the program after the last run, when a request wants it. Main thread.
class ProgramEnd : public Hook<ProgramEnd> {
public:
    virtual void quit() { }

protected:
    ProgramEnd() = default;
};
