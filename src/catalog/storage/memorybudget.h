#pragma once

#include "catalog/storage/cataloglist.h"

// Limits the memory for the items of all loaded catalogs to half of what the computer has. Linux grants more
// without an error and later kills programs, so we make room before we read a catalog.
namespace MemoryBudget {
void setLimit(quint64 bytes);
quint64 memoryOf(const Catalog &catalog); // 0 if its items aren't loaded
// Unloads other catalogs until this many bytes fit. Returns false if they never will.
bool makeRoom(quint64 bytes);
void account(quint64 bytes); // The same for bytes that are already in memory.
// Unloads catalogs until this many bytes are free. 0 unloads everything that isn't in use.
void release(quint64 bytes);
}
