/*
 * Copies items with their values and thumbnails before they are removed from a catalog, and puts
 * them back for Undo. The constructor makes the copy while the old IDs still hold. bringBack()
 * then walks through it from the lowest ID up; for each item, FormerPlaces picks a new item, one
 * that an update has found again, or nothing. saveRestored() has to follow with the same
 * `Restored`: it saves, looks up the IDs again, because a save can change them, and only then
 * writes missing thumbnails into the catalog's file. The old IDs remain the keys to all copied
 * data.
 */
#include "catalog/changes/removeditems.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/database/catalogupdate.h"
#include "catalog/entries/itemadding.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/entries/lostandfound.h"
#include "catalog/hooks/albums.h"
#include "catalog/hooks/searches.h"
#include "catalog/items/items.texts.h"
#include "catalog/items/vextalitem.h"
#include "catalog/storage/catalogstorage.h"
#include "core/feedback/panelprogress.h"
#include "core/files/fileengine.h"
#include "core/files/temporaryfolder.h"
#include "platform/files/hangingservers.h"

#include <cerrno>

namespace {
// A folder matches any folder, because its size depends on its contents, so the removal itself may
// have changed it. A file has to agree in size and date: with 5000 bytes then and 5001 now, the
// old values don't belong to it.
bool isSameFile(const ItemRecord &a, const ItemRecord &b)
{
    return a.isFolder() == b.isFolder()
        && (a.isFolder() || (a.size() == b.size() && a.modified == b.modified));
}

// If an update has found a removed item again, adds the values that people had written about it.
int addWhatIsMissing(ItemEditor &editor, const ItemRecord &removed, ItemValues values)
{
    // These bits say which values a record has, so they must come along with the values. The label
    // is handled separately below: an item that has a new one keeps it, as joining the bits of two
    // labels could make a third.
    constexpr quint32 ofValues = ItemFlag::HasComment | ItemFlag::HasVersion | ItemFlag::HasTextExcerpt
        | ItemFlag::HasMetadata | ItemFlag::HasDetails | ItemFlag::RenamedInCatalog;
    const auto firstRecord = values.upperBound(ItemField::SecondVersion);
    for (auto value = values.begin(); value != firstRecord; ++value)
        // This may change the encoding of all texts, so do it before encoding any of them.
        editor.encoded(QString::fromUtf8(*value));
    for (auto value = values.begin(); value != firstRecord; ++value)
        *value = editor.encoded(QString::fromUtf8(*value));
    // Read this after the loops above. By then the catalog's texts have their final encoding, so
    // both sides of the merge agree in it.
    ItemValues found = itemValues(editor.edit.data.fields, editor.record.id);
    if (removed.flags & ItemFlag::RenamedInCatalog)
        found.remove(ItemField::Name);
    for (const auto &[field, value] : mergeItemValues({}, found, values).asKeyValueRange()) {
        if (const int error = editor.setField(field, value))
            return error;
    }
    editor.record.flags |= removed.flags & ofValues;
    if (!(editor.record.flags & ItemFlag::Label))
        editor.record.flags |= removed.flags & ItemFlag::Label;
    return Result::Ok;
}

// If the catalog's file still has the thumbnails, the item refers to them by its old ID.
void pointToBlocks(ItemRecord &item, ItemValues &values, bool fileHasBlocks)
{
    // Call this while `item.id` is still the old ID, which leads to the thumbnails in the file.
    // Otherwise, a reference that the details still have from an earlier restoring is removed, and
    // values that are empty without it go too.
    if (fileHasBlocks && item.flags & ItemFlag::HasBlocks) {
        keepBlocksOf(values, item.id);
        item.flags |= ItemFlag::HasDetails;
    } else if (values.contains(ItemField::Details)) {
        ItemDetails details = ItemDetails::decode(values.value(ItemField::Details));
        details.remove(ItemDetail::BlocksOfItem);
        values.insert(ItemField::Details, details.encode());
        values.removeIf([](const auto &value) { return value.value().isEmpty(); });
    }
}

// An item of the current catalog (0 is the top), or one that is about to be added.
struct FormerPlace {
    // If `added` is negative, `id` is an item that the catalog has. Otherwise `added` is an index
    // in m_added, and `id` is 0: {0, 3} is the fourth item to be added.
    quint32 id = 0;
    qsizetype added = -1;
};

// Finds the places where removed items are restored.
class FormerPlaces {
public:
    explicit FormerPlaces(quint32 catalog)
        : m_now(catalog)
    {
    }

    // Returns nothing if another file has this name now. Call this for folders before their contents.
    std::optional<FormerPlace> placeIn(
        const FormerPlace &folder, const ItemRecord &item, const ItemValues &values);
    Result store();
    // Call this after store(). Until then, the record of an added item still has its old ID.
    quint32 newID(const FormerPlace &place) const
    {
        return place.added < 0 ? place.id : m_added[size_t(place.added)].record.id;
    }

private:
    struct Found {
        quint32 id;
        ItemRecord removed;
        ItemValues values;
    };
    quint32 itemNamed(const QString &name, quint32 folder);

    const CatalogSnapshot m_now;
    QHash<quint32, QHash<QString, quint32>> m_names; // names on disk, by folder
    std::vector<AddedItem> m_added;
    std::vector<Found> m_found;
};

// Returns 0 if there is none. Keeping the names of a folder takes long, so that begins with its second
// removed item: often there is only one.
quint32 FormerPlaces::itemNamed(const QString &name, quint32 folder)
{
    // In a folder of 500 items, the first call finds no entry in m_names, inserts an empty one and
    // compares names until one fits. The second finds the entry empty and reads all 500 names into
    // it. From the third on, one lookup is enough.
    const auto nameOf = [this](quint32 id) { return ItemReader(m_now, id).nameOnDisk(); };
    const std::span<const quint32> items = m_now.children(folder);
    const auto known = m_names.find(folder);
    if (known == m_names.end()) {
        m_names.insert(folder, {});
        const auto found = std::ranges::find(items, name, nameOf);
        return found == items.end() ? 0 : *found;
    }
    if (known->isEmpty()) {
        for (const quint32 id : items)
            known->insert(nameOf(id), id);
    }
    return known->value(name);
}

std::optional<FormerPlace> FormerPlaces::placeIn(
    const FormerPlace &folder, const ItemRecord &item, const ItemValues &values)
{
    // Only a folder that is in the catalog can already have an item with this name. If that is
    // another file, returning nothing for a removed folder also leaves out its contents, because
    // bringBack() then finds no place for them.
    if (folder.added < 0) {
        const QByteArray name = values.value(ItemField::NameOnDisk, values.value(ItemField::Name));
        if (const quint32 id = itemNamed(m_now.shownName(QString::fromUtf8(name)), folder.id)) {
            if (!isSameFile(*m_now.data().record(id), item))
                return {};
            m_found.push_back({id, item, values});
            return FormerPlace{id};
        }
    } else { // the folder's size includes this item, but adding counts it again
        // For example, a folder of 900 bytes with files of 600 and 300 goes down to 300 and then
        // to 0, and its count in `type` from 2 to 0, before adding counts both files. `item` still
        // has its full size here, even if it's a folder whose copy in m_added is reduced later.
        ItemRecord &outer = m_added[size_t(folder.added)].record;
        outer.setSize(outer.size() - item.size());
        --outer.type;
    }
    m_added.push_back({item, values, folder.added});
    m_added.back().record.parent = folder.id;
    return FormerPlace{0, qsizetype(m_added.size()) - 1};
}

Result FormerPlaces::store()
{
    const quint32 catalog = m_now.block().mCatID;
    if (!m_added.empty()) {
        if (const Result error = dbCatItemAddItems(catalog, m_added))
            return error;
    }
    for (const Found &found : m_found) {
        const Result error = editItemForPeople(catalog, found.id,
            [&](ItemEditor &editor) { return addWhatIsMissing(editor, found.removed, found.values); });
        if (error)
            return error;
    }
    return Result::Ok;
}
}

// The order of the members matters: `store` opens its file in `folder` and is destroyed before it.
// Copies made by only() share this, so it lasts as long as one of them.
struct RemovedItems::Blocks {
    TemporaryFolder folder;
    std::unique_ptr<BLOBWriterRef> store = BLOBWriterRef::dbBlockStoreOpen(folder.path(), true);
};

Result saveBehindPanel(Catalog &catalog)
{
    if (!platform::mayAskFor(fileSystemPath(catalog.path())))
        return ETIMEDOUT;
    return runBehindPanel(Text::SavingCatalog, [&] { return int(CatalogStorage::save(catalog)); });
}

RemovedItems::RemovedItems(quint32 catalog, const std::vector<quint32> &items)
    : m_catalog(catalog)
{
    const CatalogSnapshot before(catalog);
    if (before.result())
        return;
    m_mark = UpdateMark::of(before.contents());
    ItemList folders;
    QHash<quint32, qsizetype> known; // where each folder is in `folders`
    std::vector<quint32> all;
    for (const quint32 item : before.outermost(items)) {
        const quint32 folder = ItemReader(before, item).parent();
        if (!known.contains(folder)) {
            known.insert(folder, folders.size());
            folders << (folder ? VextalItem::itemWithCatItem(catalog, folder)
                               : VextalItem::itemWithCatalog(catalog));
        }
        m_outermost.push_back({item, known.value(folder)});
        all.push_back(item);
        std::ranges::copy(before.descendants(item), std::back_inserter(all));
    }
    m_folders = RememberedItems(folders);
    // This order counts: bringBack() leaves out contents if it hasn't met their folder yet, so it
    // relies on folders having lower IDs than what is in them.
    std::ranges::sort(all);
    memNewDynArrayOf<ItemRecord>(m_items, all.size());
    memNewFlexDynArray(m_fields, 0);
    for (const quint32 id : all) {
        memAppendItem(m_items, before.data().record(id));
        for (const flexRecord &field : memGetFlexFields(before.data().fields, id)) {
            // The catalog's encoding can change before the texts are restored, so they are kept in
            // UTF-8. Other values are copied as they are.
            const QByteArray value = field.field <= ItemField::SecondVersion
                ? before.text(field.data).toUtf8()
                : field.data.toByteArray();
            memAddFlexDataAtEnd(m_fields, id, field.field, quint64(value.size()), value.constData());
        }
    }
    // Ask now, while the items are still in these lists. bringBack() and saveRestored() both call
    // the resulting functions, so they must cope with items that are already there.
    m_putIntoLists = [putIntoAlbums = ask<Albums>()->placesOf(catalog, all),
                         putIntoResults = ask<Searches>()->placesOf(catalog, all)] {
        putIntoAlbums();
        putIntoResults();
    };
    m_removal = RememberedItems::willBeRemoved(catalog, all);
    // This comes last because it may handle events while it copies. By then, everything else has
    // been read.
    keepBlocks(before.data(), before.catalog()->path());
}

RemovedItems RemovedItems::only(const std::function<bool(quint32 item)> &isWanted) const
{
    RemovedItems some = *this;
    std::erase_if(some.m_outermost, [&](const Outermost &outermost) { return !isWanted(outermost.item); });
    return some;
}

void RemovedItems::keepBlocks(const ItemData &data, const QString &catalogFile)
{
    const auto blocks = std::make_shared<Blocks>();
    quint64 bytes = 0;
    int error = blocks->store ? Result::Ok : Result::NoStorage;
    memWalkDynArray(m_items, [&](quint64, const void *item) {
        const quint32 id = static_cast<const ItemRecord *>(item)->id;
        for (const quint32 type : {BlockType::Thumbnail, BlockType::AudioPreview}) {
            const BLOBReaderRef::Entry block = findBlock(data, id, type);
            // This is stored under the item's own ID, even if the block has an older one because
            // the item was restored before. storeBlocks() looks for it by this ID.
            if (block.item && !error)
                error = blocks->store->takeOver(id, block, data.blocks, catalogFile);
            bytes += block.length;
        }
        return error == Result::Ok;
    });
    if (!error && bytes == 0)
        return;
    if (!error && !hasRoomFor(bytes, blocks->folder.path()))
        error = Result::NoStorage;
    if (!error)
        error = runBehindPanel(Text::CopyingThumbnails, [&] { return int(blocks->store->copyTakenOver()); });
    // A failure only leaves m_blocks null. The items can still be restored, but without these
    // copies.
    Result(error).logFailure("keeping the thumbnails of removed items");
    if (!error)
        m_blocks = blocks;
}

// Restores thumbnails that an update has removed from the catalog's file. Save the catalog first: it may have
// new ones that aren't in a file yet.
Result RemovedItems::storeBlocks(const Catalog &catalog, const QHash<quint32, quint32> &newIDs) const
{
    const CatalogContents now = catalog.contents();
    const QString path = catalog.path();
    NewCatalog changed = {now.block, now.fields, now.data,
        BLOBWriterRef::dbBlockStoreOpen(path.first(path.lastIndexOf('/')), now.block.mCatalogIs64), true};
    int error = changed.blocks ? Result::Ok : Result::NoStorage;
    for (quint64 i = 0; !error && i < now.data.blocks.count(); ++i) {
        const BLOBReaderRef::Entry block = now.data.blocks.entryAt(i);
        error = changed.blocks->takeOver(block.item, block, now.data.blocks, path);
    }
    for (auto id = newIDs.begin(); !error && id != newIDs.end(); ++id) {
        for (const quint32 type : {BlockType::Thumbnail, BlockType::AudioPreview}) {
            QByteArray bytes;
            // Skips a type that wasn't copied, and one that the item already has now: the present
            // block wins.
            if (error || !m_blocks->store->dbBlockStoreGetBlockSize(id.key(), type)
                || findBlock(now.data, id.value(), type).item)
                continue;
            error = m_blocks->store->dbBlockStoreReadBlock(id.key(), type, &bytes);
            if (!error)
                error = changed.blocks->dbBlockStoreAddBlock(id.value(), type, bytes);
        }
    }
    const auto save = [](const std::function<int()> &write) {
        return runBehindPanel(Text::SavingCatalog, write);
    };
    return error ? Result(error) : lsDoAnUpdate(std::move(changed), m_catalog, now, save);
}

QHash<quint32, quint32> RemovedItems::foldersNow() const
{
    // An item whose folder is gone has no entry. Don't read this with value(), which would give 0
    // for it, the same as for the top of the catalog.
    QHash<quint32, quint32> folderOf;
    const ItemList folders = m_folders.find();
    for (const Outermost &outermost : m_outermost) {
        if (const ItemRef &folder = folders[outermost.folder])
            folderOf.insert(outermost.item, folder->itemSubID());
    }
    return folderOf;
}

Result RemovedItems::bringBack(Restored *restored) const
{
    const CatalogRef catalog = CatalogList::singleton().find(m_catalog);
    if (!catalog)
        return Result::NotFound;
    restored->haveThumbnails = UpdateMark::of(catalog->contents()) == m_mark;
    const QHash<quint32, quint32> folderOf = foldersNow();
    FormerPlaces places(m_catalog);
    QHash<quint32, FormerPlace> found;
    memWalkDynArray(m_items, [&](quint64, const void *entry) {
        ItemRecord item = *static_cast<const ItemRecord *>(entry);
        const auto outermost = folderOf.constFind(item.id);
        const auto folder = found.constFind(item.parent);
        // An item comes back if it's outermost and its folder exists, or if its folder has just
        // got a place. Items that only() has dropped end here as well, together with their
        // contents.
        if (outermost == folderOf.cend() && folder == found.cend())
            return true;
        ItemValues values = itemValues(m_fields, item.id);
        pointToBlocks(item, values, restored->haveThumbnails);
        const std::optional<FormerPlace> place =
            places.placeIn(outermost == folderOf.cend() ? *folder : FormerPlace{*outermost}, item, values);
        if (place)
            found.insert(item.id, *place);
        return true;
    });
    if (const Result error = places.store())
        return error;

    // New items get their IDs in store(), so this needs a second walk. It fills oldIDs and `items`
    // in the same order, because saveRestored() pairs them by index.
    ItemList items;
    QHash<quint32, quint32> newIDs;
    memWalkDynArray(m_items, [&](quint64, const void *entry) {
        const quint32 oldID = static_cast<const ItemRecord *>(entry)->id;
        if (const auto place = found.constFind(oldID); place != found.cend()) {
            restored->oldIDs.push_back(oldID);
            newIDs.insert(oldID, places.newID(*place));
            items << VextalItem::itemWithCatItem(m_catalog, newIDs[oldID]);
        }
        return true;
    });
    RememberedItems::areBack(m_removal, m_catalog, newIDs);
    restored->items = RememberedItems(items);
    m_putIntoLists(); // people can quit while the catalog is being saved
    return Result::Ok;
}

ItemList RemovedItems::saveRestored(const Restored &restored) const
{
    const CatalogRef catalog = CatalogList::singleton().find(m_catalog);
    if (!catalog)
        return {};
    // If the file has changed since the last save, saving merges both versions, which can change the new IDs.
    const Result saved = saveBehindPanel(*catalog); // if it fails, the periodic save tries again
    // These are the IDs after the save. An item that is gone is null here, and its old ID is left
    // out of newIDs.
    const ItemList items = restored.items.find();
    QHash<quint32, quint32> newIDs;
    for (size_t i = 0; i < restored.oldIDs.size(); ++i) {
        if (const ItemRef &item = items[qsizetype(i)])
            newIDs.insert(restored.oldIDs[i], item->itemSubID());
    }
    if (!restored.haveThumbnails && m_blocks)
        (saved ? saved : storeBlocks(*catalog, newIDs)).logFailure("restoring the thumbnails of items");
    // Again, because the lists lose the new items if the save merges them with a changed file.
    m_putIntoLists();
    LostAndFound::singleton().giveBack(m_catalog);
    ItemList outermost;
    for (const Outermost &item : m_outermost) {
        if (const quint32 id = newIDs.value(item.item))
            outermost << VextalItem::itemWithCatItem(m_catalog, id);
    }
    return outermost;
}

qint64 RemovedItems::memory() const
{
    // The copied thumbnails aren't counted, as they are in a file and not in memory.
    return qint64(memGetItemCount(m_items) * sizeof(ItemRecord) + memGetFlexCount(m_fields))
        + m_folders.memory();
}
