#pragma once

#include "controls/commands/itemcommands.h"

std::span<const ItemCommand> sheetCommands();

// For videos that aren't in any catalog. Lists files of other kinds in a message and skips them.
void showMovieContactSheetForFiles(const QStringList &paths, QWidget *parent);
