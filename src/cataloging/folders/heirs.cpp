#include "cataloging/folders/heirs.h"

#include "catalog/entries/itemeditor.h"
#include "catalog/versions/moveditems.h"

#include <algorithm>

namespace {
class Heirs {
public:
    Heirs(const CatalogSnapshot &catalog, SoughtItems &&items, FolderChanges &changes)
        : m_catalog(catalog)
        , m_items(std::move(items))
        , m_changes(changes)
        , m_thumbnails(storedThumbnails(m_catalog.data(), m_catalog.catalog()->path()))
        , m_firstNew(m_catalog.data().nextItemID())
    {
    }

    int makeNewVersion();
    void find();
    void leaveBackups();
    void leaveEdited();
    void keepUncertain();
    void follow();

private:
    const ItemRecord &record(quint32 item) const { return *m_catalog.data().record(item); }
    quint32 idOf(qsizetype added) const { return m_firstNew + quint32(added); }
    NewItem *newItem(quint32 id) const
    {
        return id < m_firstNew ? nullptr : &m_changes.added[id - m_firstNew];
    }
    int move(const FollowedItem &item);
    int add(const NewItem &file, quint32 id);
    void copyAnnotations(quint32 item, NewItem &copy) const;
    void takePlaceOf(const NewItem &file, quint32 item);

    const CatalogSnapshot m_catalog;
    SoughtItems m_items;
    FolderChanges &m_changes;
    const Thumbnails m_thumbnails;
    const quint32 m_firstNew; // in `m_now`, the new items have IDs from here on, in their order
    ItemData m_now;
    QHash<quint32, quint32> m_heirs; // what the wanted items are in `m_now`
};

// Makes the catalog as it would be if all files that are compared were new ones.
int Heirs::makeNewVersion()
{
    m_now = m_catalog.data();
    for (const FollowedItem &item : m_changes.moved) {
        if (const int error = move(item))
            return error;
    }
    const QSet<quint32> compared = m_items.missing + m_items.wanted;
    std::vector<quint32> items(compared.begin(), compared.end());
    std::ranges::sort(items, std::greater()); // backward, so that little data must be moved
    for (const quint32 item : items) {
        quint64 index = 0;
        int error = memGetItemIndexFromID(m_now.items, item, &index);
        if (!error)
            error = memDeleteOneItem(m_now.items, index);
        if (error)
            return error;
    }
    for (size_t i = 0; i < m_changes.added.size(); ++i) {
        if (const int error = add(m_changes.added[i], idOf(qsizetype(i))))
            return error;
    }
    return Result::Ok;
}

int Heirs::move(const FollowedItem &item)
{
    ItemRecord now = record(item.id);
    now.parent = item.newFolder < 0 ? item.folder : idOf(item.newFolder);
    const int error = storeRecord(m_now, now);
    const quint32 field = now.flags & ItemFlag::RenamedInCatalog ? ItemField::NameOnDisk : ItemField::Name;
    return error
        ? error
        : memChangeFlexData(m_now.fields, item.id, field, quint64(item.name.size()), item.name.constData());
}

int Heirs::add(const NewItem &file, quint32 id)
{
    ItemRecord now = file.item.record;
    now.id = id;
    if (file.item.newFolder >= 0)
        now.parent = idOf(file.item.newFolder);
    if (file.thumbnail && file.thumbnail->size)
        now.flags |= ItemFlag::HasBlocks;
    int error = memAppendItem(m_now.items, &now);
    for (auto value = file.item.values.begin(); !error && value != file.item.values.end(); ++value)
        error =
            memAddFlexDataAtEnd(m_now.fields, id, value.key(), quint64(value->size()), value->constData());
    return error;
}

void Heirs::find()
{
    const auto ofNew = [this](quint32 item) { return newItem(item)->thumbnail.value_or(ThumbnailFacts()); };
    const Thumbnails thumbnailsNow = {
        [&](quint32 item) { return newItem(item) ? ofNew(item).size : m_thumbnails.size(item); },
        [&](quint32 item) { return newItem(item) ? ofNew(item).checksum : m_thumbnails.checksum(item); }};
    MovedItems moved(m_catalog.data(), m_thumbnails, m_now, thumbnailsNow, m_catalog.block().mCatalogUpdated);
    std::vector<quint32> sought(m_items.wanted.begin(), m_items.wanted.end());
    const auto seekToo = [&](quint32 folder) {
        if (folder && !m_now.record(folder) && !m_items.wanted.contains(folder)) {
            m_items.wanted.insert(folder);
            sought.push_back(folder);
        }
    };
    for (size_t i = 0; i < sought.size(); ++i) {
        const quint32 item = sought[i];
        for (const quint32 found : moved.findAll(item)) {
            NewItem *const file = newItem(found);
            if (!file || file->hasVanished)
                continue;
            if (!m_heirs.contains(item)) {
                m_heirs.insert(item, found);
                // If the item has another folder now, that folder may have been renamed.
                if (const quint32 folder = record(item).parent; m_now.record(found)->parent != folder)
                    seekToo(folder);
            } else {
                // If the catalog learns of an edited photo, it also needs the original that a program kept.
                // Otherwise, an update could take that for another photo of the same burst.
                file->isOnlyCompared = false;
                if (!file->item.record.isAnnotated())
                    copyAnnotations(item, *file);
            }
        }
        if (m_items.missing.contains(item) && moved.isUnclear(item))
            m_changes.unclear.push_back(item);
    }
    const QSet<quint32> heirs(m_heirs.cbegin(), m_heirs.cend());
    for (size_t i = 0; i < m_changes.added.size(); ++i) {
        NewItem &copy = m_changes.added[i];
        const quint32 id = idOf(qsizetype(i));
        const quint32 original = copy.likely && !heirs.contains(id) ? moved.formerly(id, copy.likely) : 0;
        if (original && !copy.item.record.isAnnotated())
            copyAnnotations(original, copy);
    }
}

void Heirs::copyAnnotations(quint32 item, NewItem &copy) const
{
    copy.item.record.flags |= record(item).flags & ItemFlag::Label;
    if (const QString comment = ItemReader(m_catalog, item).text(ItemField::Comment); !comment.isEmpty()) {
        copy.item.values.insert(ItemField::Comment, comment.toUtf8());
        copy.item.record.flags |= ItemFlag::HasComment;
    }
}

// If another photo has the name now, and only a backup such as "1.jpg_original" was found, the edited file
// may be in a folder that wasn't compared. The item must not become the backup then.
void Heirs::leaveBackups()
{
    for (const quint32 item : m_items.changed.keys()) {
        NewItem *const file = newItem(m_heirs.value(item));
        const QByteArray name = m_catalog.text(itemNameOnDisk(m_catalog.data(), item)).toUtf8();
        if (!file || file->name() == name || !file->name().startsWith(name))
            continue;
        m_heirs.remove(item);
        file->isOnlyCompared = true;
    }
}

// If a file outside the updated folder was only edited, its item stays as it is. A program may have kept the
// original there, which the next update couldn't recognize otherwise.
void Heirs::leaveEdited()
{
    for (const auto &[item, place] : m_items.changed.asKeyValueRange()) {
        if (m_changes.added[place].isOnlyCompared && m_heirs.value(item) == idOf(qsizetype(place)))
            m_heirs.remove(item);
    }
}

// What a changed file was may be in a folder that wasn't compared. So if its item has no heir, it stays as it
// is, and no other item takes its file. The same goes for missing items while other programs move files.
void Heirs::keepUncertain()
{
    QHash<quint32, quint32> owners;
    for (const auto &[item, heir] : m_heirs.asKeyValueRange())
        owners.insert(heir, item);
    QList<quint32> uncertain = m_changes.areMoving ? m_items.wanted.values() : m_items.changed.keys();
    uncertain.append({m_changes.unclear.begin(), m_changes.unclear.end()});
    uncertain.removeIf([this](quint32 item) { return m_heirs.contains(item); });
    while (!uncertain.isEmpty()) {
        const quint32 item = uncertain.takeLast();
        m_items.missing.remove(item);
        for (const quint32 folder : m_catalog.ancestors(item))
            m_items.missing.remove(folder);
        const auto file = m_items.changed.constFind(item);
        const quint32 owner =
            owners.value(file == m_items.changed.constEnd() ? item : idOf(qsizetype(*file)));
        if (owner && m_heirs.remove(owner))
            uncertain << owner;
    }
}

// Gives the items the names and folders of their heirs, which the catalog then doesn't need.
void Heirs::follow()
{
    QHash<quint32, quint32> owners;
    for (const auto &[item, heir] : m_heirs.asKeyValueRange()) {
        owners.insert(heir, item);
        m_items.missing.remove(item);
        takePlaceOf(*newItem(heir), item);
    }
    const auto enterOwner = [&](quint32 &folder, qsizetype &newFolder) {
        if (const quint32 owner = owners.value(newFolder < 0 ? folder : idOf(newFolder))) {
            folder = owner;
            newFolder = -1;
        }
    };
    for (FollowedItem &item : m_changes.moved)
        enterOwner(item.folder, item.newFolder);
    for (NewItem &file : m_changes.added)
        enterOwner(file.item.record.parent, file.item.newFolder);
    m_changes.gone.assign(m_items.missing.begin(), m_items.missing.end());
    for (const quint32 heir : std::as_const(m_heirs))
        newItem(heir)->isOnlyCompared = true;
    for (const auto &[item, place] : m_items.changed.asKeyValueRange()) {
        if (!m_heirs.contains(item))
            m_changes.added[place].isOnlyCompared = true;
    }
}

void Heirs::takePlaceOf(const NewItem &file, quint32 item)
{
    const AddedItem &now = file.item;
    m_changes.moved.push_back({item, now.record.parent, now.newFolder, file.name(), file.path});
    const ItemRecord &before = record(item);
    const bool isKnown = before.flags & ItemFlag::HasMetadata && before.size() == now.record.size()
        && before.modified == now.record.modified;
    if (!file.thumbnail || isKnown)
        return;
    const quint64 size = m_thumbnails.size(item);
    const bool hasSamePicture = size && size == file.thumbnail->size
        && checksumsMatch(m_thumbnails.checksum(item), file.thumbnail->checksum);
    m_changes.edited.push_back({item, now, hasSamePicture});
}

}

int followHeirs(const CatalogSnapshot &catalog, SoughtItems items, FolderChanges &changes)
{
    Heirs heirs(catalog, std::move(items), changes);
    if (const int error = heirs.makeNewVersion())
        return error;
    heirs.find();
    heirs.leaveBackups();
    heirs.leaveEdited();
    heirs.keepUncertain();
    heirs.follow();
    return Result::Ok;
}
