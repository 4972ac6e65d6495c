#pragma once

#include "controls/commands/itemcommands.h"

// Commands on items that don't belong to a tool.
std::span<const ItemCommand> hubCommands();

constexpr Variants labelVariants = {0, 15}; // variants of the command "setLabel"

void fillLabelMenu(QMenu *menu, const ItemList &items);
void fillOpenWithMenu(QMenu *menu, const ItemList &items);
