#pragma once

#include "catalog/storage/cataloglist.h"

// How much memory the items of all loaded catalogs may take: half of what the computer has. Linux grants
// more without a word and ends programs later, so room is made before a catalog is read.
namespace MemoryBudget {
void setLimit(quint64 bytes);
quint64 memoryOf(const Catalog &catalog); // 0 while its items are not loaded
// Unloads others until so many bytes fit in; false when they never can.
bool makeRoom(quint64 bytes);
void account(quint64 bytes); // the same for bytes that are in memory already
// Unloads until so many bytes are free, or all that nobody uses for 0.
void release(quint64 bytes);
}
