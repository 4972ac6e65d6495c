#pragma once

#include "controls/commands/itemcommands.h"

// The commands on items that belong to no tool.
std::span<const ItemCommand> hubCommands();

constexpr Variants labelVariants = {0, 15}; // of "setLabel"

void fillLabelMenu(QMenu *menu, const ItemList &items);
void fillOpenWithMenu(QMenu *menu, const ItemList &items);
