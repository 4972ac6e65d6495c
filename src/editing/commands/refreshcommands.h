#pragma once

#include "controls/commands/itemcommands.h"

#include <span>

// What takes metadata from the files of items into their catalogue and dates.
std::span<const ItemCommand> refreshCommands();
