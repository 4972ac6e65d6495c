#pragma once

#include "core/values/dates.h"

#include <QString>
#include <vector>

// Changes to items of a catalogue. None of them writes into a media file; each is whole or not at all, and
// the periodic save keeps it. Result::Failed for a catalogue that is unknown, locked or being updated, and
// for an item that is not in it. Label, comment and name announce nothing: whoever asked for them does.
int dbSetCatalogItemLabel(quint32 catalog, quint32 item, int label);
int dbSetCatalogItemComment(quint32 catalog, quint32 item, const QString &comment);
// With `renameFile` the file and its sidecars get the name too, and people may be asked for the medium
// (Result::Cancelled: they do not vouch for it); without, the catalogue remembers the name on disk.
int dbSetCatalogItemName(quint32 catalog, quint32 item, const QString &name, bool renameFile);
// ItemString::TextExcerpt, FinderTags or Isrc.
int dbSetCatItemString(quint32 catalog, quint32 item, int selector, const QString &text);

// Zeros leave a value as it is. The folders around a file follow its size.
int dbChangeCatItemAttributes(quint32 catalog, quint32 item, TMTime created, TMTime modified, quint64 size);
int dbUpdateDatesAndSizesForItem(quint32 catalog, quint32 item); // from its file, when that is at hand
int dbChangeCatItemExtraNameData(quint32 catalog, quint32 item, quint32 field, const QByteArray &data);
// In the catalogue's file at once; no larger than the block it replaces.
int dbUpdateCatItemBLOB(quint32 catalog, quint32 item, quint32 type, const QByteArray &data);

// By their ItemDetail tags. Empty data and texts remove the detail.
int dbChangeCatItemDetailsData(quint32 catalog, quint32 item, quint16 tag, const QByteArray &data);
int dbReplaceCatItemDetailsString(quint32 catalog, quint32 item, quint16 tag, const QString &text);
int dbChangeCatItemDetailsUInt32(quint32 catalog, quint32 item, quint16 tag, quint32 value);
int dbCatItemWriteTMLongDateTime(quint32 catalog, quint32 item, quint16 tag, TMLongDateTime value);
int dbCatItemSetMoreFlag(quint32 catalog, quint32 item, quint64 mask, bool set);
int dbDeleteCatItemDetail(quint32 catalog, quint32 item, quint16 tag);

// Adding, deleting and moving announce what they did. Folder 0 is the top.
struct NewCatItem {
    QString name;
    bool isFolder = false;
    quint64 size = 0; // of a file
    TMTime created = 0;
    TMTime modified = 0;
};
int dbCatItemAddItem(quint32 catalog, quint32 folder, const NewCatItem &item, quint32 *id = nullptr);
// With everything inside; the catalogue is saved at once. Many items cost one edit and one save.
int dbDeleteCatalogItem(quint32 catalog, quint32 item);
int dbDeleteCatalogItems(quint32 catalog, const std::vector<quint32> &items);
// Parents come before their children, so an item that moves into a younger folder gets a new ID, and so does
// everything inside it.
int dbMoveCatItemToNewFolder(quint32 catalog, quint32 item, quint32 folder, quint32 *newID = nullptr);
