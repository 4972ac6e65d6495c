#pragma once

#include "controls/commands/itemcommands.h"

std::span<const ItemCommand> editorCommands(); // commands that open metadata editors
