#pragma once

#include "catalog/items/itemjob.h"
#include "core/base/results.h"

// Takes what the file of an item says now into its catalogue, without cataloguing again: after an edit, or
// when another program has changed the file.
namespace VXMetadataUpdater {

// False for what lies in an archive, a cloud or a locked catalogue, and while people want no changes.
bool canUpdateItem(const VextalItem &item);
bool canReadAgain(const VextalItem &item); // the same for an update, which may always do that

// Reads the file; better not on the main thread, since that takes a while. The answer stores what was found,
// on the main thread, where the caller knows whether the IDs still hold. A comment or tags that only the
// catalogue has go into the file.
std::function<Result()> readAgain(quint32 catalog, quint32 item, const QString &path);
FileWork workFor(VextalItem &item, const QString &path); // the same for runOnFiles()

}
