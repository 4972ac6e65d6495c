#pragma once

#include "catalog/storage/cataloglist.h"
#include "core/base/results.h"

// Does something to a catalog's file while nobody reads or writes it. Waits a moment for another computer
// that is saving it; then the answer is Result::Busy. Result::FileNotFound when another catalog has taken
// its place.
Result withCatalogFile(const CatalogRef &catalog, const std::function<int()> &work);

// Links in the database folder lead anywhere. To another place goes the link, not what it leads to; when that
// gets another name, the link follows.
Result moveLink(const QString &from, const QString &to, const QString &target, bool replace = false);
Result renameBehindLink(const QString &link, const QString &target, const QString &newTarget);
