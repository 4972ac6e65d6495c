#pragma once

#include "controls/commands/itemcommands.h"

// What people do with the places and positions of items.
std::span<const ItemCommand> placeCommands();
