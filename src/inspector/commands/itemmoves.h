#pragma once

#include "catalog/items/itemref.h"

#include <functional>
#include <map>

class QObject;

// Moves files and folders to another folder of the same catalog, on disk and in the catalog, together with
// their sidecars. People can undo this. Returns the items that couldn't be moved for a reason that may pass
// (see mayWorkLater()).
ItemList moveToFolder(const ItemList &items, const ItemRef &folder);

// Makes a move within the library undoable. The items keep their IDs.
using MoveTo = std::function<void(const ItemList &items, quint32 folder)>;
void offerToMoveBack(QObject *context, const std::map<quint32, ItemList> &byFormerFolder, const MoveTo &move);
