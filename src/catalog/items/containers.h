#pragma once

#include "catalog/items/vextalitem.h"

// Whether people find other items in it. Not all that opens is one: among duplicates a file has its twins
// below it.
inline bool isContainer(const VextalItem &item)
{
    return item.canExpand() && (item.itemIsFolder() || !item.isCatalogItem());
}
