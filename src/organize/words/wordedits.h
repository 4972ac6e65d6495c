#pragma once

#include "catalog/hooks/wordlists.h"
#include "catalog/items/itemref.h"

// Add, remove and rename the keywords and people of items. These functions ask questions, show progress with
// a Stop button, and report the result. Call them on the main thread.

// Adds the words as keywords, tags or both, depending on people's preference. Skips items whose files are
// offline or can't store them.
void giveWords(WordLists::Kind kind, const QStringList &words, const ItemList &items);
bool canTakeWords(WordLists::Kind kind, const VextalItem &item);

// Removes the keyword, also where it's a tag, or the person from all items in the database. Asks whether to
// change only the catalogs or the files, too. Returns false if people cancel.
bool bulkRemoveWord(WordLists::Kind kind, const QString &word);
// Renames the word and everything below it, in the list and in all items. The list also keeps the old name if
// some items couldn't be changed.
bool renameWord(WordLists::Kind kind, const QString &from, const QString &to);
inline bool bulkRemoveKeyword(const QString &keyword)
{
    return bulkRemoveWord(WordLists::Kind::Keywords, keyword);
}
