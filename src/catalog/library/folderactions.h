#pragma once

#include "catalog/library/catalogactions.h"
#include "catalog/storage/catalogfolders.h"
#include "core/base/results.h"

// Returns 0 if that failed. `error` then receives the reason.
quint32 lsCreateNewCatalogFolder(quint32 parent, const QString &name = {}, Result *error = nullptr);
// Whether the folder contains any files that don't belong to the database. `found` receives the path of the
// first one.
bool lsCountForeignItems(const QString &path, QString *found = nullptr);
// Removes the folder and its contents from the lists, but not from the disk.
void lsRemoveCatFolderData(quint32 id);
// Moves the folder to the Trash. Returns Result::Failed if it contains files that don't belong to the
// database.
Result lsKillCatFolder(quint32 id, TrashedItem *trashed = nullptr);
Result lsRenameCatFolder(quint32 id, const QString &newName);
Result lsMoveCatFolder(quint32 id, quint32 target, NameClash clash);
Result lsSaveCatFolderInfos(quint32 id);
void lsSaveFolderInfos();
