#include "catalog/storage/givencatalog.h"

#include "catalog/fileformat/storedcatalog.h"
#include "catalog/storage/catalogfolders.h"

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

// If only the header of the damaged file can be read, it tells whether this is the same catalog. Otherwise,
// the name must do.
static bool isDamagedVersionOf(const StoredCatalog &given, const QString &path)
{
    StoredCatalog ours;
    if (!isDamage(readSettledCatalog(path, false, &ours)) || CatalogList::singleton().findByPath(path))
        return false;
    const MacSeconds created = ours.header.block.mCatalogCreated;
    return created == 0 || created == given.header.block.mCatalogCreated;
}

static QString findDamagedFile(const StoredCatalog &given, const QString &name)
{
    std::vector<quint32> folders = {0};
    for (const dbCatFolderRecord &folder : CatalogFolders::singleton().all())
        folders.push_back(folder.id);
    for (const quint32 folder : folders) {
        const QString path = lsGetCatFolderPath(folder) + '/' + name;
        if (isDamagedVersionOf(given, path))
            return path;
    }
    return {};
}

Result examineGivenCatalog(const QString &path, GivenCatalog *given)
{
    StoredCatalog file;
    if (const int error = readStoredCatalog(path, false, &file))
        return error == Result::Failed ? int(Result::DamagedChain) : error;
    *given = {.modified = file.contents.block.mCatalogModified};
    for (const CatalogRef &catalog : CatalogList::singleton().all()) {
        StoredCatalog ours;
        if (given->isSameVersion || !isCopyOf(file.contents, catalog->contents()))
            continue;
        const int error = readStoredCatalog(catalog->path(), false, &ours);
        if (error && !isDamage(error))
            continue;
        given->known = catalog;
        given->isSameVersion =
            !error && ours.headerBytes == file.headerBytes && ours.saveMark == file.saveMark;
    }
    if (!given->known)
        given->damagedFile = findDamagedFile(file, path.sliced(path.lastIndexOf('/') + 1));
    return Result::Ok;
}
