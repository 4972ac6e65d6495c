#pragma once

#include "catalog/versions/comparedversion.h"

// Unchanged copies of a file in the other version. If somebody has edited or replaced a file, they tell where
// its old content is, or where the new one came from.
std::vector<ComparedItem> copiesOf(const ComparedItem &file);
bool isRenamedCopy(const ComparedItem &file); // of a file with another name, which isn't just its backup
bool isCopiedPhoto(const ComparedItem &file); // the same, but it may have the same name and a new date

// Whether `copy` may be what a program kept when it edited `file`. People can rename a photo before and after
// that, so its backup may have a name that neither version knows.
bool isBackupOf(const ComparedItem &copy, const ComparedItem &file, const ComparedItem &edited);
// Whether its name even tells that it belongs to this file, and not to another one of the same burst.
bool isNamedAfter(const ComparedItem &backup, const ComparedItem &file, const ComparedItem &edited);
