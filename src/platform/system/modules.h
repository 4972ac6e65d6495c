#pragma once

#include <QFunctionPointer>

// Libraries that aren't needed at every start are in modules of ours, which are loaded when first needed.
// They are beside the program after a build, and in their own folder after an installation. Each module has
// one function, `callsOfModule`, which returns an object with its functions.
namespace platform {
QFunctionPointer entryOfModule(const char *name); // null if the module is missing

template <typename Calls>
Calls *callsOfModule(const char *name)
{
    const auto entry = reinterpret_cast<Calls *(*)()>(entryOfModule(name));
    return entry ? entry() : nullptr;
}
}
