#pragma once

#include "catalog/changes/itemchange.h"
#include "catalog/changes/leftoutmedia.h"
#include "controls/commands/itemcommands.h"

// Commands that change the metadata of items without a window: ratings, rotation, copying and pasting.
std::span<const ItemCommand> metadataCommands();

// Leaves out values that this file can't hold. People may have selected sidecars or text files with their
// photos.
ItemChange whatItTakes(const VextalItem &item, ItemChange change);
// The photos, videos and songs for which that would leave out texts, keywords or the rating.
LeftOutMedia lackingValuesOf(const ItemChange &change, const ItemList &items);
void tellLackingValues(const LeftOutMedia &items);
