#pragma once

#include "controls/commands/itemcommands.h"

// Commands that change the metadata of items without a window: ratings, rotation, copying and pasting.
std::span<const ItemCommand> metadataCommands();
