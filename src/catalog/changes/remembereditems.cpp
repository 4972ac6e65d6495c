/*
 * Keeps track of items while their catalogs change, so that they can be found again later. A list
 * holds the ID, creation date, size, folder path and name of each item, and for each catalog the
 * version to which the IDs belong. Every list registers itself with the one Updates object, which
 * keeps the version from before an update and lets the lists follow from there to the new one.
 * find() first asks for the current version, which brings the lists up to date, then looks up
 * items with idIn(). An ID of 0 means missing, and noID means that it's unclear which item it is.
 */
#include "catalog/changes/remembereditems.h"

#include "catalog/entries/formerversion.h"
#include "catalog/entries/itempaths.h"
#include "catalog/items/items.texts.h"
#include "catalog/items/realitem.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/cataloglist.h"
#include "catalog/storage/catalogstorage.h"
#include "catalog/storage/snapshot.h"
#include "core/base/notifications.h"

#include <map>
#include <mutex>
#include <unordered_set>

// "/" can separate the names, because shown names never contain it.
static QString pathOfFolder(const CatalogSnapshot &catalog, quint32 folder)
{
    // The path ends in "/", so a name can be appended directly. The root has a null path.
    return folder ? pathInCatalog(ItemReader(catalog, folder), u'/', true, false) + '/' : QString();
}

// Finds the items of one catalog by folder and name. Reads each folder only once.
class ItemsByPath {
public:
    explicit ItemsByPath(const CatalogSnapshot &catalog)
        : version(UpdateMark::of(catalog.contents()))
        , m_catalog(catalog)
    {
        m_folders.insert(QString(), 0);
    }
    const UpdateMark version;

    QString folderPath(quint32 folder)
    {
        if (!m_paths.contains(folder))
            m_paths.insert(folder, pathOfFolder(m_catalog, folder));
        return m_paths.value(folder);
    }

    const CatalogSnapshot &catalog() const { return m_catalog; }
    quint32 find(const QString &folder, const QString &name) // 0 if there is none
    {
        const std::optional<quint32> parent = findFolder(folder);
        return parent ? children(*parent).value(name) : 0;
    }

    bool hasFileOfSize(const QString &folder, quint32 size)
    {
        const std::optional<quint32> parent = findFolder(folder);
        return parent && std::ranges::any_of(m_catalog.children(*parent), [&](quint32 id) {
            // Items keep only the lower 32 bits of a size, so the size in the catalog is cut in
            // the same way. A file of 5 GiB counts as 1 GiB.
            const ItemReader file(m_catalog, id);
            return !file.record().isFolder() && quint32(file.record().size()) == size;
        });
    }

private:
    std::optional<quint32> findFolder(const QString &path)
    {
        if (const auto known = m_folders.constFind(path); known != m_folders.cend())
            return *known;
        // The search starts before the final "/". "A/B/" is split into "A/" and "B", then "A/"
        // into the root and "A", where the recursion ends.
        const qsizetype name = path.lastIndexOf('/', -2) + 1;
        const quint32 folder = find(path.first(name), path.sliced(name).chopped(1));
        return m_folders.insert(path, folder ? std::optional(folder) : std::nullopt).value();
    }

    // The map's references stay valid when other folders are added. If two items of a folder share
    // a name, the last one read wins.
    const QHash<QString, quint32> &children(quint32 folder)
    {
        auto names = m_children.find(folder);
        if (names == m_children.end()) {
            names = m_children.emplace(folder, QHash<QString, quint32>()).first;
            for (quint32 id : m_catalog.children(folder))
                names->second.insert(ItemReader(m_catalog, id).name(), id);
        }
        return names->second;
    }

    CatalogSnapshot m_catalog;
    QHash<quint32, QString> m_paths;
    QHash<QString, std::optional<quint32>> m_folders;
    std::map<quint32, QHash<QString, quint32>> m_children;
};

// Follows the updates that this program makes, and those by other computers that it hears of.
class RememberedItems::Updates {
public:
    // Never deleted, because items may be remembered until the program ends.
    static Updates &singleton()
    {
        static auto *const updates = new Updates;
        return *updates;
    }

    // Returns the current version. All lists have followed its update.
    CatalogSnapshot current(quint32 catalog)
    {
        const CatalogSnapshot now(catalog);
        if (!m_former.contains(catalog))
            noteUntoldUpdate(now.catalog());
        const auto former = m_former.find(catalog);
        const UpdateMark version = UpdateMark::of(now.contents());
        // There is nothing to follow without a former version, if the catalog can't be loaded, or
        // while its version is still the former one. What is in m_former then stays for a later
        // call.
        if (former == m_former.end() || now.result()
            || version == UpdateMark::of(former->second->catalog.contents()))
            return now;
        const std::lock_guard lock(m_mutex);
        // A list with nothing from this catalog has no version for it. The default makes it count
        // as current, so it is skipped.
        for (List *list : m_lists) {
            // Others were remembered after the update.
            if (list->versions.value(catalog, version) != version)
                list->follow(former->second->catalog, now, former->second->comparedWith(now));
        }
        m_former.erase(former);
        return now;
    }

    quint32 willBeRemoved(quint32 catalog, const QSet<quint32> &removed)
    {
        // current() locks the mutex itself, and a thread can't lock a std::mutex twice, so this
        // must come before the lock.
        ItemsByPath paths(current(catalog));
        ++m_removals;
        const std::lock_guard lock(m_mutex);
        for (List *list : m_lists) {
            for (Item &item : list->items) {
                // Items of other catalogs get 0, so `removed` must not contain 0.
                const quint32 id = item.catalog == catalog ? list->idIn(paths, item) : 0;
                if (removed.contains(id)) {
                    // follow() doesn't touch these two, so areBack() can still find the item by
                    // the number of the removal and the ID it had then.
                    item.removal = m_removals;
                    item.removedID = id;
                }
            }
        }
        return m_removals;
    }

    // `newID` returns 0 for items that keep their ID.
    void renumber(quint32 catalog, const std::function<quint32(const Item &)> &newID)
    {
        const CatalogSnapshot now = current(catalog);
        ItemsByPath paths(now);
        const std::lock_guard lock(m_mutex);
        for (List *list : m_lists) {
            // newID() expects IDs of the current version, so a list with older ones is brought up
            // to date first.
            if (list->versions.value(catalog, paths.version) != paths.version)
                list->findIn(catalog, now);
            for (Item &item : list->items) {
                if (const quint32 id = item.catalog == catalog ? newID(item) : 0)
                    item.follow(paths, id);
            }
            list->folders.clear();
        }
    }

    void add(List *list)
    {
        const std::lock_guard lock(m_mutex);
        m_lists.insert(list);
    }
    void remove(List *list)
    {
        const std::lock_guard lock(m_mutex);
        m_lists.erase(list);
    }

private:
    Updates()
    {
        const auto observe = [this](const Notification<pmrToken> &name, auto react) {
            Notifications::center().observe(name, this, [react](const pmrToken &catalog) {
                if (catalog.theClass == ItemClass::Catalog)
                    react(catalog.catID);
            });
        };
        observe(Notify::CatalogWillUpdate, [this](quint32 catalog) {
            if (const CatalogSnapshot former(catalog); !former.result())
                m_former.insert_or_assign(catalog, FormerVersion::of(former));
        });
        observe(Notify::CatalogUpdatedElsewhere,
            [this](quint32 catalog) { noteUntoldUpdate(CatalogList::singleton().find(catalog)); });
        // Windows can hear of an earlier update while ours is still being saved.
        observe(Notify::CatalogUpdated, [this](quint32 catalog) {
            if (m_former.contains(catalog)) // otherwise, don't load it
                current(catalog);
        });
        // current() keeps the former version if nothing has changed, so it is dropped here
        // explicitly.
        observe(Notify::CatalogUpdateFailed, [this](quint32 catalog) {
            current(catalog); // the reason may be that another computer has updated it
            m_former.erase(catalog);
        });
        Notifications::center().observe(
            Notify::ItemsRenumbered, this, [this](const RenumberedItems &renumbered) {
                if (!renumbered.newIDs.isEmpty())
                    renumber(renumbered.catalog,
                        [&](const Item &item) { return renumbered.newIDs.value(item.id); });
            });
    }

    void noteUntoldUpdate(const CatalogRef &catalog)
    {
        const auto former = CatalogStorage::beforeUntoldUpdate(catalog);
        // A version whose items weren't loaded can't tell which item had an ID.
        if (former && former->contents().itemsLoaded)
            m_former.insert_or_assign(catalog->id(), FormerVersion::of(*former));
    }

    std::mutex m_mutex; // the last copy of a list may be deleted on the thread that has saved its catalog
    // Not owned. Each list adds itself in its constructors and leaves in its destructor.
    std::unordered_set<List *> m_lists;
    std::map<quint32, std::shared_ptr<FormerVersion>> m_former; // until the lists have followed the update
    quint32 m_removals = 0; // counts them, so that each has its own number
};

RememberedItems::List::List()
{
    Updates::singleton().add(this);
}

RememberedItems::List::List(const List &other)
    : QSharedData(other)
    , items(other.items)
    , versions(other.versions)
    , folders(other.folders)
{
    // A copy must be registered as well, or it would miss all later updates.
    Updates::singleton().add(this);
}

RememberedItems::List::~List()
{
    Updates::singleton().remove(this);
}

// Cameras and people reuse names, but an edited file keeps its creation date.
bool RememberedItems::Item::canBe(const ItemRecord &file) const
{
    // Any folder of that name will do. For a file, the same size or the same creation date is
    // enough.
    return file.isFolder() || quint32(file.size()) == size || file.created == created || isOnlyNameKnown();
}

void RememberedItems::Item::follow(ItemsByPath &paths, quint32 newID)
{
    // All these values come from one version, so that ID, path and name keep fitting together.
    // `newID` must exist in it.
    const ItemReader file(paths.catalog(), newID);
    id = newID;
    created = file.record().created;
    size = quint32(file.record().size());
    folder = paths.folderPath(file.parent());
    name = file.name();
}

// Returns 0 if the item is missing, and noID if another one has its name.
quint32 RememberedItems::List::idIn(ItemsByPath &paths, const Item &item) const
{
    // noID stays noID here, whatever has the name now. An item with 0, by contrast, is looked up
    // by name again.
    if (item.id == noID)
        return noID;
    const bool isSameVersion = versions.value(item.catalog) == paths.version;
    // An ID only counts in the version it comes from. Otherwise the reader gets 0, and the item
    // must be found by name.
    const ItemReader sameID(paths.catalog(), isSameVersion ? item.id : 0);
    if (sameID && sameID.name() == item.name && paths.folderPath(sameID.parent()) == item.folder)
        return item.id;
    const bool isRemoved = isSameVersion && !sameID && item.removal && item.removedID == item.id;
    if (isRemoved) // another item may have its name now
        return 0;
    const ItemReader sameName(paths.catalog(), paths.find(item.folder, item.name));
    const ItemRecord &record = sameName.record();
    const bool isSameSize = record.isFolder() || quint32(record.size()) == item.size;
    const bool isSameDate = record.created == item.created;
    // People may have renamed it here. But saving a catalog that others have changed can give new items
    // another ID, and one of theirs the old ID.
    if (isSameVersion) {
        // The ID and creation date fit, but the name or folder is another. With the old size too,
        // this is taken as the item. With another size, it is only taken if nothing at the old
        // place matches in both size and date.
        const bool isRenamed = sameID && sameID.record().created == item.created;
        if (isRenamed
            && (quint32(sameID.record().size()) == item.size || !(sameName && isSameSize && isSameDate)))
            return item.id;
        // If nothing is at the old place, this is 0 for a missing item. A file there that can't be
        // the item gives noID.
        return !sameName || item.canBe(record) ? sameName.id() : noID;
    }
    if (!sameName || isSameSize || item.isOnlyNameKnown())
        return sameName.id();
    // Another file of the old size could be the item under a new name. If 500 bytes were
    // remembered and a.jpg has the same date but now 700 bytes, it only counts as edited if no
    // file in the folder has 500.
    const bool isEdited = isSameDate && !paths.hasFileOfSize(item.folder, item.size);
    return isEdited ? sameName.id() : noID;
}

// After an update whose former version is unknown.
void RememberedItems::List::findIn(quint32 catalog, const CatalogSnapshot &now)
{
    ItemsByPath paths(now);
    for (Item &item : items) {
        const quint32 found = item.catalog == catalog ? idIn(paths, item) : noID;
        if (found && found != noID)
            item.follow(paths, found);
        else if (item.catalog == catalog)
            item.id = found;
    }
    versions.insert(catalog, paths.version);
    folders.clear();
}

void RememberedItems::List::follow(
    const CatalogSnapshot &former, const CatalogSnapshot &now, MovedItems &moved)
{
    ItemsByPath before(former), after(now);
    const quint32 catalog = now.catalog()->id();
    for (Item &item : items) {
        if (item.catalog != catalog)
            continue;
        // This goes from the item to its ID in the former version, and from there to the ID in the
        // new one. The name is only tried if that fails.
        const quint32 old = idIn(before, item);
        const quint32 found = old && old != noID ? moved.find(old) : 0;
        const quint32 sameName = found ? 0 : after.find(item.folder, item.name);
        // What is at the old place is the item if it had the same ID before. If both IDs are 0,
        // the item was missing and may have returned, so its size or date must fit as well.
        const bool isBack = sameName && moved.formerly(sameName) == old
            && (old != 0 || item.canBe(ItemReader(now, sameName).record()));
        // If neither holds, the item gets noID when something else has its name, otherwise 0. An
        // item that had noID keeps it.
        if (found || isBack)
            item.follow(after, found ? found : sameName);
        else
            item.id = old == noID || sameName ? noID : 0;
    }
    versions.insert(catalog, after.version);
    folders.clear();
}

RememberedItems::RememberedItems(const ItemList &items)
{
    const ManyItemReads reads;
    m_list->items.reserve(items.size());
    for (const ItemRef &item : items)
        add(item);
    // The cached paths only help while items are added, and a later update could make them wrong.
    m_list->folders.clear();
}

void RememberedItems::add(const ItemRef &item)
{
    const RealItem real(*item);
    if (!real.isItem()) {
        m_list->items << Item{.other = item};
        return;
    }
    const ItemReader now(real.catID, real.catItemID);
    // Until windows hear of another computer's update, they have the IDs from before.
    const auto former = CatalogStorage::beforeUntoldUpdate(now.snapshot().catalog());
    if (former && !former->contents().itemsLoaded) { // so nobody knows which file had this ID
        m_list->items << Item{.catalog = real.catID, .id = noID};
        return;
    }
    // The ID belongs to the version that windows still show, so date, size and path must come from
    // that one too.
    const ItemReader reader(former ? *former : now.snapshot(), real.catItemID);
    const UpdateMark version = UpdateMark::of(reader.snapshot().contents());
    // A list has a single version for each catalog. If this item comes from another one, findIn()
    // moves the earlier items to it first.
    if (const auto known = m_list->versions.find(real.catID); known == m_list->versions.end())
        m_list->versions.insert(real.catID, version);
    else if (*known != version)
        m_list->findIn(real.catID, reader.snapshot());
    // The catalog is in the upper 32 bits and the folder in the lower ones: catalog 2 and folder 5
    // give 8589934597. Items in one folder can then share a single string.
    QString &folder = m_list->folders[quint64(real.catID) << 32 | reader.parent()];
    if (folder.isNull() && reader.parent() != 0)
        folder = pathOfFolder(reader.snapshot(), reader.parent());
    m_list->items << Item{real.catID, real.catItemID, reader.record().created,
        quint32(reader.record().size()), folder, reader.name()};
}

ItemList RememberedItems::find() const
{
    std::map<quint32, ItemsByPath> catalogs;
    ItemList found;
    found.reserve(count());
    for (qsizetype i = 0; i < count(); ++i) {
        const quint32 catalog = m_list->items[i].catalog;
        if (catalog == 0) {
            found << m_list->items[i].other;
            continue;
        }
        auto paths = catalogs.find(catalog);
        if (paths == catalogs.end())
            paths = catalogs.emplace(catalog, Updates::singleton().current(catalog)).first;
        const quint32 id = m_list->idIn(paths->second, m_list->items[i]);
        // Missing and unclear items leave a null entry, so places in the result match those in the
        // list.
        found << (id && id != noID ? VextalItem::itemWithCatItem(catalog, id) : nullptr);
    }
    return found;
}

// Call this before the items go, and pass the returned number to areBack() when they return.
quint32 RememberedItems::willBeRemoved(quint32 catalog, const std::vector<quint32> &items)
{
    return Updates::singleton().willBeRemoved(catalog, {items.begin(), items.end()});
}

void RememberedItems::areBack(quint32 removal, quint32 catalog, const QHash<quint32, quint32> &newIDs)
{
    // Only items marked by that very removal take part. An item that was removed again since has
    // the later number and no longer matches the earlier one.
    Updates::singleton().renumber(catalog,
        [&](const Item &item) { return item.removal == removal ? newIDs.value(item.removedID) : 0; });
}

QString RememberedItems::name(qsizetype index) const
{
    const Item &item = m_list->items[index];
    return item.other ? item.other->name() : item.name;
}

RememberedItems RememberedItems::only(const QList<qsizetype> &places) const
{
    RememberedItems some;
    // Without their versions, the IDs couldn't be used and the items would have to be found by
    // name.
    some.m_list->versions = m_list->versions;
    for (const qsizetype place : places)
        some.m_list->items << m_list->items[place];
    return some;
}

qint64 RememberedItems::memory() const
{
    // This is an estimate: a name of 12 characters adds 24 bytes. Folder paths aren't counted,
    // since items of one folder can share them.
    qint64 memory = count() * qint64(sizeof(Item));
    for (const Item &item : m_list->items)
        memory += item.name.size() * qint64(sizeof(QChar));
    return memory;
}

// Four values for each item: the catalog's UUID, a list that tells which item it is, its folder and its name.
// Instead of the first three, catalogs and their folders have their persistent ID, and files that are in no
// catalog their path.
QVariantList RememberedItems::toStore() const
{
    QVariantList stored;
    for (const Item &item : m_list->items) {
        const UpdateMark version = m_list->versions.value(item.catalog);
        // fromStored() reads the inner list by position, so both must keep the same order: ID, the
        // two parts of the version, creation date, size.
        if (item.catalog != 0)
            stored << dbGetCatalogUUID(item.catalog)
                   << QVariant(QVariantList{item.id, version.date, version.number, item.created, item.size})
                   << item.folder << item.name;
        else
            stored << QString() << QVariant()
                   << (item.other->isLooseFile() ? item.other->realFinderPath(false)
                                                 : item.other->persistentID())
                   << item.other->name();
    }
    return stored;
}

// While a share is away, its catalogs may be missing from the list or only known from the cache.
bool RememberedItems::canBeRead(qsizetype index) const
{
    const Item &item = m_list->items[index];
    if (item.other && !RealItem(*item.other).hasCatalog())
        return true;
    return CatalogSnapshot(item.other ? RealItem(*item.other).catID : item.catalog).result() == 0;
}

constexpr qsizetype valuesOfStoredItem = 4;

RememberedItems RememberedItems::fromStored(
    const QVariantList &items, const std::function<ItemRef(const QString &path)> &looseFileAt)
{
    RememberedItems remembered;
    // Only complete groups are read: of 9 values, the last one is ignored.
    for (qsizetype i = 0; i + valuesOfStoredItem <= items.size(); i += valuesOfStoredItem) {
        // For an item in a catalog, `place` is its folder. Otherwise it is a path if it starts
        // with "/", and a persistent ID if not.
        const QString uuid = items[i].toString(), place = items[i + 2].toString();
        const QVariantList known = items[i + 1].toList();
        // value() gives an invalid QVariant beyond the end of a list, so missing numbers become 0.
        Item item{0, known.value(0).toUInt(), known.value(3).toUInt(), known.value(4).toUInt(), place,
            items[i + 3].toString()};
        if (!uuid.isEmpty()) {
            item.catalog = dbGetCatIDFromUUID(uuid);
            // With the stored version, idIn() can tell whether the stored IDs still count or the
            // items must be found by name.
            remembered.m_list->versions.insert(
                item.catalog, {known.value(1).toUInt(), known.value(2).toULongLong()});
        } else
            item.other = place.startsWith('/') ? looseFileAt(place) : VextalItem::itemWithPersistentID(place);
        remembered.m_list->items << item;
    }
    return remembered;
}

QString RememberedItems::nameOfStep(const QString &edit) const
{
    return count() == 1 ? edit : Text::EditOfItems(edit, count());
}
