#pragma once

#include "catalog/items/itemref.h"

#include "online/places/oneplace.h"

class EditedItems;
struct InspectorRow;
struct ItemChange;
class QVariant;

// Writes what people changed in a row into the items that the row was shown for, and tells what could not be
// written. Whoever calls it shows the items again afterwards. Main thread.
void writeField(const ItemList &items, const InspectorRow &row, const QVariant &value);
void writeField(const EditedItems &items, const InspectorRow &row, const QVariant &value); // after an update

// Passes over those of several items that are away, or that cannot take the change. False when something
// failed, which people have been told.
bool writeChange(const ItemList &items, const ItemChange &change);

// What TavTaggerCache calls the field of a row; null for what nobody types twice.
QString nameInTaggerCache(const InspectorRow &row);

// Of a row with the location, city, state or country; empty for all others.
std::optional<PlaceName> placeNameOf(const InspectorRow &row);
