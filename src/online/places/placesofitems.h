#pragma once

#include "catalog/storage/cataloglist.h"
#include "core/feedback/progress.h"
#include "online/places/oneplace.h"

// Returns the places named in the items of these catalogs. Each appears once, in the order of the items, with
// the position of the first item that names it. Uses all cores. Can be called on any thread. After Stop,
// returns what was found so far.
QList<TavOnePlace> placesOfItems(const CatalogList::List &catalogs, Progress &progress);
