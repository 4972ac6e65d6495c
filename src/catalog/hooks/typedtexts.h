#pragma once

#include "core/base/hook.h"

// What people typed in earlier runs, and what wasn't saved.
class TypedTexts : public Hook<TypedTexts> {
public:
    virtual void restore() { } // main thread

protected:
    TypedTexts() = default;
};
