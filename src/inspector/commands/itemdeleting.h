#pragma once

#include "catalog/items/itemref.h"

class QObject;

// Asks people, and then removes files and folders from their catalogs. With `withOriginals`, the originals go
// from their disks to the Trash, and items without a file of their own stay in the catalog. Catalogs and
// catalog folders go to the Trash themselves, but the files that they list are never touched. Returns false
// if nothing was deleted.
bool askAndDeleteItems(const ItemList &items, bool withOriginals);

// Moves a file to the Trash because people agreed to replace it. They can undo this. Pass noID as `entry` if
// the catalog doesn't list the file.
Result trashReplaced(const QString &path, quint32 catalog, quint32 entry);

// Makes the creation of a catalog folder, album, smart folder or group undoable, as long as nobody uses it.
// The step disappears with its context, which must not outlast the database.
void offerToRemoveNewItem(const ItemRef &added, QObject *context);

bool canDeleteItem(const VextalItem &item); // for a search result, checks the item it stands for
bool hasOwnFile(const VextalItem &item); // false for files in archives and for the tracks of an audio CD
void removeFromFoundItems(const ItemList &hits); // removes only the search results, not the items
