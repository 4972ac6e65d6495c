#pragma once

#include "catalog/items/itemref.h"

#include <QStringList>

struct InspectorRow;
struct ItemChange;
struct ListChange;
enum class VXInspectorFieldTag : quint32;

// Changes that people make to keywords, people and tags in a field.

// Returns what was added to and removed from a list. A file can have words that its catalog doesn't know, so
// only these changes are written. If only the order has changed, the field's previous words are written in
// the new order.
ListChange changeOfWords(const QStringList &before, const QStringList &now, bool orderCounts);

// `field` is that of keywords, people or tags.
ItemChange changeOfList(VXInspectorFieldTag field, const ListChange &change);

// Returns false if people want to keep `words` in the selected items.
[[nodiscard]] bool askToRemove(const ItemList &items, const QStringList &words);

// Writes the words that the field now contains. A word that occurs twice was entered again and is added to
// all items.
void writeWords(const ItemList &items, const InspectorRow &row, const QStringList &words);
