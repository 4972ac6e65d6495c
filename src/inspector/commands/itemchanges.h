#pragma once

#include "catalog/items/vextalitem.h"

class EditedItems;

// Functions that change a single item while people wait. They tell people about errors. They return true if
// the item has changed, or will change after the update of its catalog. Main thread.
bool renameAndTell(VextalItem &item, const QString &name); // also renames the file if people have chosen that
bool renameAndTell(VextalItem &item, const QString &name, bool renameFile);
// For a name that people type in a window, during which an update may begin or end.
void renameAndTell(const EditedItems &item, const QString &name, bool renameFile);
bool setStringAndTell(VextalItem &item, const QString &text, StringType::Code type);
