#pragma once

#include "catalog/items/itemref.h"

#include "online/places/oneplace.h"

class EditedItems;
struct InspectorRow;
struct ItemChange;
class QVariant;

// Writes the value that people changed in a row to the items of that row, and tells them about errors. The
// caller must show the items again afterwards. Main thread.
void writeField(const ItemList &items, const InspectorRow &row, const QVariant &value);
// Waits for a running update.
void writeField(const EditedItems &items, const InspectorRow &row, const QVariant &value);

// If there are several items, skips those that can't be changed this way, and tells people how many are
// offline. Returns false if others failed; people have been told about them, too.
bool writeChange(const ItemList &items, const ItemChange &change);

// The field's name in TavTaggerCache, or null for fields whose values people don't type again.
QString nameInTaggerCache(const InspectorRow &row);

// The part of a place name that a row contains: location, city, state or country. Empty for all other rows.
std::optional<PlaceName> placeNameOf(const InspectorRow &row);
