#pragma once

#include "catalog/items/itemref.h"

#include <functional>
#include <map>

class QObject;

// Files and folders of one catalog go to another of its folders, on disk and in the catalog. Sidecars follow.
// Undo moves them back.
void moveToFolder(const ItemList &items, const ItemRef &folder);

// The same for what has moved within the library. Its items keep their IDs.
using MoveTo = std::function<void(const ItemList &items, quint32 folder)>;
void offerToMoveBack(QObject *context, const std::map<quint32, ItemList> &byFormerFolder, const MoveTo &move);
