#pragma once

#include "controls/commands/itemcommands.h"

std::span<const ItemCommand> sheetCommands();

// For films that are in no catalogue. Those of other kinds are named, and left out.
void showMovieContactSheetForFiles(const QStringList &paths, QWidget *parent);
