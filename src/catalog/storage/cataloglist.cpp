/*
 * Holds the open catalogs in a list sorted by ID, with hashes that lead from a UUID, file name,
 * inode or folder to the IDs. The hashes contain the values as they were when a catalog was added
 * or last refreshed, and a copy of these is kept for each ID so that the entries can be found
 * again for removal. List and hashes change under the same mutex. After a change of such a value,
 * refresh() must be called, or lookups go by the old one.
 */
#include "catalog/storage/cataloglist.h"

#include <QHash>
#include <algorithm>
#include <atomic>

namespace {
// The values by which a catalog can be found, besides its ID.
struct Keys {
    QString uuid;
    QString fileName; // without the path, which changes when a folder is renamed
    quint64 inode = 0;
    quint32 folder = 0;

    // This locks the catalog's mutex, so whoever calls add() or refresh() must not hold it.
    explicit Keys(const Catalog &catalog)
    {
        const CatalogContents contents = catalog.contents();
        const QString fullPath = QString::fromUtf8(contents.fields.value(CatalogField::FullPath));
        uuid = QString::fromUtf8(contents.fields.value(CatalogField::Uuid)).toLower();
        // The full path of an alias goes first: "/a/b/c" gives "c". Without a slash, lastIndexOf()
        // returns -1 and the whole text is taken.
        fileName = fullPath.isEmpty() ? QString::fromUtf8(contents.fields.value(CatalogField::FileName))
                                      : fullPath.sliced(fullPath.lastIndexOf('/') + 1);
        inode = catalog.file().inode;
        folder = contents.block.mCatFolderID;
    }
};

bool before(const CatalogRef &catalog, quint32 id)
{
    return catalog->id() < id;
}
}

struct CatalogList::Private {
    mutable std::mutex mutex; // lock this before a catalog's mutex
    List list;
    std::atomic<quint32> nextID = 1;

    QHash<quint32, Keys> keys;
    QMultiHash<QString, quint32> byUuid;
    QMultiHash<QString, quint32> byFileName;
    QMultiHash<quint64, quint32> byInode;
    QMultiHash<quint32, quint32> byFolder;

    // The caller of this and of the two methods for keys must hold the mutex. lookUp() locks it
    // itself.
    CatalogRef find(quint32 id) const;
    void addKeys(quint32 id, const Keys &added);
    void removeKeys(quint32 id);
    template <typename Key>
    std::vector<CatalogRef> lookUp(const QMultiHash<Key, quint32> &hash, const Key &key) const;
};

CatalogRef CatalogList::Private::find(quint32 id) const
{
    const auto found = std::lower_bound(list.begin(), list.end(), id, before);
    return found != list.end() && (*found)->id() == id ? *found : nullptr;
}

// Remove the old keys of this ID first, because the multi-hashes would keep them beside the new
// ones.
void CatalogList::Private::addKeys(quint32 id, const Keys &added)
{
    keys.insert(id, added);
    byUuid.insert(added.uuid, id);
    byFileName.insert(added.fileName, id);
    byInode.insert(added.inode, id);
    byFolder.insert(added.folder, id);
}

// Uses the remembered values, because the catalog's current ones may differ from those in the
// hashes.
void CatalogList::Private::removeKeys(quint32 id)
{
    const auto old = keys.constFind(id);
    if (old == keys.constEnd())
        return;
    byUuid.remove(old->uuid, id);
    byFileName.remove(old->fileName, id);
    byInode.remove(old->inode, id);
    byFolder.remove(old->folder, id);
    keys.erase(old);
}

template <typename Key>
std::vector<CatalogRef> CatalogList::Private::lookUp(
    const QMultiHash<Key, quint32> &hash, const Key &key) const
{
    const std::lock_guard lock(mutex);
    QList<quint32> ids = hash.values(key);
    std::sort(ids.begin(), ids.end());
    std::vector<CatalogRef> found;
    // Each ID in the hashes is also in the list, because both change under one lock. Sorting makes
    // the result independent of the hash's order.
    for (quint32 id : ids)
        found.push_back(find(id));
    return found;
}

CatalogList &CatalogList::singleton()
{
    // Never deleted, because threads may still save while the program quits.
    static auto *list = new CatalogList;
    return *list;
}

CatalogList::CatalogList()
    : d(new Private)
{
}

const CatalogList::List CatalogList::all() const
{
    const std::lock_guard lock(d->mutex);
    return d->list;
}

CatalogRef CatalogList::find(quint32 id) const
{
    const std::lock_guard lock(d->mutex);
    return d->find(id);
}

std::vector<CatalogRef> CatalogList::allByUuid(const QString &uuid) const
{
    // Catalogs without a UUID share the empty key but aren't copies of each other, so an empty
    // UUID finds nothing.
    return uuid.isEmpty() ? std::vector<CatalogRef>() : d->lookUp(d->byUuid, uuid.toLower());
}

CatalogRef CatalogList::findByPath(const QString &path) const
{
    // The file name only narrows the search. The path is compared afterwards, without the list's
    // mutex, as it depends on the folders, too.
    for (const CatalogRef &catalog : d->lookUp(d->byFileName, path.sliced(path.lastIndexOf('/') + 1))) {
        if (catalog->path() == path)
            return catalog;
    }
    return nullptr;
}

CatalogRef CatalogList::findByFile(quint64 device, quint64 inode) const
{
    for (const CatalogRef &catalog : d->lookUp(d->byInode, inode)) {
        // Files on different volumes can have the same inode number, so the device decides. 0
        // means that there is no file.
        if (inode != 0 && catalog->file().device == device)
            return catalog;
    }
    return nullptr;
}

std::vector<CatalogRef> CatalogList::inFolder(quint32 folder) const
{
    return d->lookUp(d->byFolder, folder);
}

quint32 CatalogList::nextID() const
{
    return d->nextID;
}

void CatalogList::setNextID(quint32 id)
{
    d->nextID = id;
}

quint32 CatalogList::takeNextID()
{
    return d->nextID++;
}

void CatalogList::add(const CatalogRef &catalog)
{
    const std::lock_guard lock(d->mutex);
    d->list.insert(std::lower_bound(d->list.cbegin(), d->list.cend(), catalog->id(), before), catalog);
    d->addKeys(catalog->id(), Keys(*catalog));
}

void CatalogList::remove(quint32 id)
{
    CatalogRef removed; // Freed after unlocking, because freeing a lot of memory takes time.
    const std::lock_guard lock(d->mutex);
    removed = d->find(id);
    if (!removed)
        return;
    d->list.erase(std::lower_bound(d->list.cbegin(), d->list.cend(), id, before));
    d->removeKeys(id);
}

void CatalogList::clear()
{
    const std::lock_guard lock(d->mutex);
    d->list = {};
    d->keys.clear();
    d->byUuid.clear();
    d->byFileName.clear();
    d->byInode.clear();
    d->byFolder.clear();
}

// Does nothing for a catalog that has been removed, so a late call can't bring its keys back.
void CatalogList::refresh(quint32 id)
{
    const std::lock_guard lock(d->mutex);
    const CatalogRef catalog = d->find(id);
    if (!catalog)
        return;
    d->removeKeys(id);
    d->addKeys(id, Keys(*catalog));
}

QString lsGetCatFileNameCFString(quint32 id)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    const QByteArray name = catalog ? catalog->field(CatalogField::FileName) : QByteArray();
    // A missing name gives a null string, an empty one an empty string.
    return name.isNull() ? QString() : QString::fromUtf8(name);
}
