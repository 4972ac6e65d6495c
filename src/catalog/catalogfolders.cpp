/*
 * Keeps the folder records in memory, sorted by ID, and builds paths from them. One mutex guards
 * the records and the database path, and callers get copies, so a result may be outdated by the
 * time they use it. Changes go through edit(), which works on the record in place.
 */
#include "catalog/catalogfolders.h"

#include <algorithm>

struct CatalogFolders::Private {
    mutable std::mutex mutex;
    QString databasePath;
    std::vector<dbCatFolderRecord> folders;
    // clear() doesn't reset this, so old IDs aren't handed out again.
    quint32 nextID = 3333;

    // The caller must hold the mutex. The binary search relies on the order of the IDs.
    std::vector<dbCatFolderRecord>::iterator place(quint32 id)
    {
        const auto before = [](const dbCatFolderRecord &folder, quint32 id) { return folder.id < id; };
        const auto found = std::lower_bound(folders.begin(), folders.end(), id, before);
        return found != folders.end() && found->id == id ? found : folders.end();
    }
};

CatalogFolders &CatalogFolders::singleton()
{
    static CatalogFolders folders;
    return folders;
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

void CatalogFolders::setDatabasePath(const QString &path)
{
    const std::lock_guard lock(d->mutex);
    d->databasePath = path;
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
    std::vector<quint32> found;
    for (const dbCatFolderRecord &folder : d->folders) {
        if (folder.parent == parent)
            found.push_back(folder.id);
    }
    return found;
}

quint32 CatalogFolders::add(dbCatFolderRecord folder)
{
    const std::lock_guard lock(d->mutex);
    // IDs only grow, so appending keeps the records sorted.
    folder.id = d->nextID++;
    d->folders.push_back(std::move(folder));
    return d->folders.back().id;
}

bool CatalogFolders::edit(quint32 id, const std::function<void(dbCatFolderRecord &)> &change)
{
    const std::lock_guard lock(d->mutex);
    const auto found = d->place(id);
    if (found == d->folders.end())
        return false;
    // Runs with the mutex locked, so the function must not call CatalogFolders, which would
    // deadlock, nor change the ID, which would break the order.
    change(*found);
    return true;
}

void CatalogFolders::remove(quint32 id)
{
    const std::lock_guard lock(d->mutex);
    const auto found = d->place(id);
    if (found != d->folders.end())
        d->folders.erase(found);
}

void CatalogFolders::clear()
{
    const std::lock_guard lock(d->mutex);
    d->folders.clear();
}

QString lsGetCatFolderPath(quint32 id)
{
    constexpr int deepest = 4096; // a ring of folders ends
    QString path;
    // Climbs from the folder to ID 0. For B in A, the path grows from "/B" to "/A/B", and the
    // database path goes in front at the end.
    for (int depth = 0; id != 0; ++depth) {
        const std::optional<dbCatFolderRecord> folder = CatalogFolders::singleton().find(id);
        if (!folder || depth == deepest)
            return {};
        // An alias leads out of the database folder, so its target replaces everything above it.
        if (folder->isAlias)
            return folder->aliasTarget + path;
        path = '/' + folder->name + path;
        id = folder->parent;
    }
    const QString database = CatalogFolders::singleton().databasePath();
    return database.isNull() ? QString() : database + path;
}
