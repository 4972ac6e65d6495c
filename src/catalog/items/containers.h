#pragma once

#include "catalog/items/vextalitem.h"

// Whether people find other items inside this one. Not everything that can be expanded is a container: in a
// list of duplicates, a file can be expanded to show its copies.
inline bool isContainer(const VextalItem &item)
{
    return item.canExpand() && (item.itemIsFolder() || !item.isCatalogItem());
}

// What the container has in it now, whereas its subNodes() may be outdated. These items have no parent().
inline ItemList contentsOf(const VextalItem &container)
{
    return container.copyWithParent({})->subNodes();
}
