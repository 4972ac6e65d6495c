#pragma once

#include "core/base/hook.h"

// What people hear. Main thread.
class Sounds : public Hook<Sounds> {
public:
    virtual void playShortSound() { } // a search or a run of cataloguing has ended

protected:
    Sounds() = default;
};
