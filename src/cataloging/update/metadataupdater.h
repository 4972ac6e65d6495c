#pragma once

#include "catalog/changes/itemjob.h"
#include "catalog/entries/itemadding.h"
#include "cataloging/request/settings.h"
#include "core/base/results.h"

#include <optional>

struct ThumbnailFacts {
    quint64 size = 0;
    quint32 checksum = 0;
    QByteArray picture = {}; // only if the file has no capture date that tells which one it is
};

// Updates the catalog's information about a single file, without cataloging again. For use after an edit, or
// if another program has changed the file.
namespace VXMetadataUpdater {

// False for items in archives, clouds and locked catalogs, and while people don't allow changes.
bool canUpdateItem(const VextalItem &item);
bool canReadAgain(const VextalItem &item); // the same for an update, which doesn't need that permission

// Reads the file. This takes a while, so don't call it on the main thread. Then call the function that it
// returns on the main thread to store the results. Before that, check that the item's ID is still valid.
// `withComment` also takes over the file's comment and tags, or writes those of the item to a file that has
// none.
std::function<Result()> readAgain(
    quint32 catalog, quint32 item, const QString &path, bool withComment = false);
// The same if the sidecars beside the file belong to another one. Nothing that they say stays in the catalog.
std::function<Result()> readWithoutSidecars(quint32 catalog, quint32 item, const QString &path);
// The same for runOnFiles(), with the comment and tags of the file.
FileWork workFor(VextalItem &item, const QString &path);

bool canReadFileNamed(const QString &name); // photos, videos, songs and PDFs
// Reads a file that isn't in the catalog yet, and adds everything it finds to `item`, except for the
// thumbnail, which the catalog gets with its next update. Returns what tells that thumbnail from others, or
// nothing if the file can't be read. Stops when `isWanted` returns false. Don't call it on the main thread.
std::optional<ThumbnailFacts> readNewFile(const catSettingsBlock &settings, const QString &path,
    AddedItem &item, const std::function<bool()> &isWanted);
// Gives an item what was read from a new file, with the dates and the size of that file, because it turned
// out to be the item's own.
Result takeFindings(quint32 catalog, quint32 item, const AddedItem &file, bool hasSamePicture);

}
