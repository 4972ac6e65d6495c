#pragma once

#include "catalog/items/vextalitem.h"

// A file or folder that lies with an online service, so that there is no path to it.
inline bool isInCloud(const VextalItem &item)
{
    return item.isOnBackblaze() || item.isOnDropbox();
}
