/*
 * Carries what is stored about the items of an old catalog over to a fresh one of the same medium.
 * successors() first pairs old items with new ones, by place if possible and otherwise with
 * MovedItems. WrittenValues::keep() then merges the values of each pair into the fresh catalog.
 * keepWrittenValues() also reports which new item continues which old one, so that IDs can be kept
 * afterwards. The fresh catalog needs an open block store.
 */
#include "cataloging/listings/writtenvalues.h"

#include "catalog/versions/itemfinder.h"
#include "catalog/versions/moveditems.h"
#include "core/text/strings.h"
#include "metadata/readers/quickupdate.h"

namespace {
// Holds references to both catalogs, so they must outlive it.
class WrittenValues {
public:
    WrittenValues(const CatalogContents &before, const QString &fileBefore, NewCatalog &fresh)
        : m_before(before)
        , m_file(fileBefore)
        , m_fresh(fresh)
    {
    }
    int keep(const ItemRecord &before, ItemRecord now);

private:
    QByteArray textBefore(const ItemRecord &before, quint32 field) const;
    int keepBlocks(const ReaderResult &found, ItemRecord &now);
    int store(const ItemRecord &now, quint32 field, const QByteArray &value);

    const CatalogContents &m_before;
    const QString m_file;
    NewCatalog &m_fresh;
};

// Names aren't compared, since the caller has already paired the items.
bool isUnchanged(const ItemRecord &before, const ItemRecord &now)
{
    return before.isFolder() == now.isFolder() && before.size() == now.size()
        && before.modified == now.modified;
}

// In UTF-8, like all texts in new catalogs.
QByteArray WrittenValues::textBefore(const ItemRecord &before, quint32 field) const
{
    const QByteArray stored = fieldOfItem(m_before.data, before.id, field).toByteArray();
    // Without this flag, the old catalog has its texts in Mac Roman.
    return m_before.block.mMoreFlags & CatalogFlag::Utf8 ? stored : PMRStringFromMacRoman(stored).toUtf8();
}

int WrittenValues::store(const ItemRecord &now, quint32 field, const QByteArray &value)
{
    return memChangeFlexData(m_fresh.data.fields, now.id, field, quint64(value.size()), value.constData());
}

int WrittenValues::keepBlocks(const ReaderResult &found, ItemRecord &now)
{
    for (const BLOBReaderRef::Entry &block : found.keptBlocks) {
        // A block that the fresh catalog already has, such as a new thumbnail, wins over the old
        // one of that type.
        if (m_fresh.blocks->dbBlockStoreGetBlockSize(now.id, block.type))
            continue;
        if (const int error = m_fresh.blocks->takeOver(now.id, block, m_before.data.blocks, m_file))
            return error;
        now.flags |= ItemFlag::HasBlocks;
    }
    return 0;
}

// `now` is a copy. The changes to its flags take effect only with memSetItem() at the end, which
// isn't reached after an error.
int WrittenValues::keep(const ItemRecord &before, ItemRecord now)
{
    const ReaderResult found = storedFindings(m_before.data, before.id);
    ItemValues values = found.allValues();
    int error = 0;
    if (isUnchanged(before, now)) {
        error = keepBlocks(found, now);
        // For an unchanged item, old values only fill gaps, and what the list says takes
        // precedence.
        values.removeIf(
            [&](const auto &value) { return !fieldOfItem(m_fresh.data, now.id, value.key()).isNull(); });
    } else {
        // The contents are different now, so the old findings no longer apply. Tags don't depend
        // on the contents.
        values.removeIf([](const auto &value) { return value.key() != ItemField::FinderTags; });
    }
    // Comes after the filters above, so the old comment is kept even for a changed file, and
    // replaces one from the list.
    if (before.flags & ItemFlag::HasComment)
        values.insert(ItemField::Comment, textBefore(before, ItemField::Comment));
    if (before.flags & ItemFlag::RenamedInCatalog) {
        // The fresh name has to be read before the loop below overwrites it. If the list says
        // "IMG_1.jpg" and people named the item "Beach", then NameOnDisk becomes "IMG_1.jpg" and
        // Name stays "Beach".
        values.insert(ItemField::NameOnDisk, itemName(m_fresh.data, now.id));
        values.insert(ItemField::Name, textBefore(before, ItemField::Name));
        now.flags |= ItemFlag::RenamedInCatalog;
    }
    now.flags |= flagsOfValues(values);
    // An old label replaces the new one. If there was none, a label from the list stays.
    if (before.flags & ItemFlag::Label)
        now.flags = (now.flags & ~ItemFlag::Label) | (before.flags & ItemFlag::Label);
    for (const auto &[field, value] : values.asKeyValueRange())
        error = error ? error : store(now, field, value);
    return error ? error : memSetItem(m_fresh.data.items, now.id - 1, &now);
}
}

namespace {
// An old item can have several successors, which then follow each other directly in the list.
struct Successor {
    quint32 before, now; // item IDs
};
}

static bool hasValues(const ItemData &data, const ItemRecord &item)
{
    return item.isAnnotated() || hasStoredFindings(data, item);
}

// Finds out what became of each item. Most are unchanged in their old place, which is faster to tell than
// where the others are now. If a program has kept the original of an edited file, that comes second.
static std::vector<Successor> successors(
    const CatalogContents &catalog, const QString &fileBefore, const NewCatalog &fresh)
{
    const ItemData &before = catalog.data;
    ItemFinder places(before, fresh.data, true);
    // If the old item has no ID in this field, its place has to be enough.
    const auto mayBeSame = [&](quint32 item, quint32 now) { // folders may have exchanged their names
        const QByteArrayView id = fieldOfItem(before, item, ItemField::MoreText);
        return id.isEmpty() || id == fieldOfItem(fresh.data, now, ItemField::MoreText);
    };
    // Created only when the first item isn't found in its place, since it needs the thumbnails of
    // both catalogs.
    std::optional<MovedItems> moved;
    std::vector<Successor> found;
    for (quint64 index = 0; index < before.count(); ++index) {
        const ItemRecord &item = *before.recordAt(index);
        const ItemRecord *const inPlace = fresh.data.record(places.find(item.id));
        // For a folder without values, the place is enough, as nothing could get lost. One with
        // values goes through the more thorough search, and so does a file whose size or date has
        // changed.
        if (inPlace && item.isFolder() == inPlace->isFolder() && mayBeSame(item.id, inPlace->id)
            && (item.isFolder() ? !hasValues(before, item) : isUnchanged(item, *inPlace))) {
            found.push_back({item.id, inPlace->id});
            continue;
        }
        if (!moved)
            moved.emplace(before, storedThumbnails(before, fileBefore), fresh.data,
                thumbnailsIn(fresh.data, *fresh.blocks), catalog.block.mCatalogUpdated);
        for (const quint32 now : moved->findAll(item.id))
            found.push_back({item.id, now});
    }
    return found;
}

int keepWrittenValues(
    const CatalogContents &before, const QString &fileBefore, NewCatalog &fresh, std::vector<quint32> *former)
{
    WrittenValues values(before, fileBefore, fresh);
    // IDs count from 1, so there is one more entry than items, and entry 0 is unused.
    former->assign(fresh.data.count() + 1, 0);
    quint32 last = 0;
    int error = 0;
    // The pairs are complete before the first value is written, so the search still sees the names
    // from the list.
    for (const Successor &item : successors(before, fileBefore, fresh)) {
        const ItemRecord &was = *before.data.record(item.before);
        // Only the first successor continues the old item. If item 7 is found as 12 and 15,
        // former[12] is 7 and former[15] stays 0, but both get its values.
        if (std::exchange(last, item.before) != item.before)
            (*former)[item.now] = item.before;
        if (!error && hasValues(before.data, was))
            error = values.keep(was, *fresh.data.record(item.now));
    }
    return error;
}
