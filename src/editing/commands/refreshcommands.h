#pragma once

#include "controls/commands/itemcommands.h"

#include <span>

// Commands that read metadata and dates from files again and update the catalog.
std::span<const ItemCommand> refreshCommands();
