#pragma once

#include "catalog/items/itemref.h"
#include "catalog/records/geotagtext.h"

// Writing places into items, for all windows that know one. Each asks first and passes over items that cannot
// take the value. True when every other one has it now.
bool pasteLocationInto(
    const ItemList &items, const GeotagText &place, const QString &question = {}); // null: about the selection
bool writePositionInto(const ItemList &items, const ExifPosition &position);

bool holdsXmp(const VextalItem &item);
bool takesGeotag(const VextalItem &item);
