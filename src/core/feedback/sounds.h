#pragma once

#include "core/base/hook.h"

// The sounds of the program. Main thread.
class Sounds : public Hook<Sounds> {
public:
    virtual void playShortSound() { } // when a search or cataloging is done

protected:
    Sounds() = default;
};
