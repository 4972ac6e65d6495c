#pragma once

#include "catalog/storage/snapshot.h"
#include "core/base/results.h"

// One item during an edit of its catalog: see editItem(). Its record is stored when the edit succeeds.
class ItemEditor {
public:
    ItemEditor(Catalog::Edit &edit, const ItemRecord &record)
        : edit(edit)
        , record(record)
    {
    }

    QByteArray field(quint32 code) const; // null when absent
    [[nodiscard]] int setField(quint32 code, QByteArrayView bytes); // no bytes remove it
    // As the catalog keeps names and comments. A letter that MacRoman lacks has all texts of an older catalog
    // converted to UTF-8.
    QByteArray encoded(const QString &text);
    [[nodiscard]] int setComment(const QString &comment);
    void setFlag(quint32 flag, bool on);
    [[nodiscard]] int editDetails(const std::function<int(ItemDetails &)> &change);

    Catalog::Edit &edit;
    ItemRecord record;
};

// Whole or not at all; Result::NotFound for an unknown catalog or item.
Result editItem(quint32 catalog, quint32 item, const std::function<int(ItemEditor &)> &change);

// False for a catalog that is unknown or locked, and while an update runs, which would undo the edit.
bool takesEdits(quint32 catalog);
// The same for people's own edits, with the reason: Result::Failed, or what refusalOfChanges() answers.
Result refusalOfEdits(quint32 catalog);
Result editItemForPeople(quint32 catalog, quint32 item, const std::function<int(ItemEditor &)> &change);

// An edit that depends on where items lie. `before` is the catalog as the edit finds it.
Result editTree(
    quint32 catalog, const std::function<int(Catalog::Edit &, const CatalogSnapshot &before)> &change);

bool sameItems(const ItemData &a, const ItemData &b); // one is an unchanged copy of the other
[[nodiscard]] int storeRecord(ItemData &data, const ItemRecord &record);
// Sizes never fall below 0: stored ones may be wrong.
void addToContentSize(Catalog::Edit &edit, qint64 bytes); // the statistics are void from then on
// To these folders, the nearest first; only that one counts `children` more.
[[nodiscard]] int addToFolders(ItemData &data, std::span<const quint32> folders, qint64 bytes, int children);
