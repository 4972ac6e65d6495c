#pragma once

#include <QtGlobal>

namespace platform {
quint64 physicalMemory(); // bytes of the computer
quint64 residentMemory(); // bytes that this process holds in it; 0 when the system does not tell

// When memory runs out, the system shall end this process and its tools before any other.
void endUsFirstWhenMemoryIsShort();
}
