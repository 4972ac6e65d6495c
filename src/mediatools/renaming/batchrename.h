#pragma once

#include "catalog/items/itemref.h"

#include <QString>

bool canBeRenamedInBatch(const VextalItem &item); // a file or folder of a catalogue

// Gives the items names from a template (NameTemplate), in the catalogue and on disk, with the sidecars of
// their files. One step of the UndoManager takes all of it back. Main thread.
void renameInBatch(const ItemList &items, const QString &nameTemplate, const QString &startNumber);
