#pragma once

#include "catalog/items/itemref.h"

#include <QString>

class QMenu;
struct InspectorRow;

// Adds the commands for a row's title, or for a keyword, tag or person in it. They act on the items that the
// row shows, and on the value as it was shown.
void addFieldCommands(QMenu &menu, const ItemList &items, const InspectorRow &row);
void addWordCommands(QMenu &menu, const ItemList &items, const InspectorRow &row, const QString &word);
