#pragma once

#include "catalog/storage/cataloglist.h"
#include "core/feedback/progress.h"
#include "online/places/oneplace.h"

// The places that the items of these catalogues name, each once and in the order of the items, with the
// position of the first that names it. On all cores, for a caller on any thread; after Stop it answers what
// it has found by then.
QList<TavOnePlace> placesOfItems(const CatalogList::List &catalogs, Progress &progress);
