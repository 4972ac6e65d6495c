#pragma once

#include "catalog/storage/cataloglist.h"

// What people do with a catalogue's file. Each waits for a save that is running.
enum class NameClash { Refuse = 0, NewName = 1, Replace = 2 };
int lsRenameCatalog(quint32 id, const QString &newName);
int lsMoveCatalog(quint32 id, quint32 targetFolder, NameClash clash);
bool killCatalog(quint32 id, bool moveFileToTrash);
int lsReconnectCatalog(quint32 id, const QString &path);
