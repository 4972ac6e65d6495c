#pragma once

#include "mediatools/renaming/renameorder.h"

bool canBeRenamedInBatch(const VextalItem &item); // a file or folder of a catalogue

// Gives the items names from a template (NameTemplate), in the catalogue and on disk, with the sidecars of
// their files. One step of the UndoManager takes all of it back. Main thread.
void renameInBatch(const ItemList &items, const QString &nameTemplate, const QString &startNumber);

// For names that people have given one by one: makes a step of it. `former` holds what the items were called.
NewName namesOf(const ItemRef &item);
void offerToRenameBack(const NewNameList &former);
