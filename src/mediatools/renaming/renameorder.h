#pragma once

#include "catalog/items/itemref.h"

#include <QString>
#include <vector>

struct NewName {
    ItemRef item;
    QString name;
    QString onDisk; // differs where people had changed it in the catalogue alone
    ItemRef inTheWay = {}; // steps aside before, for it gets its own new name only later
};
using NewNameList = std::vector<NewName>;

// Items get the names that others have had until then, as when photos are numbered anew: those others come
// first. Where they exchange their names in a circle, one of them has to step aside.
NewNameList inPossibleOrder(NewNameList wanted);
