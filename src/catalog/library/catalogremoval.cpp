#include "catalog/library/catalogactions.h"
#include "catalog/library/catalogmoves.h"
#include "catalog/library/catalognames.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/catalogstorage.h"
#include "catalog/storage/folderplace.h"
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "core/files/trash.h"

#include <cerrno>

// If the catalog is reached through a link, only the link is moved.
static int trashFileOf(const CatalogRef &catalog, TrashedItem *trashed)
{
    // A new catalog may still be waiting for its first save, which can also give it another name.
    if (catalog->file().inode == 0)
        CatalogStorage::save(*catalog).logFailure("saving a new catalog for the Trash");
    const QString path = lsGetCatalogPathMayReturnAliasFile(catalog->id());
    if (path.isNull())
        return Result::Ok;
    if (!feFileExists(path)) // there is nothing to move, unless the whole folder is unavailable
        return placeOf(catalog->block().mCatFolderID) == FolderPlace::Away ? int(Result::FileNotFound)
                                                                           : int(Result::Ok);
    CatalogStorage::save(*catalog).logFailure("saving a catalog for the Trash"); // people may want it back
    const int error = withCatalogFile(catalog, [&] { return moveToTrash(path, trashed); });
    // If another catalog has this name now, leave it alone.
    return error == Result::FileNotFound ? int(Result::Ok) : error;
}

static Result removeCatalog(quint32 id, bool moveFileToTrash, TrashedItem *trashed = nullptr)
{
    if (moveFileToTrash && !awaitCatalogFile(id))
        return ETIMEDOUT;
    const CatalogRef catalog = CatalogList::singleton().find(id);
    if (!catalog)
        return Result::NotFound;
    if (lsCatalogIsBusy(id, CatalogUse::Update))
        return Result::Busy;
    if (moveFileToTrash) {
        if (catalog->block().mCatalogStatus == CatalogStatus::Locked)
            return Result::FileLocked;
        if (const int error = trashFileOf(catalog, trashed))
            return error;
        if (catalog->file().inode == 0)
            CatalogStorage::forgetEdits(*catalog);
    }
    announce(Notify::ItemDeleted, dbGetCatalogToken(id));
    CatalogList::singleton().remove(id);
    return Result::Ok;
}

Result trashCatalog(quint32 id, TrashedItem *trashed)
{
    return removeCatalog(id, true, trashed);
}

bool killCatalog(quint32 id, bool moveFileToTrash)
{
    return removeCatalog(id, moveFileToTrash) == Result::Ok;
}
