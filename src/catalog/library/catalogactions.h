#pragma once

#include "catalog/storage/cataloglist.h"
#include "core/base/results.h"

struct TrashedItem;

// Renaming, moving and removing catalogs with their files. All of these wait for a running save.
enum class NameClash { Refuse = 0, NewName = 1, Replace = 2 };
Result lsRenameCatalog(quint32 id, const QString &newName);
Result lsMoveCatalog(quint32 id, quint32 targetFolder, NameClash clash);
// Moves its file to the Trash and removes it from the list.
Result trashCatalog(quint32 id, TrashedItem *trashed = nullptr);
// Removes a catalog from the list, unless it's being updated. With `moveFileToTrash`, this does the same as
// trashCatalog(), but doesn't return the reason for a failure.
bool killCatalog(quint32 id, bool moveFileToTrash);
Result lsReconnectCatalog(quint32 id, const QString &path);

// For commands that change these files: see awaitHangingServer().
bool awaitCatalogFile(quint32 id);
bool awaitCatFolder(quint32 id);
