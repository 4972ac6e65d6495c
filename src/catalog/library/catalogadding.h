#pragma once

#include "catalog/storage/cataloglist.h"
#include "core/base/results.h"

// For whoever has something to do while gigabytes go into a file: calls `write`, on whatever thread, and
// answers its result. All else happens on the calling thread.
using WaitForWriting = std::function<int(const std::function<int()> &write)>;
int writeAtOnce(const std::function<int()> &write);

Result lsAddNewCatalog(
    NewCatalog &&catalog, quint32 *id = nullptr, const WaitForWriting &waitFor = writeAtOnce);

// The same for a catalog that has its ID, name and UUID, and of which nobody is told. After a failure it
// can be used all the same, and every save tries anew.
Result listAndSaveCatalog(NewCatalog &catalog, const WaitForWriting &waitFor);
QByteArray newCatalogUuid();
