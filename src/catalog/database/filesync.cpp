/*
 * Matches each file that is found in a folder with a catalog in the lists, and adds a new catalog
 * only if there is no match. takeInFile() first tries the name, path and file state, which needs
 * no reading. Otherwise, it opens the file and compares it with the catalogs of the same name,
 * then with what syncFindCatFile() finds. list() must have filled m_catalogs before, and each
 * match is taken out of it.
 */
#include "catalog/database/foldersync.h"

#include "catalog/database/catalogidentity.h"
#include "catalog/database/serialnumbers.h"
#include "catalog/database/unlistedcatalogs.h"
#include "catalog/database/unreadcatalogs.h"
#include "catalog/fileformat/storedcatalog.h"
#include "catalog/library/folderentries.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogstorage.h"
#include "core/base/results.h"
#include "core/files/filelookups.h"

#include <QThreadPool>
#include <algorithm>
#include <cerrno>

// Reloads the items of a loaded catalog on another thread, because a large catalog takes a while.
static void syncCheckCatalogFileForModification(const CatalogRef &catalog)
{
    // The task holds its own copy of the reference, because the caller's may be gone when it runs.
    if (catalog->isLoaded())
        QThreadPool::globalInstance()->start([catalog] { CatalogStorage::reload(*catalog); });
    else
        CatalogStorage::reload(*catalog);
}

void FolderSync::takeInFile(const QString &name, const platform::FolderItem &item)
{
    const QString target = item.isLink ? feRealPath(m_path + '/' + name) : QString();
    const QString path = item.isLink ? target : m_path + '/' + name;
    const QList<CatalogRef> namesakes = m_catalogs.values(name);
    for (const CatalogRef &known : namesakes) {
        // An update changes the file while it runs, so a different state is expected then and the
        // path alone decides. For a link, the path is its target, so a link that now leads
        // elsewhere doesn't match here.
        const bool isUpdating = lsCatalogIsBusy(known->id(), CatalogUse::Update);
        if (known->path() == path && (isUpdating || isSameState(known->file(), item.file))) {
            CatalogStorage::followRights(*known);
            m_catalogs.remove(name, known);
            return;
        }
    }
    CatalogRef found;
    if (const int error = CatalogStorage::openPossible(path, item.file, m_folder, &found)) {
        // If a catalog of this name is already known, there is no new one to wait for.
        if (error == Result::Busy && namesakes.isEmpty())
            awaitUnlistedCatalog(path, m_folder);
        // It's being changed or moved.
        m_lookAgain = m_lookAgain || error == Result::Busy || error == Result::FileNotFound;
        // Like m_lookAgain, this makes rememberVisit() set needsSync, so the folder is read again
        // even if its date stays the same. Unlike m_lookAgain, it doesn't make followMoves()
        // unsure.
        m_sawHalfAFile = m_sawHalfAFile || error == Result::DamagedChain;
        const bool isDamaged = isDamage(error) || error == Result::FileTooShort;
        if (m_damaged && namesakes.isEmpty() && isDamaged && CatalogStorage::isUnreadCatalog(path, error))
            m_damaged->add(path, Result::DamagedChain);
        m_catalogs.remove(name); // keep what we know about a file that is damaged or unreadable at the moment
        if (error == Result::Failed)
            explainMacAlias(path);
        return;
    }
    const auto isFound = [&](const CatalogRef &known) {
        return CatalogStorage::isSameAs(*known, found->contents());
    };
    // If a known catalog A is now called B, B has no namesakes, so syncFindCatFile() has to
    // recognize it. Only a file that neither search recognizes is treated as new.
    if (const auto known = std::ranges::find_if(namesakes, isFound); known != namesakes.end()) {
        takeInMoved(*known, name, target); // the target of a link may have changed
    } else if (const CatalogRef moved = syncFindCatFile(*found)) {
        takeInMoved(moved, name, target);
    } else {
        syncReadPossibleNewCatalogFile(found, name, target);
    }
}

void FolderSync::syncReadPossibleNewCatalogFile(
    const CatalogRef &found, const QString &name, const QString &linkTarget)
{
    // If another thread has just saved a new catalog for the first time, the file is our own.
    const CatalogRef own = CatalogList::singleton().findByPath(m_path + '/' + name);
    if (own && CatalogStorage::isSameAs(*own, found->contents()))
        return;
    // The place is set before the catalog enters the list, and the announcement comes last, so
    // whoever reacts to it finds a complete entry.
    found->setPlace(m_folder, name, linkTarget);
    CatalogList::singleton().add(found);
    setMadeElsewhere(found->id(), true);
    announce(Notify::ItemAdded, dbGetCatalogToken(found->id()));
}

void FolderSync::takeInMoved(const CatalogRef &catalog, const QString &name, const QString &linkTarget)
{
    // Read this before setPlace() changes it. The catalog is stored in m_catalogs under its old
    // name, and only if it was already in this folder.
    const quint32 oldFolder = catalog->block().mCatFolderID;
    if (oldFolder == m_folder)
        m_catalogs.remove(lsGetCatFileNameCFString(catalog->id()), catalog);
    // A file that isn't a link has a null target, which equals an empty field here.
    const bool isInPlace = oldFolder == m_folder && lsGetCatFileNameCFString(catalog->id()) == name
        && catalog->field(CatalogField::FullPath) == linkTarget.toUtf8();
    if (!isInPlace) // setPlace() waits for a running save
        catalog->setPlace(m_folder, name, linkTarget);
    if (oldFolder != m_folder)
        announce(Notify::ItemMoved, dbGetCatalogToken(catalog->id()));
    // Needed even if the catalog is in place: it gets here because the quick check in takeInFile()
    // failed, so its items may be out of date.
    syncCheckCatalogFileForModification(catalog);
}
