#pragma once

#include "mediatools/renaming/renameorder.h"

bool canBeRenamedInBatch(const VextalItem &item); // true for files and folders in a catalog

// Renames the items with a template (see NameTemplate), in the catalog and on the disk, along with the
// sidecars of their files. People can undo all of it in one step. Call this on the main thread.
void renameInBatch(const ItemList &items, const QString &nameTemplate, const QString &startNumber);

// Lets people undo names that they typed one by one, in a single step. `former` has the previous names.
NewName namesOf(const ItemRef &item);
void offerToRenameBack(const NewNameList &former);
