#pragma once

#include "catalog/items/itemref.h"
#include "catalog/records/geotagtext.h"
#include "core/text/textid.h"

// Functions for all windows that write places to items. They ask people first and skip items that can't store
// the value. They return true if all other items now have it.
// If `question` is null, pasteLocationInto() asks about the selected items.
bool pasteLocationInto(const ItemList &items, const GeotagText &place, const QString &question = {});
// A place on the map says nothing about altitude and direction, so files keep theirs.
enum class AltitudeAndDirection { Kept, Replaced };
bool writePositionInto(const ItemList &items, const ExifPosition &position, AltitudeAndDirection former);

bool holdsXmp(const VextalItem &item);
bool takesGeotag(const VextalItem &item);
TextID whyNoGeotag(const ItemList &items); // the reason why some of them don't take one
