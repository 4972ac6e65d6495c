#pragma once

#include "inspector/commands/itemdrops.h"

// Keywords or people from their windows, or out of a token field, which an item takes; so does the whole
// selection when the item is in it.
QStringList typesOfWords();
bool isDragOfWords(const QMimeData &data);
std::optional<Drop> dropOfWords(const QMimeData &data, const ItemRef &target);
