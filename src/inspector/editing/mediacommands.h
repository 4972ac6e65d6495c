#pragma once

#include "catalog/items/itemref.h"

#include <QString>

class QMenu;
struct InspectorRow;

// What the titles of the rows of songs and films offer: names made of their tags, an editor for these, and
// searches on the web.
void addMediaCommands(QMenu &menu, const ItemRef &item, const InspectorRow &row);

// In the patterns "title", "07 - title", "artist - title", "album - title" and "artist - album - title", as
// far as the song has their parts.
QStringList fileNamesOfSong(const VextalItem &song);

// `base` and the words, joined by "+" and safe in an address.
QString webSearchAddress(const QString &base, const QString &words);
