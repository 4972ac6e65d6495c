#pragma once

#include "catalog/items/itemref.h"

#include <QString>

class QMenu;
struct InspectorRow;

// The commands behind the title of a row and behind a keyword, tag or person in it. They act on the items
// that the row is of, and on its value as it was shown.
void addFieldCommands(QMenu &menu, const ItemList &items, const InspectorRow &row);
void addWordCommands(QMenu &menu, const ItemList &items, const InspectorRow &row, const QString &word);
