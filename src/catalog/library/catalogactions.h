#pragma once

#include "catalog/storage/cataloglist.h"
#include "core/base/results.h"

struct TrashedItem;

// What people do with a catalog's file. Each waits for a save that is running.
enum class NameClash { Refuse = 0, NewName = 1, Replace = 2 };
Result lsRenameCatalog(quint32 id, const QString &newName);
Result lsMoveCatalog(quint32 id, quint32 targetFolder, NameClash clash);
Result trashCatalog(quint32 id, TrashedItem *trashed = nullptr); // and takes it out of the list
// Out of the list, unless it is being updated; with `moveFileToTrash` as trashCatalog(), without the reason.
bool killCatalog(quint32 id, bool moveFileToTrash);
Result lsReconnectCatalog(quint32 id, const QString &path);
