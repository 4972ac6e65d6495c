#pragma once

#include <QFunctionPointer>

// Libraries that few people need at every start lie in modules of ours, which are loaded when they are first
// wanted: beside the program in the build, and in a folder of their own once it is installed. Each has one
// function, `callsOfModule`, that answers an object with its calls.
namespace platform {
QFunctionPointer entryOfModule(const char *name); // null without the module

template <typename Calls>
Calls *callsOfModule(const char *name)
{
    const auto entry = reinterpret_cast<Calls *(*)()>(entryOfModule(name));
    return entry ? entry() : nullptr;
}
}
