#pragma once

#include "catalog/items/itemref.h"

#include <QString>
#include <vector>

struct NewName {
    ItemRef item;
    QString name;
    QString onDisk; // differs from `name` if people changed that only in the catalog; see nameInTheWay()
    ItemList inTheWay = {}; // items that need a temporary name first, because they get their new names later
};
using NewNameList = std::vector<NewName>;

// Returns the name that no other item of the folder can get: the name of the file, or if that can't be
// renamed, because it's inside an archive, the name in the catalog.
QString nameInTheWay(const VextalItem &item);

// Sorts the items so that each name is free when it is needed. If photos are renumbered, for example, a name
// may still belong to another photo, which must then be renamed first. If items swap their names, some of
// them need a temporary name.
NewNameList inPossibleOrder(NewNameList wanted);
