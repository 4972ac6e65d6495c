#pragma once

#include "core/base/results.h"

#include <QString>
#include <utility>
#include <vector>

// Call this if somebody else has renamed the item's file. Sets the name in the catalog and the name on disk.
// Doesn't post a notification.
Result dbCatItemFileWasRenamed(quint32 catalog, quint32 item, const QString &name);
// The same for many items in one edit, with a notification for each. If people gave an item its own name in
// the catalog, it keeps that name. `names` must be UTF-8 in their stored form.
Result dbCatItemFilesWereRenamed(quint32 catalog, const std::vector<std::pair<quint32, QByteArray>> &names);
