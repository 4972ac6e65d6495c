#pragma once

#include "inspector/commands/itemdrops.h"

// Handles drops of keywords or people from their windows or from a token field. If the target item is
// selected, the whole selection gets them.
QStringList typesOfWords();
bool isDragOfWords(const QMimeData &data);
std::optional<Drop> dropOfWords(const QMimeData &data, const ItemRef &target);
