#pragma once

#include "catalog/storage/cataloglist.h"
#include "core/base/results.h"

// Calls `work` while nobody reads or writes the catalog's file. If another computer is saving it, waits a
// moment and then returns Result::Busy. Returns Result::FileNotFound if another catalog has taken the file's
// place.
Result withCatalogFile(const CatalogRef &catalog, const std::function<int()> &work);

// A link in the database folder can lead to a file anywhere. Moving a catalog to another catalog folder moves
// only the link. Renaming it renames the target and updates the link.
Result moveLink(const QString &from, const QString &to, const QString &target, bool replace = false);
Result renameBehindLink(const QString &link, const QString &target, const QString &newTarget);
