/*
 * Decides whether a listed catalog still has its file, and brings file and list entry together
 * again after somebody else has moved things. Both searches rest on isCatalogFileGone: a found
 * file is matched only with a catalog that has lost its own, and the search for a missing file
 * goes on until it is in place, surely gone or out of time.
 */
#include "catalog/database/catalogidentity.h"

#include "catalog/database/foldersync.h"
#include "catalog/fileformat/storedcatalog.h"
#include "catalog/storage/catalogstorage.h"
#include "catalog/storage/folderplace.h"
#include "core/files/fileengine.h"

#include <QDeadlineTimer>
#include <QThread>
#include <cerrno>

bool isCatalogFileGone(const Catalog &catalog)
{
    const QString path = catalog.path();
    platform::FileId file;
    const int error = path.isNull() ? ENOENT : platform::currentFileId(fileSystemPath(path), &file);
    if (error == ENOENT)
        return placeOf(catalog.block().mCatFolderID) != FolderPlace::Away;
    // In doubt a file isn't gone, and an unchanged one needn't be opened. Only a changed file is
    // read to see which catalog it holds.
    if (error || isSameState(file, catalog.file()))
        return false;
    CatalogRef other;
    const int opened = CatalogStorage::open(path, 0, &other);
    return opened == 0 ? !CatalogStorage::isSameAs(catalog, other->contents())
                       : opened == Result::FileNotFound;
}

CatalogRef syncFindCatFile(const Catalog &found)
{
    const CatalogContents contents = found.contents();
    std::vector<CatalogRef> candidates =
        CatalogList::singleton().allByUuid(QString::fromUtf8(contents.fields.value(CatalogField::Uuid)));
    // Tried first. The same catalog may then be in the list twice, which only repeats the test.
    if (const CatalogRef sameNode =
            CatalogList::singleton().findByFile(found.file().device, found.file().inode))
        candidates.insert(candidates.begin(), sameNode);
    for (const CatalogRef &candidate : candidates) {
        // A copy whose original is still in place fails the last test, so it counts as a new
        // catalog.
        if (candidate->file().inode != 0 && CatalogStorage::isSameAs(*candidate, contents)
            && isCatalogFileGone(*candidate))
            return candidate;
    }
    return nullptr;
}

// A link with this name doesn't count, because saving doesn't follow links.
static bool isInItsPlace(const Catalog &catalog)
{
    platform::FileId file;
    return platform::fileId(fileSystemPath(catalog.path()), &file) == 0 && file.isRegular()
        && !isCatalogFileGone(catalog);
}

CatalogFileIs followCatalogFile(const Catalog &catalog)
{
    constexpr int longestWait = 5000; // milliseconds
    const QDeadlineTimer deadline(longestWait);
    while (!isInItsPlace(catalog)) {
        const QString before = catalog.path();
        const bool sure = FolderSync::followMoves();
        if (isInItsPlace(catalog))
            break;
        // A changed path calls for another look at the new place. Only a sure search that left the
        // path alone settles the matter.
        if (sure && catalog.path() == before)
            return isCatalogFileGone(catalog) ? CatalogFileIs::Gone : CatalogFileIs::OutOfSight;
        if (deadline.hasExpired())
            return CatalogFileIs::OutOfSight;
        QThread::msleep(50);
    }
    return CatalogFileIs::There;
}

void findCatalogFileAgain(quint32 id)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    if (catalog && catalog->file().inode != 0) // a new one may have no file yet
        followCatalogFile(*catalog);
}
