#pragma once

#include "catalog/library/catalogactions.h"
#include "catalog/storage/catalogfolders.h"
#include "core/base/results.h"

quint32 lsCreateNewCatalogFolder(quint32 parent, const QString &name = {}); // 0 when it could not be made
// Whether the folder holds any file that is not the database's; `found` is then its path.
bool lsCountForeignItems(const QString &path, QString *found = nullptr);
void lsRemoveCatFolderData(quint32 id); // from the lists, with all it holds; files stay
// To the Trash; Result::Failed while it holds foreign files.
Result lsKillCatFolder(quint32 id, TrashedItem *trashed = nullptr);
Result lsRenameCatFolder(quint32 id, const QString &newName);
Result lsMoveCatFolder(quint32 id, quint32 target, NameClash clash);
Result lsSaveCatFolderInfos(quint32 id);
void lsSaveFolderInfos();
