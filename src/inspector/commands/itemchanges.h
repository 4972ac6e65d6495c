#pragma once

#include "catalog/items/vextalitem.h"

// One change of one item, for people who wait for it: these tell what goes wrong. True when the item has
// changed, or will when the update of its catalog has ended. Main thread.
bool renameAndTell(VextalItem &item, const QString &name); // the file too, when people have chosen that
bool renameAndTell(VextalItem &item, const QString &name, bool renameFile);
bool setStringAndTell(VextalItem &item, const QString &text, StringType::Code type);
