/*
 * Gives access to the item commands for files on Dropbox.
 */
#pragma once

#include "controls/commands/itemcommands.h"

std::span<const ItemCommand> dropboxCommands();
