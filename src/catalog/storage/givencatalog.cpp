#include "catalog/storage/givencatalog.h"

#include "catalog/fileformat/storedcatalog.h"
#include "catalog/storage/catalogfolders.h"

#include <QDir>

// Old catalogs have no UUID, and others may have been made in the same minute.
static bool isCopyOf(const CatalogContents &file, const CatalogContents &ours)
{
    const auto hasUuid = [](const CatalogContents &catalog) {
        return !catalog.fields.value(CatalogField::Uuid).isEmpty();
    };
    const bool isSameVolume = file.block.mVolumeCreated == ours.block.mVolumeCreated
        && file.block.mSizeOfVolume == ours.block.mSizeOfVolume;
    return isSameCatalog(file, ours) && (isSameVolume || (hasUuid(file) && hasUuid(ours)));
}

// If only the header of the damaged file can be read, it tells whether this is the same catalog. Otherwise,
// the name must do.
static bool isDamagedVersionOf(const StoredCatalog &given, const QString &path, bool hasSameName)
{
    StoredCatalog ours;
    if (CatalogList::singleton().findByPath(path) || !isDamage(readSettledCatalog(path, false, &ours)))
        return false;
    const MacSeconds created = ours.header.block.mCatalogCreated;
    if (created != 0 && created != given.header.block.mCatalogCreated)
        return false;
    return hasSameName || (created != 0 && isCopyOf(given.contents, ours.contents));
}

// Prefers a file with the same name, because several catalogs can be made in the same second.
static QString findDamagedFile(const StoredCatalog &given, const QString &name)
{
    QString renamed;
    std::vector<quint32> folders = {0};
    for (const dbCatFolderRecord &folder : CatalogFolders::singleton().all())
        folders.push_back(folder.id);
    for (const quint32 folder : folders) {
        const QString place = lsGetCatFolderPath(folder);
        const QStringList files = place.isNull() ? QStringList() : QDir(place).entryList(QDir::Files);
        for (const QString &file : files) {
            const QString path = place + '/' + file;
            if (!isDamagedVersionOf(given, path, file == name))
                continue;
            if (file == name)
                return path;
            renamed = path;
        }
    }
    return renamed;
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
