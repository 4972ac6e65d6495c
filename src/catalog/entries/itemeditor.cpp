/*
 * Carries out edits of a catalog's items so that they take effect as a whole. editItem() hands a
 * copy of one record to the caller's function and stores it after success, while editTree() also
 * supplies a matching snapshot for looking up folders. Both stamp the catalog with this program's
 * version, but only if the items have really changed. The functions at the end keep the stored
 * sizes and numbers of children in step with such edits.
 */
#include "catalog/entries/itemeditor.h"

#include "catalog/contents/textencoding.h"
#include "catalog/entries/changecheck.h"
#include "catalog/library/catalogdata.h"
#include "catalog/storage/cataloglist.h"
#include "core/base/bytes.h"
#include "core/text/macroman.h"

namespace {
quint64 plus(quint64 value, qint64 change)
{
    // The unsigned subtraction gives the size of a negative change, even for the lowest qint64.
    // With value 5, a change of -8 gives 0, and a change of -3 wraps around to 2.
    return change < 0 && quint64(0) - quint64(change) > value ? 0 : value + quint64(change);
}

// If the edit changes nothing, there is nothing to save.
int editAndStamp(Catalog::Edit &edit, const std::function<int()> &change)
{
    // This copy must be taken before change() runs, because sameItems() can only recognize an
    // unchanged copy.
    const ItemData before = edit.data;
    const int error = change();
    if (!error && !sameItems(before, edit.data))
        edit.block.mModificationVersionInfo = thisVersionInfo;
    return error;
}
}

bool sameItems(const ItemData &a, const ItemData &b)
{
    return a.items.blocks.isCopyOf(b.items.blocks) && a.fields.blocks.isCopyOf(b.fields.blocks);
}

QByteArray ItemEditor::field(quint32 code) const
{
    quint64 length = 0;
    const char *bytes = nullptr;
    const bool exists = memGetFlexDataInfo(edit.data.fields, record.id, code, &length, &bytes) == Result::Ok;
    return exists ? QByteArray(bytes, qsizetype(length)) : QByteArray();
}

int ItemEditor::setField(quint32 code, QByteArrayView bytes)
{
    // A missing field equals an empty value, so nothing is deleted that isn't there. Leaving equal
    // data alone also keeps the edit from being stamped as a change.
    if (QByteArrayView(field(code)) == bytes)
        return Result::Ok;
    if (bytes.isEmpty())
        return memDeleteOneFlexDynArrayItem(edit.data.fields, record.id, code);
    return memChangeFlexData(edit.data.fields, record.id, code, quint64(bytes.size()), bytes.data());
}

QByteArray ItemEditor::encoded(const QString &text)
{
    // "é" exists in MacRoman and leaves the catalog as it is. "日" doesn't, so the whole catalog is
    // converted first, and then this text is returned in UTF-8 like the others.
    if (!(edit.block.mMoreFlags & CatalogFlag::Utf8)) {
        if (const std::optional<QByteArray> bytes = toMacRoman(text))
            return *bytes;
        convertTextsToUtf8(edit.block, edit.fields, edit.data);
    }
    return text.toUtf8();
}

int ItemEditor::setComment(const QString &comment)
{
    const QByteArray bytes = encoded(comment);
    // This changes only the editor's copy of the record. The flag reaches the catalog when
    // editItem() stores that copy.
    setFlag(ItemFlag::HasComment, !bytes.isEmpty());
    return setField(ItemField::Comment, bytes);
}

void ItemEditor::setFlag(quint32 flag, bool on)
{
    record.flags = on ? record.flags | flag : record.flags & ~flag;
}

int ItemEditor::editDetails(const std::function<int(ItemDetails &)> &change)
{
    // Decodes all details, lets the caller change them and writes them back as one field. After an
    // error, field and flag stay as they were.
    ItemDetails details = ItemDetails::decode(field(ItemField::Details));
    if (const int error = change(details))
        return error;
    const QByteArray bytes = details.encode();
    setFlag(ItemFlag::HasDetails, !bytes.isEmpty());
    return setField(ItemField::Details, bytes);
}

Result editItem(quint32 catalog, quint32 item, const std::function<int(ItemEditor &)> &change)
{
    const CatalogRef found = CatalogList::singleton().find(catalog);
    if (!found)
        return Result::NotFound;
    return found->edit([&](Catalog::Edit &edit) {
        const ItemRecord *record = edit.data.record(item);
        if (!record)
            return int(Result::NotFound);
        ItemEditor editor(edit, *record);
        return editAndStamp(edit, [&] {
            // The record is stored inside editAndStamp(), so that an edit which changes only flags
            // is noticed, too.
            const int error = change(editor);
            return error ? error : storeRecord(edit.data, editor.record);
        });
    });
}

bool takesEdits(quint32 catalog)
{
    return !dbGetCatalogLocked(catalog) && !dbIsCatalogLockedForUpdate(catalog);
}

Result whyLocked(quint32 catalog)
{
    const CatalogRef found = CatalogList::singleton().find(catalog);
    const bool isNewer = found && found->block().mCatalogStatus == CatalogStatus::NewerVersion;
    return isNewer ? Result::NewerVersion : Result::FileLocked;
}

Result refusalOfEdits(quint32 catalog)
{
    if (takesEdits(catalog))
        return refusalOfChanges();
    if (whyLocked(catalog) == Result::NewerVersion)
        return Result::NewerVersion;
    // An unknown catalog also ends up here and gives Result::Failed.
    return dbIsCatalogLockedForUpdate(catalog) ? Result::Busy : Result::Failed;
}

Result editItemForPeople(quint32 catalog, quint32 item, const std::function<int(ItemEditor &)> &change)
{
    if (const Result refusal = refusalOfEdits(catalog))
        return refusal;
    // A missing item gives Result::Failed here, while editItem() alone would return
    // Result::NotFound.
    return CatalogSnapshot(catalog).data().record(item) ? editItem(catalog, item, change) : Result::Failed;
}

// We can't take a snapshot while the catalog is locked. So take it before, and try again if another thread
// has edited the catalog in between.
Result editTree(
    quint32 catalog, const std::function<int(Catalog::Edit &, const CatalogSnapshot &before)> &change)
{
    for (;;) {
        CatalogSnapshot before(catalog);
        before.detachIndex();
        if (before.result())
            return Result::Failed;
        bool isStale = false;
        const int error = before.catalog()->edit([&](Catalog::Edit &edit) {
            // If another thread was faster, this edit ends without calling change(), and the loop
            // starts again with a new snapshot. So change() runs at most once, and always with a
            // snapshot that fits the data.
            isStale = !sameItems(edit.data, before.data());
            return isStale ? int(Result::Ok) : editAndStamp(edit, [&] { return change(edit, before); });
        });
        if (!isStale)
            return error;
    }
}

int storeRecord(ItemData &data, const ItemRecord &record)
{
    quint64 index = 0;
    if (const int error = memGetItemIndexFromID(data.items, record.id, &index))
        return error;
    // Writing an identical record could make the data look edited to sameItems().
    const bool isSame = memcmp(data.recordAt(index), &record, sizeof record) == 0;
    return isSame ? int(Result::Ok) : memSetItem(data.items, index, &record);
}

void addToContentSize(Catalog::Edit &edit, qint64 bytes)
{
    edit.block.mRealContentSize = plus(edit.block.mRealContentSize, bytes);
    const QByteArray stored = edit.fields.value(CatalogField::ContentSize);
    // The first 8 bytes hold the size. What follows is kept, so of a field with 20 bytes, the last
    // 12 stay the same. A shorter field isn't touched.
    if (stored.size() >= 8) {
        edit.fields.insert(CatalogField::ContentSize,
            ByteWriter().u64(plus(ByteReader(stored).u64(), bytes)).bytes(stored.sliced(8)).result());
    }
    edit.fields.remove(CatalogField::Statistics);
}

int addToFolders(ItemData &data, std::span<const quint32> folders, qint64 bytes, int children)
{
    // All these folders must exist in the data. With 20 bytes and 1 child, folders of 100 and 500
    // bytes grow to 120 and 520, but only the first one counts another child.
    for (quint32 id : folders) {
        ItemRecord folder = *data.record(id);
        // Its size, and that of its parents, is the size of the file on disk.
        if (folder.flags & ItemFlag::ArchiveFile)
            bytes = 0;
        folder.setSize(plus(folder.size(), bytes));
        // For a folder, `type` holds the number of its children. The exchange leaves 0 for the
        // folders further out.
        folder.type = quint32(plus(folder.type, std::exchange(children, 0)));
        if (const int error = storeRecord(data, folder))
            return error;
    }
    return Result::Ok;
}
