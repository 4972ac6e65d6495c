#pragma once

#include "controls/commands/itemcommands.h"

// Commands for the places and positions of items.
std::span<const ItemCommand> placeCommands();
