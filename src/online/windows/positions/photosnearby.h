#pragma once

#include "catalog/items/itemref.h"
#include "catalog/records/geotagtext.h"

#include <optional>
#include <vector>

// Adds the names of a place to all photos taken within a distance of its position. The photos keep their own
// positions. Searches the given catalogs, or all if not set. Shows progress, asks people to confirm the
// names, and tells them if there are no such photos. Skips `except`, which already has the names. Returns
// true if all photos found have the names now.
bool namePlaceOfPhotosNearby(const GeotagText &place, quint32 metres,
    const std::optional<std::vector<quint32>> &catalogs = {}, const ItemRef &except = {});
