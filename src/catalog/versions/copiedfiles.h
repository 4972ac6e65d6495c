#pragma once

#include "catalog/versions/comparedversion.h"

// Copies of a file in the other version. If somebody has edited or replaced a file, they tell where its old
// content is, or where the new one came from.
std::vector<ComparedItem> copiesOf(const ComparedItem &file);

bool hasCopy(const ComparedItem &file);
bool isRenamedCopy(const ComparedItem &file); // of a file with another name
bool isCopiedPhoto(const ComparedItem &file); // the same, but it may have the same name and a new date

// Whether `copy` may be what a program kept when it edited `file`. People can rename a photo before and after
// that, so its backup may have a name that neither version knows.
bool isBackupOf(const ComparedItem &copy, const ComparedItem &file, const ComparedItem &edited);
// Whether its name even tells that it belongs to this file, and not to another one of the same burst.
bool isNamedAfter(const ComparedItem &backup, const ComparedItem &file, const ComparedItem &edited);
// Whether a program may have kept a file under this name while it edited it, such as "a.jpg_original",
// "a.jpg~" or "a copy.jpg". But "a_2.jpg" is more likely another photo.
bool isNameOfBackup(const QByteArray &backup, const QByteArray &name);
// Whether two names aren't the same, and neither could be that of the other file's backup.
bool areUnrelatedNames(const QByteArray &a, const QByteArray &b);
// Whether the old file may have been moved here as a backup, before somebody saved the edited one in its
// place. People choose names such as "old/a.jpg" and "a1.jpg" for that. So unlike the functions above, this
// rather takes another file for a backup than misses one.
bool mayBeBackup(const ComparedItem &moved, const ComparedItem &file);
bool mayBeNameOfBackup(const QByteArray &moved, const QByteArray &name);
// The name of the file with this extension that the backup is called after, such as "b.jpg" for
// "b.jpg_original" or "b.jpg~". Empty if it isn't called like a backup.
QByteArray nameInBackup(const QByteArray &backup, const QByteArray &extension);
