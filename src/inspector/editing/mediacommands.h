#pragma once

#include "catalog/items/itemref.h"

#include <QString>

class QMenu;
struct InspectorRow;

// Adds the commands for rows of songs and videos: file names made from their tags, an editor for the tags,
// and web searches.
void addMediaCommands(QMenu &menu, const ItemRef &item, const InspectorRow &row);

// File names in the patterns "title", "07 - title", "artist - title", "album - title" and "artist - album -
// title", if the song has these tags.
QStringList fileNamesOfSong(const VextalItem &song);

// Returns `base` followed by the words, joined by "+" and escaped for a URL.
QString webSearchAddress(const QString &base, const QString &words);
