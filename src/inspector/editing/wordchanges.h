#pragma once

#include "catalog/items/itemref.h"

#include <QStringList>

struct InspectorRow;
struct ItemChange;
struct ListChange;
enum class VXInspectorFieldTag : quint32;

// Keywords, people and tags, as people change them in a field.

// What a field's new list changes. A file may hold words that its catalogue does not know, so only what was
// added and removed is written, and for another order the words that the field had.
ListChange changeOfWords(const QStringList &before, const QStringList &now, bool orderCounts);

ItemChange changeOfList(VXInspectorFieldTag field, const ListChange &change); // keywords, people or tags

// False when people want `words` to stay in the selected items.
[[nodiscard]] bool askToRemove(const QStringList &words);

// What the field of the row holds now. A word that stands there twice was given again, for all of the items.
void writeWords(const ItemList &items, const InspectorRow &row, const QStringList &words);
