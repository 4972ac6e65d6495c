#pragma once

#include "controls/commands/itemcommands.h"

// Commands that list catalogs, albums and found items, and the comments report.
std::span<const ItemCommand> listCommands();
