#include "catalog/storage/givencatalog.h"

#include "catalog/fileformat/storedcatalog.h"

// Old catalogs have no UUID, and others may have been made in the same minute.
static bool isCopyOf(const CatalogContents &file, const CatalogContents &listed)
{
    const auto hasUuid = [](const CatalogContents &catalog) {
        return !catalog.fields.value(CatalogField::Uuid).isEmpty();
    };
    const bool isSameVolume = file.block.mVolumeCreated == listed.block.mVolumeCreated
        && file.block.mSizeOfVolume == listed.block.mSizeOfVolume;
    return isSameCatalog(file, listed) && (isSameVolume || (hasUuid(file) && hasUuid(listed)));
}

Result examineGivenCatalog(const QString &path, GivenCatalog *given)
{
    StoredCatalog file;
    if (const int error = readStoredCatalog(path, false, &file))
        return error == Result::Failed ? int(Result::DamagedChain) : error;
    *given = {.modified = file.contents.block.mCatalogModified};
    for (const CatalogRef &catalog : CatalogList::singleton().all()) {
        StoredCatalog ours;
        if (given->isSameVersion || !isCopyOf(file.contents, catalog->contents())
            || readStoredCatalog(catalog->path(), false, &ours) != 0)
            continue;
        given->known = catalog;
        given->isSameVersion = ours.headerBytes == file.headerBytes && ours.saveMark == file.saveMark;
    }
    return Result::Ok;
}
