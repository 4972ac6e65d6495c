#include "catalog/library/catalogactions.h"
#include "catalog/library/catalogmoves.h"
#include "catalog/library/catalognames.h"
#include "catalog/library/library.texts.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/catalogstorage.h"
#include "catalog/storage/folderplace.h"
#include "core/base/results.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"

// Through a link, the link goes and what it leads to stays.
static int moveToTrash(const CatalogRef &catalog)
{
    const QString path = lsGetCatalogPathMayReturnAliasFile(catalog->id());
    if (path.isNull())
        return Result::Ok;
    if (!feFileExists(path)) // there is nothing left to move, unless the whole folder is away
        return placeOf(catalog->block().mCatFolderID) == FolderPlace::Away ? int(Result::FileNotFound)
                                                                           : int(Result::Ok);
    CatalogStorage::save(*catalog); // people may want it back
    return withCatalogFile(catalog, [&] { return feMovePathToTrash(path); });
}

bool killCatalog(quint32 id, bool moveFileToTrash)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    if (!catalog || lsCatalogIsBusy(id, CatalogUse::Update))
        return false;
    if (moveFileToTrash) {
        if (catalog->block().mCatalogStatus == CatalogStatus::Locked)
            return false;
        if (const int error = moveToTrash(catalog)) {
            ioErrorNameRef(Text::ToTrashCatalog, error, catalog->name());
            return false;
        }
    }
    announce(Notify::ItemDeleted, dbGetCatalogToken(id));
    CatalogList::singleton().remove(id);
    return true;
}
