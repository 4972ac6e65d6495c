#pragma once

#include "catalog/entries/itemreads.h"
#include "core/base/results.h"
#include "core/values/dates.h"

#include <QHash>
#include <QMap>
#include <QString>
#include <vector>

// Changes to items of a catalog. They don't write to media files. Each one happens completely or not at all,
// and is saved with the next periodic save. They return Result::Failed if the catalog is unknown, locked or
// being updated, or doesn't have the item. Changes of label, comment and name, deleting and moving also check
// refusalOfChanges(). Callers who change a label, comment or name must post the notification themselves.
Result dbSetCatalogItemLabel(quint32 catalog, quint32 item, int label);
Result dbSetCatalogItemComment(quint32 catalog, quint32 item, const QString &comment);
// With `renameFile`, the file and its sidecars are renamed, too. This may ask people to insert the medium.
// Returns Result::Cancelled if they aren't sure it's the right one, and Result::SidecarLeftBehind if only the
// file could be renamed. Without `renameFile`, the catalog remembers the name on disk.
Result dbSetCatalogItemName(quint32 catalog, quint32 item, const QString &name, bool renameFile);
// `selector` is ItemString::TextExcerpt, FinderTags or Isrc.
Result dbSetCatItemString(quint32 catalog, quint32 item, ItemString::Code selector, const QString &text);

// Values of 0 don't change anything. If the size changes, the sizes of all parent folders change, too.
Result dbChangeCatItemAttributes(
    quint32 catalog, quint32 item, TMTime created, TMTime modified, quint64 size);
// Reads dates and sizes from the item's file and sidecars, if they are available. Call this after writing to
// them. Otherwise, people would be told that another program has changed the file.
Result dbUpdateDatesAndSizesForItem(quint32 catalog, quint32 item);
Result dbChangeCatItemExtraNameData(
    quint32 catalog, quint32 item, ItemField::Code field, const QByteArray &data);
// Writes to the catalog's file at once. The new block can't be larger than the old one.
Result dbUpdateCatItemBLOB(quint32 catalog, quint32 item, BlockType::Code type, const QByteArray &data);

// These change single details, by their ItemDetail tags. Empty data or text removes the detail.
Result dbChangeCatItemDetailsData(
    quint32 catalog, quint32 item, ItemDetail::Code tag, const QByteArray &data);
Result dbReplaceCatItemDetailsString(
    quint32 catalog, quint32 item, ItemDetail::Code tag, const QString &text);
Result dbChangeCatItemDetailsUInt32(quint32 catalog, quint32 item, ItemDetail::Code tag, quint32 value);
Result dbCatItemWriteTMLongDateTime(
    quint32 catalog, quint32 item, ItemDetail::Code tag, TMLongDateTime value);
Result dbCatItemSetMoreFlag(quint32 catalog, quint32 item, quint64 mask, bool set);
Result dbDeleteCatItemDetail(quint32 catalog, quint32 item, ItemDetail::Code tag);

// Adding, deleting and moving post their notifications. Folder 0 is the top.
struct NewCatItem {
    QString name;
    bool isFolder = false;
    quint64 size = 0; // for files only
    TMTime created = 0;
    TMTime modified = 0;
};
Result dbCatItemAddItem(quint32 catalog, quint32 folder, const NewCatItem &item, quint32 *id = nullptr);
// These also delete everything inside the items and save the catalog at once. To delete many items, pass them
// all together: that takes only one edit and one save. If `save` is false, save the catalog afterward.
Result dbDeleteCatalogItem(quint32 catalog, quint32 item);
Result dbDeleteCatalogItems(quint32 catalog, const std::vector<quint32> &items, bool save = true);
// The same after people have deleted the files or moved them to the Trash. LostAndFound keeps what people
// wrote about them. This doesn't check refusalOfChanges().
Result dbCatItemFilesAreGone(quint32 catalog, const std::vector<quint32> &items, bool save = true);
// The same if an update misses the files. If LostAndFound can't keep what people wrote, the items stay. Call
// its giveBack() then.
Result dbCatItemFilesAreMissing(quint32 catalog, const std::vector<quint32> &items, bool save = true);
// Every parent needs a lower ID than its children. So if the new folder has a higher ID than the item, the
// item and everything inside it get new IDs.
Result dbMoveCatItemToNewFolder(quint32 catalog, quint32 item, quint32 folder, quint32 *newID = nullptr);
// Moves many items for an update, using as few edits as possible. `folders` maps items to their new folders.
// `newIDs` receives the IDs that have changed, by their old ones. After a failure, some items may have been
// moved.
Result dbCatItemFilesWereMoved(
    quint32 catalog, QMap<quint32, quint32> folders, QHash<quint32, quint32> *newIDs);
