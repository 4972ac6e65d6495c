#pragma once

#include <QtGlobal>

namespace platform {
quint64 physicalMemory(); // bytes of the computer
quint64 residentMemory(); // bytes that this process holds in it; 0 when the system does not tell

// Memory that was taken in small pieces stays with the process when it is freed, and for each thread apart.
// Call the first at start, and the second after work that took much of it.
void prepareToReturnMemory();
void returnFreedMemory();

// When memory runs out, the system shall end this process and its tools before any other.
void endUsFirstWhenMemoryIsShort();
}
