/*
 * Keeps items as a catalog, an ID, a folder path and a name, and turns them back into items after
 * the IDs have changed. add() fills the list, and find() goes through it in order: it first tests
 * whether the old ID still has the same name and folder, and only then searches by path. For each
 * catalog, one ItemsByPath lives as long as a call of find() and keeps the folders it has read.
 * The stored form is a flat list with four values per item, so toStore(), fromStored(),
 * removeFrom() and takeUnreadable() must agree on their order.
 */
#include "catalog/items/remembereditems.h"

#include "catalog/entries/itempaths.h"
#include "catalog/items/items.texts.h"
#include "catalog/items/realitem.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/storage/snapshot.h"

#include <QSet>
#include <map>

namespace {
// "/" can separate the names, because shown names never contain it.
QString pathOfFolder(const CatalogSnapshot &catalog, quint32 folder)
{
    // Folder 0 is the root, and its path is null. Other paths end in '/', such as "Trips/Rome/",
    // which findFolder() relies on when it splits them.
    return folder ? pathInCatalog(ItemReader(catalog, folder), u'/', true, false) + '/' : QString();
}

// Finds the items of one catalog by folder and name. Reads each folder only once.
class ItemsByPath {
public:
    explicit ItemsByPath(quint32 catalog)
        : m_catalog(catalog)
    {
        // The root is known from the start. This ends the recursion between find() and
        // findFolder().
        m_folders.insert(QString(), 0);
    }

    QString folderPath(quint32 folder)
    {
        // Asks for the key and not for an empty value, because the root's path is empty too.
        if (!m_paths.contains(folder))
            m_paths.insert(folder, pathOfFolder(m_catalog, folder));
        return m_paths.value(folder);
    }

    const CatalogSnapshot &catalog() const { return m_catalog; }
    // The ID alone proves nothing, since it may belong to another item by now. Name and folder
    // must match as well.
    bool isStill(quint32 item, const QString &folder, const QString &name)
    {
        const ItemReader reader(m_catalog, item);
        return reader && reader.name() == name && folderPath(reader.parent()) == folder;
    }

    // Finds the folder first, then the name among its children. For "Trips/Rome/" and "a.jpg",
    // findFolder() calls find("Trips/", "Rome"), which in turn needs find() for "Trips" in the
    // root.
    quint32 find(const QString &folder, const QString &name) // 0 if there is none
    {
        const std::optional<quint32> parent = findFolder(folder);
        return parent ? children(*parent).value(name) : 0;
    }

private:
    // A missing folder is nullopt and not 0, because 0 would mean the root and its children would
    // be searched instead. Misses are remembered too, so many items of a lost folder cost one
    // search.
    std::optional<quint32> findFolder(const QString &path)
    {
        if (const auto known = m_folders.constFind(path); known != m_folders.cend())
            return *known;
        // Starting at -2 skips the slash at the end. In "Trips/Rome/" it finds the slash at 5, so
        // `name` is 6, the parent is "Trips/" and the name "Rome". In "Trips/" it finds none, so
        // `name` is 0 and the parent is the root.
        const qsizetype name = path.lastIndexOf('/', -2) + 1;
        const quint32 folder = find(path.first(name), path.sliced(name).chopped(1));
        return m_folders.insert(path, folder ? std::optional(folder) : std::nullopt).value();
    }

    const QHash<QString, quint32> &children(quint32 folder)
    {
        auto names = m_children.find(folder);
        if (names == m_children.end()) {
            names = m_children.emplace(folder, QHash<QString, quint32>()).first;
            // If two children had the same name, the later one would replace the earlier.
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

ItemsByPath &pathsOf(std::map<quint32, ItemsByPath> &catalogs, quint32 catalog)
{
    // The first argument is the key, the second goes to the constructor. Nothing is built if the
    // catalog is already there.
    return catalogs.try_emplace(catalog, catalog).first->second;
}
}

RememberedItems::RememberedItems(const ItemList &items)
{
    const ManyItemReads reads;
    m_items.reserve(items.size());
    for (const ItemRef &item : items)
        add(item);
    // The items hold the path strings themselves, so the table is only needed while adding. A
    // later add() starts it anew.
    m_folders.clear();
}

void RememberedItems::add(const ItemRef &item)
{
    const RealItem real(*item);
    // Asks for the real item, so a search hit that knows what it has found is remembered as that
    // item. Everything else is kept as the object itself, with catalog 0 as the mark.
    if (!real.isItem()) {
        m_items << Item{.other = item};
        return;
    }
    const ItemReader reader(real.catID, real.catItemID);
    // The catalog is in the upper 32 bits and the folder in the lower: catalog 3 and folder 7 give
    // 12884901895. The cast must come before the shift, or the catalog's bits would be lost.
    QString &folder = m_folders[quint64(real.catID) << 32 | reader.parent()];
    // `folder` refers to the entry in the table, so this assignment also serves the next items of
    // the same folder. For the root it stays null.
    if (folder.isNull() && reader.parent() != 0)
        folder = pathOfFolder(reader.snapshot(), reader.parent());
    m_items << Item{real.catID, real.catItemID, folder, reader.name()};
}

ItemList RememberedItems::find() const
{
    std::map<quint32, ItemsByPath> catalogs;
    ItemList found;
    found.reserve(m_items.size());
    for (const Item &item : m_items) {
        if (item.catalog == 0) {
            found << item.other;
            continue;
        }
        ItemsByPath &paths = pathsOf(catalogs, item.catalog);
        // The test of the old ID comes first because it spares reading all children of the folder.
        // If another item now has the same name in the same folder, the search returns that one. A
        // renamed or moved item isn't found.
        const quint32 id =
            paths.isStill(item.id, item.folder, item.name) ? item.id : paths.find(item.folder, item.name);
        found << (id ? VextalItem::itemWithCatItem(item.catalog, id) : nullptr);
    }
    return found;
}

QString RememberedItems::name(qsizetype index) const
{
    const Item &item = m_items[index];
    // Items outside catalogs are asked for their present name. The others answer from the copy,
    // even when they are gone.
    return item.other ? item.other->name() : item.name;
}

// `places` are indexes into this list and must be below count(). The result follows their order.
RememberedItems RememberedItems::only(const QList<qsizetype> &places) const
{
    RememberedItems some;
    for (const qsizetype place : places)
        some.m_items << m_items[place];
    return some;
}

qint64 RememberedItems::memory() const
{
    // An estimate from the structs and the characters of the names. Folder paths aren't counted,
    // because items share them.
    qint64 memory = m_items.size() * qint64(sizeof(Item));
    for (const Item &item : m_items)
        memory += item.name.size() * qint64(sizeof(QChar));
    return memory;
}

// Four values for each item: the catalog's UUID, the item's ID, its folder and its name. Instead of a UUID,
// ID and folder, catalogs and their folders have their persistent ID, and files that are in no catalog their
// path.
QVariantList RememberedItems::toStore() const
{
    QVariantList stored;
    for (const Item &item : m_items) {
        // The null UUID marks entries that are no items in a catalog. Readers of the list then
        // tell a path from a persistent ID by its leading '/'.
        if (item.catalog != 0)
            stored << dbGetCatalogUUID(item.catalog) << item.id << item.folder << item.name;
        else
            stored << QString() << noID
                   << (item.other->isLooseFile() ? item.other->realFinderPath(false)
                                                 : item.other->persistentID())
                   << item.other->name();
    }
    return stored;
}

// While a share is away, its catalogs may be missing from the list or only known from the cache.
static bool canBeRead(const QString &uuid, const QString &place)
{
    // A loose file passes without a look at the disk.
    const bool isLooseFile = uuid.isEmpty() && place.startsWith('/');
    if (isLooseFile)
        return true;
    const ItemRef other = uuid.isEmpty() ? VextalItem::itemWithPersistentID(place) : nullptr;
    if (other && !RealItem(*other).hasCatalog())
        return true;
    // What remains depends on a catalog, and the attempt to open a snapshot of it decides: result
    // 0 means it can be read.
    const quint32 catalog = other ? RealItem(*other).catID : dbGetCatIDFromUUID(uuid);
    return CatalogSnapshot(catalog).result() == 0;
}

constexpr qsizetype valuesOfStoredItem = 4;

bool RememberedItems::removeFrom(QVariantList &stored) const
{
    // Without the ID, which an update may have changed.
    const auto keyOf = [](const QVariantList &items, qsizetype i) {
        // Joins the UUID, the place and the name. For the second item, `i` is 4 and these are the
        // values 4, 6 and 7.
        return items[i].toString() + '\n' + items[i + 2].toString() + '\n' + items[i + 3].toString();
    };
    QSet<QString> own;
    const QVariantList these = toStore();
    for (qsizetype i = 0; i < these.size(); i += valuesOfStoredItem)
        own.insert(keyOf(these, i));
    QVariantList others;
    for (qsizetype i = 0; i + valuesOfStoredItem <= stored.size(); i += valuesOfStoredItem) {
        if (!own.contains(keyOf(stored, i)))
            others.append(stored.sliced(i, valuesOfStoredItem));
    }
    // Must be compared before `stored` is overwritten.
    const bool hadSome = others.size() < stored.size();
    stored = others;
    return hadSome;
}

QVariantList RememberedItems::takeUnreadable(QVariantList &items)
{
    QVariantList readable, unreadable;
    // Both lists keep their order. An incomplete group at the end goes into neither: of 10 values,
    // the groups at 0 and 4 are used.
    for (qsizetype i = 0; i + valuesOfStoredItem <= items.size(); i += valuesOfStoredItem)
        (canBeRead(items[i].toString(), items[i + 2].toString()) ? readable : unreadable)
            .append(items.sliced(i, valuesOfStoredItem));
    items = readable;
    return unreadable;
}

RememberedItems RememberedItems::fromStored(
    const QVariantList &items, const std::function<ItemRef(const QString &path)> &looseFileAt)
{
    RememberedItems remembered;
    for (qsizetype i = 0; i + valuesOfStoredItem <= items.size(); i += valuesOfStoredItem) {
        const QString uuid = items[i].toString(), place = items[i + 2].toString();
        // The stored ID may be out of date. It can be taken as it is, because find() checks it
        // against folder and name.
        Item item{0, items[i + 1].toUInt(), place, items[i + 3].toString()};
        if (!uuid.isEmpty())
            item.catalog = dbGetCatIDFromUUID(uuid);
        else
            item.other = place.startsWith('/') ? looseFileAt(place) : VextalItem::itemWithPersistentID(place);
        remembered.m_items << item;
    }
    return remembered;
}

QString RememberedItems::nameOfStep(const QString &edit) const
{
    return count() == 1 ? edit : Text::EditOfItems(edit, count());
}
