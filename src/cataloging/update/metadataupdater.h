#pragma once

#include "catalog/items/itemjob.h"
#include "core/base/results.h"

// Updates the catalog's information about a single file, without cataloging again. For use after an edit, or
// if another program has changed the file.
namespace VXMetadataUpdater {

// False for items in archives, clouds and locked catalogs, and while people don't allow changes.
bool canUpdateItem(const VextalItem &item);
bool canReadAgain(const VextalItem &item); // the same for an update, which doesn't need that permission

// Reads the file. This takes a while, so don't call it on the main thread. Then call the function that it
// returns on the main thread to store the results. Before that, check that the item's ID is still valid.
// `withComment` also takes over the file's comment and tags, or writes those of the item to a file that has
// none. `thumbnailSize` receives the size of the file's thumbnail, even if the catalog has no room for it.
std::function<Result()> readAgain(quint32 catalog, quint32 item, const QString &path,
    bool withComment = false, quint64 *thumbnailSize = nullptr);
// The same for runOnFiles(), with the comment and tags of the file.
FileWork workFor(VextalItem &item, const QString &path);
// Gives an item what was read for another one, with the dates and the size of its file, because that file
// turned out to be its own.
Result takeFindings(quint32 catalog, quint32 item, quint32 other, bool hasSamePicture);

}
