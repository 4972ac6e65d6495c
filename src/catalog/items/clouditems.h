#pragma once

#include "catalog/items/vextalitem.h"

// Whether a file or folder is in a cloud store, so it has no path.
inline bool isInCloud(const VextalItem &item)
{
    return item.isOnBackblaze() || item.isOnDropbox();
}
