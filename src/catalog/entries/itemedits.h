#pragma once

#include "catalog/entries/itemreads.h"
#include "core/base/results.h"
#include "core/values/dates.h"

#include <QHash>
#include <QMap>
#include <QString>
#include <vector>

// Changes to items of a catalog. None of them writes into a media file; each is whole or not at all, and
// the periodic save keeps it. Result::Failed for a catalog that is unknown, locked or being updated, and
// for an item that is not in it; label, comment, name, deleting and moving also ask refusalOfChanges().
// Label, comment and name announce nothing: whoever asked for them does.
Result dbSetCatalogItemLabel(quint32 catalog, quint32 item, int label);
Result dbSetCatalogItemComment(quint32 catalog, quint32 item, const QString &comment);
// With `renameFile` the file and its sidecars get the name too, and people may be asked for the medium
// (Result::Cancelled: they do not vouch for it; Result::SidecarLeftBehind: only the file has it); without,
// the catalog remembers the name on disk.
Result dbSetCatalogItemName(quint32 catalog, quint32 item, const QString &name, bool renameFile);
// ItemString::TextExcerpt, FinderTags or Isrc.
Result dbSetCatItemString(quint32 catalog, quint32 item, ItemString::Code selector, const QString &text);

// Zeros leave a value as it is. The folders around a file follow its size.
Result dbChangeCatItemAttributes(
    quint32 catalog, quint32 item, TMTime created, TMTime modified, quint64 size);
// From its file and sidecars, when they are at hand. Whatever writes into them calls this, so that people
// hear of the changes of other programs alone.
Result dbUpdateDatesAndSizesForItem(quint32 catalog, quint32 item);
Result dbChangeCatItemExtraNameData(
    quint32 catalog, quint32 item, ItemField::Code field, const QByteArray &data);
// In the catalog's file at once; no larger than the block it replaces.
Result dbUpdateCatItemBLOB(quint32 catalog, quint32 item, BlockType::Code type, const QByteArray &data);

// By their ItemDetail tags. Empty data and texts remove the detail.
Result dbChangeCatItemDetailsData(
    quint32 catalog, quint32 item, ItemDetail::Code tag, const QByteArray &data);
Result dbReplaceCatItemDetailsString(
    quint32 catalog, quint32 item, ItemDetail::Code tag, const QString &text);
Result dbChangeCatItemDetailsUInt32(quint32 catalog, quint32 item, ItemDetail::Code tag, quint32 value);
Result dbCatItemWriteTMLongDateTime(
    quint32 catalog, quint32 item, ItemDetail::Code tag, TMLongDateTime value);
Result dbCatItemSetMoreFlag(quint32 catalog, quint32 item, quint64 mask, bool set);
Result dbDeleteCatItemDetail(quint32 catalog, quint32 item, ItemDetail::Code tag);

// Adding, deleting and moving announce what they did. Folder 0 is the top.
struct NewCatItem {
    QString name;
    bool isFolder = false;
    quint64 size = 0; // of a file
    TMTime created = 0;
    TMTime modified = 0;
};
Result dbCatItemAddItem(quint32 catalog, quint32 folder, const NewCatItem &item, quint32 *id = nullptr);
// With everything inside; the catalog is saved at once. Many items cost one edit and one save.
Result dbDeleteCatalogItem(quint32 catalog, quint32 item);
Result dbDeleteCatalogItems(quint32 catalog, const std::vector<quint32> &items);
// The same for an update, which doesn't ask refusalOfChanges().
Result dbCatItemFilesAreGone(quint32 catalog, const std::vector<quint32> &items);
// Parents come before their children, so an item that moves into a younger folder gets a new ID, and so does
// everything inside it.
Result dbMoveCatItemToNewFolder(quint32 catalog, quint32 item, quint32 folder, quint32 *newID = nullptr);
// The same for many items of an update, with few edits: `folders` has the new folder of each. `newIDs` gets
// the IDs that changed, by the old ones. After a failure, some may have moved.
Result dbCatItemFilesWereMoved(
    quint32 catalog, QMap<quint32, quint32> folders, QHash<quint32, quint32> *newIDs);
