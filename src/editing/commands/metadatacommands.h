#pragma once

#include "catalog/records/geotagtext.h"
#include "controls/commands/itemcommands.h"

// What people do with the metadata of items without a window of its own: rating, turning, copying and
// pasting.
std::span<const ItemCommand> metadataCommands();

// Each asks before it writes, and passes over items that cannot take the value.
void pasteLocationInto(const ItemList &items, const GeotagText &place);
void writePositionInto(const ItemList &items, const ExifPosition &position);
