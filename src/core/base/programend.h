#pragma once

#include "core/base/hook.h"

// Quits like the command in the menu: saves everything, and also what people are still typing. Returns if
// they decide to stay. Main thread.
class ProgramEnd : public Hook<ProgramEnd> {
public:
    virtual void quit() { }

protected:
    ProgramEnd() = default;
};
