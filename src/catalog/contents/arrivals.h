#pragma once

#include "catalog/contents/catalogcontents.h"

// Which items a catalog had at its last updates. On disks such as exFAT, nothing else tells a file that
// people have moved here from a copy that was already here. Dates are in milliseconds since 1970.

// Call this before a new or updated catalog is saved. `firstNew` is the lowest ID that no item had before,
// or 0 if all IDs are new.
void noteArrivals(CatalogFields &fields, quint32 firstNew, const ItemData &items);
// The lowest ID of the items that came after this date, or `firstNew` if older versions made the catalog.
quint32 firstArrivalAfter(qint64 date, const CatalogFields &fields, quint32 firstNew);
qint64 lastUpdate(const dbmemCatBlock &block, const CatalogFields &fields);
