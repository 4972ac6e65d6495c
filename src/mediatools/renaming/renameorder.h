#pragma once

#include "catalog/items/itemref.h"

#include <QString>
#include <vector>

struct NewName {
    ItemRef item;
    QString name;
    QString onDisk; // differs where people had changed it in the catalogue alone
    ItemList inTheWay = {}; // step aside before, for they get their own new names only later
};
using NewNameList = std::vector<NewName>;

// Items get the names that others have had until then, as when photos are numbered anew: those others come
// first. Where they exchange their names in a circle, some of them have to step aside.
NewNameList inPossibleOrder(NewNameList wanted);
