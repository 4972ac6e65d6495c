/*
 * Keeps the tree of catalog folders in memory and turns folder IDs into paths. The records are
 * sorted by ID for binary search, and a second index has the sorted child IDs of each parent; both
 * change together under one mutex. Adding and editing keep the tree free of loops, on which the
 * walk up to the top relies. The path functions use only the public methods, so the mutex isn't
 * held while a link is resolved on disk.
 */
#include "catalog/storage/catalogfolders.h"

#include "core/base/log.h"
#include "core/files/filelookups.h"

#include <QHash>
#include <algorithm>
#include <atomic>

static constexpr quint32 firstFolderID = 3333; // high enough that nobody confuses it with a catalog's ID

// The helpers below don't lock the mutex; the caller must hold it.
struct CatalogFolders::Private {
    mutable std::mutex mutex;
    QString databasePath;
    platform::FileId databaseFile;
    std::vector<dbCatFolderRecord> folders;
    QHash<quint32, std::vector<quint32>> children;
    std::atomic<quint32> nextID = firstFolderID;

    // Returns the folder or, if it's missing, the place where it must be inserted to keep the
    // order.
    std::vector<dbCatFolderRecord>::iterator from(quint32 id)
    {
        const auto before = [](const dbCatFolderRecord &folder, quint32 id) { return folder.id < id; };
        return std::lower_bound(folders.begin(), folders.end(), id, before);
    }
    std::vector<dbCatFolderRecord>::iterator place(quint32 id)
    {
        const auto found = from(id);
        return found != folders.end() && found->id == id ? found : folders.end();
    }
    void addChild(quint32 parent, quint32 id)
    {
        std::vector<quint32> &ids = children[parent];
        ids.insert(std::lower_bound(ids.begin(), ids.end(), id), id);
    }
    // Call this while `folder.parent` is still the old parent, because the old index entry is
    // found by it.
    void moveTo(quint32 parent, dbCatFolderRecord &folder)
    {
        std::erase(children[folder.parent], folder.id);
        folder.parent = parent;
        addChild(parent, folder.id);
    }
    // Walks up from `folder`. A parent that isn't in the list counts as the top, so the walk ends
    // there.
    bool isIn(quint32 folder, quint32 outer) // also true for the outer folder itself
    {
        while (folder != 0 && folder != outer) {
            const auto found = place(folder);
            folder = found == folders.end() ? 0 : found->parent;
        }
        return folder == outer;
    }
};

CatalogFolders &CatalogFolders::singleton()
{
    // Never deleted, because threads may still use it while the program quits.
    static auto *folders = new CatalogFolders;
    return *folders;
}

CatalogFolders::CatalogFolders()
    : d(new Private)
{
}

QString CatalogFolders::databasePath() const
{
    const std::lock_guard lock(d->mutex);
    return d->databasePath;
}

platform::FileId CatalogFolders::databaseFile() const
{
    const std::lock_guard lock(d->mutex);
    return d->databaseFile;
}

void CatalogFolders::setDatabase(const QString &path, const platform::FileId &file)
{
    const std::lock_guard lock(d->mutex);
    d->databasePath = path;
    d->databaseFile = file;
}

std::vector<dbCatFolderRecord> CatalogFolders::all() const
{
    const std::lock_guard lock(d->mutex);
    return d->folders;
}

std::optional<dbCatFolderRecord> CatalogFolders::find(quint32 id) const
{
    const std::lock_guard lock(d->mutex);
    const auto found = d->place(id);
    return found == d->folders.end() ? std::nullopt : std::optional(*found);
}

std::vector<quint32> CatalogFolders::inFolder(quint32 parent) const
{
    const std::lock_guard lock(d->mutex);
    return d->children.value(parent);
}

quint32 CatalogFolders::add(dbCatFolderRecord folder)
{
    const std::lock_guard lock(d->mutex);
    if (folder.id == 0)
        folder.id = takeNextID();
    const quint32 id = folder.id;
    // If folder 12 is already in the list with parent 10, and 10 now comes with parent 12, the
    // walk from 12 reaches 10, so 10 goes to the top. A folder that is its own parent goes there,
    // too.
    if (d->isIn(folder.parent, id)) // the saved list is damaged
        folder.parent = 0;
    d->addChild(folder.parent, id);
    d->folders.insert(d->from(id), std::move(folder));
    return id;
}

// `change` runs under the mutex, so it must not call this list. It may set a new parent; the index
// follows below.
bool CatalogFolders::edit(quint32 id, const std::function<void(dbCatFolderRecord &)> &change)
{
    const std::lock_guard lock(d->mutex);
    const auto found = d->place(id);
    if (found == d->folders.end())
        return false;
    const quint32 parent = found->parent;
    change(*found);
    // Puts the old parent back until the move, because isIn() and moveTo() need a tree that
    // matches the index. Moving a folder into itself is ignored, but the other changes stay.
    const quint32 newParent = std::exchange(found->parent, parent);
    if (newParent == parent || newParent == id)
        return true;
    // Another computer may have moved an inner folder out and this one into it, but only this move is known
    // yet. Without the other one, the folders would contain each other.
    if (d->isIn(newParent, id))
        d->moveTo(parent, *d->place(newParent));
    d->moveTo(newParent, *found);
    return true;
}

// Folders inside this one stay in the list and keep its ID as their parent.
void CatalogFolders::remove(quint32 id)
{
    const std::lock_guard lock(d->mutex);
    const auto found = d->place(id);
    if (found == d->folders.end())
        return;
    std::erase(d->children[found->parent], id);
    d->folders.erase(found);
}

void CatalogFolders::clear()
{
    const std::lock_guard lock(d->mutex);
    d->folders.clear();
    d->children.clear();
}

quint32 CatalogFolders::nextID() const
{
    return d->nextID;
}

void CatalogFolders::setNextID(quint32 id)
{
    d->nextID = id;
}

quint32 CatalogFolders::takeNextID()
{
    return d->nextID++;
}

// Returns the target of a folder's link; null while it's unavailable.
static QString resolveLink(const dbCatFolderRecord &folder)
{
    const QString parent = lsGetCatFolderPath(folder.parent);
    const QString target = parent.isNull() ? QString() : feRealPath(parent + '/' + folder.aliasFileName);
    if (target.isEmpty())
        return {};
    // Remembers the target, so the link is resolved only once. A failure isn't remembered, so the
    // next call tries again.
    CatalogFolders::singleton().edit(
        folder.id, [&](dbCatFolderRecord &record) { record.aliasTarget = target; });
    return target;
}

// Puts the path together from the innermost folder outwards: for B in A in the database /D, it's
// "/B", then "/A/B", then "/D/A/B". A link ends the walk, because its target is already a full
// path: if A links to /X, the result is "/X/B".
QString lsGetCatFolderPath(quint32 id)
{
    constexpr int deepest = 4096; // in case the folders form a loop
    QString path;
    for (int depth = 0; id != 0; ++depth) {
        const std::optional<dbCatFolderRecord> folder = CatalogFolders::singleton().find(id);
        if (!folder || depth == deepest)
            return {};
        if (folder->isAlias) {
            const QString target = folder->aliasTarget.isNull() ? resolveLink(*folder) : folder->aliasTarget;
            return target.isNull() ? QString() : target + path;
        }
        if (folder->name.isEmpty()) {
            TavLog("lsGetCatFolderPath kTMCEFilenameUnicode is NULL!");
            return {};
        }
        path = '/' + folder->name + path;
        id = folder->parent;
    }
    const QString database = CatalogFolders::singleton().databasePath();
    return database.isNull() ? QString() : database + path;
}

quint32 lsGetNextFolderID(quint32 id)
{
    const std::vector<dbCatFolderRecord> folders = CatalogFolders::singleton().all();
    const auto isThis = [id](const dbCatFolderRecord &folder) { return folder.id == id; };
    auto next = folders.begin();
    if (id != 0) {
        next = std::find_if(folders.begin(), folders.end(), isThis);
        if (next != folders.end())
            ++next;
    }
    // An unknown ID also gives 0, so a loop over the folders ends if its current folder is removed
    // meanwhile.
    return next == folders.end() ? 0 : next->id;
}
