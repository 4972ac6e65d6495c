#pragma once

#include "controls/commands/itemcommands.h"

// Lists of catalogues, albums and found items, and the report of comments.
std::span<const ItemCommand> listCommands();
