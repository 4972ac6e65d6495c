#pragma once

#include <QString>

class VextalItem;

// The comments of all that lies in a catalogue or folder, at any depth: each once, one below another. Null
// when there are none.
QString uniqueCommentsOfItemsInFolder(const VextalItem &folder);
