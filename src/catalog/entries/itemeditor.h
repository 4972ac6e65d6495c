#pragma once

#include "catalog/storage/snapshot.h"
#include "core/base/results.h"

// One item during an edit of its catalog, see editItem(). Its record is stored if the edit succeeds.
class ItemEditor {
public:
    ItemEditor(Catalog::Edit &edit, const ItemRecord &record)
        : edit(edit)
        , record(record)
    {
    }

    QByteArray field(quint32 code) const; // null if missing
    [[nodiscard]] int setField(quint32 code, QByteArrayView bytes); // an empty value removes the field
    // Encodes names and comments for this catalog. If a text doesn't fit into the MacRoman of an older
    // catalog, all its texts are converted to UTF-8.
    QByteArray encoded(const QString &text);
    [[nodiscard]] int setComment(const QString &comment);
    void setFlag(quint32 flag, bool on);
    [[nodiscard]] int editDetails(const std::function<int(ItemDetails &)> &change);

    Catalog::Edit &edit;
    ItemRecord record;
};

// Makes all changes or none. Returns Result::NotFound for an unknown catalog or item.
Result editItem(quint32 catalog, quint32 item, const std::function<int(ItemEditor &)> &change);

// False if the catalog is unknown, locked or being updated. An update would overwrite the edit.
bool takesEdits(quint32 catalog);
Result whyLocked(quint32 catalog); // Result::NewerVersion or FileLocked
// Use these for edits that people make. refusalOfEdits() says why an edit isn't possible: Result::Busy during
// an update, Result::NewerVersion, Result::Failed, or the result of refusalOfChanges().
Result refusalOfEdits(quint32 catalog);
Result editItemForPeople(quint32 catalog, quint32 item, const std::function<int(ItemEditor &)> &change);

// For edits that need to know the tree of folders. `before` is the catalog as it is when the edit starts.
Result editTree(
    quint32 catalog, const std::function<int(Catalog::Edit &, const CatalogSnapshot &before)> &change);

// Fast, but true only if one is an unchanged copy of the other.
bool sameItems(const ItemData &a, const ItemData &b);
[[nodiscard]] int storeRecord(ItemData &data, const ItemRecord &record);
// These don't let a size drop below 0, because stored sizes may be wrong.
// also removes the statistics, which are no longer correct
void addToContentSize(Catalog::Edit &edit, qint64 bytes);
// `folders` starts with the nearest one, and only its number of children changes.
[[nodiscard]] int addToFolders(ItemData &data, std::span<const quint32> folders, qint64 bytes, int children);
