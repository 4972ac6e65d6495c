#pragma once

#include "core/base/results.h"

#include <QString>
#include <utility>
#include <vector>

// For an item whose file somebody else has renamed: both have this name from now on. Announces nothing.
Result dbCatItemFileWasRenamed(quint32 catalog, quint32 item, const QString &name);
// The same for many items, with one edit. Here a name that people gave an item in the catalog only stays, and
// the names are as the catalog stores them, in UTF-8.
Result dbCatItemFilesWereRenamed(quint32 catalog, const std::vector<std::pair<quint32, QByteArray>> &names);
