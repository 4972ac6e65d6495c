#pragma once

#include "controls/commands/itemcommands.h"

std::span<const ItemCommand> editorCommands(); // those that open the windows of metadata editing
