#pragma once

#include "catalog/hooks/wordlists.h"
#include "catalog/items/itemref.h"

// What people do with keywords and people to items. These ask, show a panel with Stop, and tell how it ended.
// Main thread.

// As keywords, tags or both, as people prefer. Passes over items whose files are away or cannot take them.
void giveWords(WordLists::Kind kind, const QStringList &words, const ItemList &items);
bool canTakeWords(WordLists::Kind kind, const VextalItem &item);

// From all items of the database: people choose whether only the catalogues change, or the files too. False
// when they did not want it.
bool bulkRemoveWord(WordLists::Kind kind, const QString &word);
// In the list and in all items, with all below it.
bool renameWord(WordLists::Kind kind, const QString &from, const QString &to);
inline bool bulkRemoveKeyword(const QString &keyword)
{
    return bulkRemoveWord(WordLists::Kind::Keywords, keyword);
}
