#pragma once

#include "catalog/storage/cataloglist.h"
#include "core/base/results.h"

// Lets callers do something else while a large file is being written. It must call `write`, on any thread,
// and return its result. Everything else happens on the calling thread.
using WaitForWriting = std::function<int(const std::function<int()> &write)>;
int writeAtOnce(const std::function<int()> &write);

// If `waitFor` is null, the catalog is only added to the list, and the next save of all catalogs writes it.
Result lsAddNewCatalog(
    NewCatalog &&catalog, quint32 *id = nullptr, const WaitForWriting &waitFor = writeAtOnce);

// The same for a catalog that already has an ID, a name and a UUID. Doesn't post a notification. The catalog
// can be used even if this fails; every later save tries again.
Result listAndSaveCatalog(NewCatalog &catalog, const WaitForWriting &waitFor);
QByteArray newCatalogUuid();
