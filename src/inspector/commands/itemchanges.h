#pragma once

#include "catalog/items/vextalitem.h"

// Functions that change a single item while people wait. They tell people about errors. They return true if
// the item has changed, or will change after the update of its catalog. Main thread.
bool renameAndTell(VextalItem &item, const QString &name); // also renames the file if people have chosen that
bool renameAndTell(VextalItem &item, const QString &name, bool renameFile);
bool setStringAndTell(VextalItem &item, const QString &text, StringType::Code type);
