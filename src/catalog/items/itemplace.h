#pragma once

#include "catalog/records/geotagtext.h"

class VextalItem;

// The place where a file was made, according to the catalog: its names, which are null if unknown, and its
// position.
GeotagText placeOfItem(const VextalItem &item);
