#pragma once

#include "controls/commands/itemcommands.h"

// What people do with the metadata of items without a window of its own: rating, turning, copying and
// pasting.
std::span<const ItemCommand> metadataCommands();
