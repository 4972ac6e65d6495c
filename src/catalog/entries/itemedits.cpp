/*
 * Changes single properties of cataloged items: label, comment, texts, dates, sizes, details and
 * data blocks. Most functions wrap their change in editItem() or, if a new size must reach the
 * parent folders, in editTree() by way of setFacts(). Changes of details go through editDetails(),
 * which rewrites them together. Replacing a block goes straight to the storage instead and posts
 * its own notification.
 */
#include "catalog/entries/itemedits.h"

#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itempaths.h"
#include "catalog/entries/itemreads.h"
#include "catalog/entries/knownfile.h"
#include "catalog/entries/labelinfile.h"
#include "catalog/hooks/volumes.h"
#include "catalog/records/foldernumber.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogstorage.h"
#include "core/base/bytes.h"
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "platform/files/files.h"

namespace {
struct FileFacts {
    TMTime created = 0; // 0 keeps the old date
    TMTime modified = 0; // 0 keeps the old date
    std::optional<quint64> size;
    bool contentChanged = false;
    quint32 number = 0; // see foldernumber.h
};

// Stores what is known about a file in one edit, together with the sizes that depend on it. It
// needs editTree() because the snapshot supplies the folders around the item.
int setFacts(quint32 catalog, quint32 item, const FileFacts &facts)
{
    return editTree(catalog, [&](Catalog::Edit &edit, const CatalogSnapshot &before) {
        const ItemRecord *old = before.data().record(item);
        if (!old)
            return int(Result::NotFound);
        ItemRecord record = *old;
        record.created = facts.created ? facts.created : old->created;
        record.modified = facts.modified ? facts.modified : old->modified;
        record.setSize(facts.size.value_or(old->size()));
        // The old checksum no longer fits the new content. The result isn't checked, so an item
        // without a checksum doesn't stop the edit.
        if (facts.contentChanged)
            memDeleteOneFlexDynArrayItem(edit.data.fields, item, ItemField::Checksum);
        if (facts.number) {
            // The number is stored as hexadecimal text, so 255 becomes "ff".
            const QByteArray number = QByteArray::number(facts.number, 16);
            if (const int error = memChangeFlexData(
                    edit.data.fields, item, fileNumberField, quint64(number.size()), number.constData()))
                return error;
        }
        // The cast makes a shrinking file negative: from 300 to 120 bytes, the growth is -180.
        const auto growth = qint64(record.size() - old->size());
        // With the same size, the totals stay correct and the edit ends here, with the new dates
        // stored.
        if (const int error = storeRecord(edit.data, record); error || growth == 0)
            return error;
        // A folder's size is only a sum of its contents, so it doesn't add to the catalog's
        // content size. The folders around it still change.
        if (!record.isFolder())
            addToContentSize(edit, growth);
        return addToFolders(edit.data, before.ancestors(item), growth, 0);
    });
}

[[nodiscard]] int editDetails(quint32 catalog, quint32 item, const std::function<int(ItemDetails &)> &change)
{
    return editItem(catalog, item, [&](ItemEditor &editor) { return editor.editDetails(change); });
}
}

Result dbSetCatalogItemLabel(quint32 catalog, quint32 item, int label)
{
    return setItemLabel(catalog, item, label, {});
}

Result dbSetCatalogItemComment(quint32 catalog, quint32 item, const QString &comment)
{
    // An equal comment skips the change, but editItemForPeople() still runs its checks. So people
    // hear of a locked catalog even if they have typed nothing new.
    const bool isSame = dbGetCatItemString(catalog, item, ItemString::Comment) == comment;
    return editItemForPeople(catalog, item,
        [&](ItemEditor &editor) { return isSame ? int(Result::Ok) : editor.setComment(comment); });
}

Result dbSetCatItemString(quint32 catalog, quint32 item, ItemString::Code selector, const QString &text)
{
    const ItemReader found(catalog, item);
    if (!found) {
        const CatalogSnapshot &snapshot = found.snapshot();
        // The order goes from the general to the special, because each later answer makes sense
        // only if the earlier ones don't apply.
        return !item              ? Result::NoItem
            : !snapshot.catalog() ? Result::ItemsCatalogUnknown
            : snapshot.result()   ? Result::ItemsNotLoaded
                                  : Result::ItemMissing;
    }
    return editItem(catalog, item, [&](ItemEditor &editor) {
        switch (selector) {
        case ItemString::TextExcerpt:
            editor.setFlag(ItemFlag::HasTextExcerpt, !text.isEmpty());
            return editor.setField(ItemField::TextExcerpt, text.toUtf8());
        case ItemString::FinderTags:
            return editor.setField(ItemField::FinderTags, text.toUtf8());
        case ItemString::Isrc:
            return editor.setField(ItemField::Isrc, text.toUtf8());
        default:
            return int(Result::TextNotEditable);
        }
    });
}

Result dbChangeCatItemAttributes(quint32 catalog, quint32 item, TMTime created, TMTime modified, quint64 size)
{
    // The other facts keep their defaults, so the checksum and the file's number stay as they are.
    return setFacts(catalog, item, {created, modified, size ? std::optional(size) : std::nullopt});
}

// Programs replace a file when they change it, and so do we.
static quint32 fileNumberNow(const QString &path)
{
    platform::FileId file;
    // Where inodes don't last, 0 takes their place and the number rests on the birth date. If the
    // file can't be read, the result is 0, which makes setFacts() keep the old number.
    return platform::fileId(fileSystemPath(path), &file) == 0
        ? numberOnDisk(hasLastingInodes(path) ? file.inode : 0, file.birth)
        : 0;
}

Result dbUpdateDatesAndSizesForItem(quint32 catalog, quint32 item)
{
    // Items in an archive would return the archive's path. The size of a folder is the total of its contents.
    const ItemReader reader(catalog, item);
    const QString path = itemAttribute(reader, ItemAttribute::InsideArchive)
        ? QString()
        : dbGetCatalogItemPath(catalog, item, PathOption::CheckExistence);
    // The null path of an item in an archive ends here, too. Nothing may be read before these
    // checks, or facts from another medium could get into the catalog.
    if (path.isNull() || !feFileExists(path) || !ask<Volumes>()->volumeIsCertain(catalog, false))
        return Result::Failed;
    // It must be a file both on the disk and in the catalog. Otherwise the stored size stays, and
    // no sidecars are read.
    const bool isFile = !fePathIsFolder(path) && !reader.record().isFolder();
    const QByteArray sidecars = isFile ? sizesAndDatesOfSidecars(path) : QByteArray();
    const bool hasNumber = !reader.field(fileNumberField).isEmpty(); // most files have none
    const int error = setFacts(catalog, item,
        {convMacTime2TamblorTime(feGetFileCreationDate(path)),
            convMacTime2TamblorTime(feGetFileModificationDate(path)),
            isFile ? std::optional(feGetTotalFileSize(path)) : std::nullopt, true,
            isFile && hasNumber ? fileNumberNow(path) : 0});
    // The reader still shows the details from before setFacts(), which doesn't change them. Equal
    // sidecars save a second edit. If that second edit fails, the new dates and sizes remain
    // stored.
    if (error || sidecars == reader.details().data(knownSidecars))
        return error;
    return editDetails(
        catalog, item, [&](ItemDetails &details) { return details.setData(knownSidecars, sidecars); });
}

Result dbChangeCatItemExtraNameData(
    quint32 catalog, quint32 item, ItemField::Code field, const QByteArray &data)
{
    // This sets only the field. Flags in the record that tell of a field, such as
    // ItemFlag::HasComment, don't follow.
    return editItem(catalog, item, [&](ItemEditor &editor) { return editor.setField(field, data); });
}

Result dbUpdateCatItemBLOB(quint32 catalog, quint32 item, BlockType::Code type, const QByteArray &data)
{
    const ItemReader reader(catalog, item);
    const int error = reader
        ? CatalogStorage::dbBlockIndexReplaceBlockData(reader.snapshot().catalog(), item, type, data)
        : Result::NotFound;
    // Listeners may read the block as soon as they hear of it, so this comes after the replacement
    // and only if it succeeded.
    if (!error)
        announce(Notify::CatalogDataChanged, dbGetCatItemToken(catalog, item));
    return error;
}

Result dbChangeCatItemDetailsData(quint32 catalog, quint32 item, ItemDetail::Code tag, const QByteArray &data)
{
    return editDetails(catalog, item, [&](ItemDetails &details) { return details.setData(tag, data); });
}

Result dbReplaceCatItemDetailsString(quint32 catalog, quint32 item, ItemDetail::Code tag, const QString &text)
{
    return editDetails(catalog, item, [&](ItemDetails &details) { return details.setText(tag, text); });
}

Result dbChangeCatItemDetailsUInt32(quint32 catalog, quint32 item, ItemDetail::Code tag, quint32 value)
{
    // A value of 0 still makes four bytes and not empty data, so it doesn't ask for the detail to
    // be removed.
    return dbChangeCatItemDetailsData(catalog, item, tag, ByteWriter().u32(value).result());
}

Result dbCatItemWriteTMLongDateTime(quint32 catalog, quint32 item, ItemDetail::Code tag, TMLongDateTime value)
{
    return dbChangeCatItemDetailsData(catalog, item, tag, ByteWriter().u64(value).result());
}

Result dbCatItemSetMoreFlag(quint32 catalog, quint32 item, quint64 mask, bool set)
{
    return editDetails(catalog, item, [&](ItemDetails &details) {
        // The flags are read inside the edit, so a change by another thread can't get lost in
        // between. With flags 6 and mask 2, clearing gives 4 and setting leaves 6.
        const quint64 flags = details.number(ItemDetail::MoreFlags);
        return details.setNumber(ItemDetail::MoreFlags, set ? flags | mask : flags & ~mask);
    });
}

Result dbDeleteCatItemDetail(quint32 catalog, quint32 item, ItemDetail::Code tag)
{
    return dbChangeCatItemDetailsData(catalog, item, tag, {});
}
