#pragma once

#include "catalog/items/itemref.h"
#include "catalog/records/geotagtext.h"

#include <optional>
#include <vector>

// Writes the names of a place into all photos of those catalogues (none: of all) that were taken less than
// that far from its position. Each keeps its own position. People see how it goes, confirm the names, and
// hear when there is no such photo. `except` has them already and is passed over. True when every one has
// them now.
bool namePlaceOfPhotosNearby(const GeotagText &place, quint32 metres,
    const std::optional<std::vector<quint32>> &catalogs = {}, const ItemRef &except = {});
