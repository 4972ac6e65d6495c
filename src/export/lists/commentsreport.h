#pragma once

#include <QString>

class VextalItem;

// Returns the comments of everything in a catalog or folder, including subfolders. Each comment appears once,
// on lines of its own. Null if there are none.
QString uniqueCommentsOfItemsInFolder(const VextalItem &folder);
