#pragma once

#include "catalog/storage/cataloglist.h"
#include "core/base/results.h"

Result lsAddNewCatalog(NewCatalog &&catalog, quint32 *id = nullptr);
Result lsDoAnUpdate(NewCatalog &&catalog, quint32 id);

// Calls `write`, on whatever thread, and answers its result.
using WaitForWriting = std::function<int(const std::function<int()> &write)>;

// For whoever has something to do while gigabytes go into the file. All else happens on the calling thread.
Result lsAddNewCatalog(NewCatalog &&catalog, quint32 *id, const WaitForWriting &waitFor);
Result lsDoAnUpdate(NewCatalog &&catalog, quint32 id, const WaitForWriting &waitFor);
