#pragma once

#include "catalog/records/geotagtext.h"

class VextalItem;

// Where a file was made, as its catalog has it: the names, null where it has none, and the position.
GeotagText placeOfItem(const VextalItem &item);
