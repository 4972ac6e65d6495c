#pragma once

#include "catalog/changes/itemchange.h"
#include "controls/commands/itemcommands.h"

// Commands that change the metadata of items without a window: ratings, rotation, copying and pasting.
std::span<const ItemCommand> metadataCommands();

// Leaves out values that this file can't hold. People may have selected sidecars or text files with their
// photos.
ItemChange whatItTakes(const VextalItem &item, ItemChange change);
