/*
 * Matches a catalog file from outside against the listed catalogs and, if none of them fits,
 * against damaged files in the database's folders. This part only reads and fills in a
 * GivenCatalog. The other part works on a backup that stands where a damaged file was: it opens
 * the backup, combines the kept records and fields with the backup's thumbnails and audio
 * previews, and passes the result to CatalogStorage::replace(). The kept file must outlive all
 * these steps, because it is the source for another attempt.
 */
#include "catalog/storage/givencatalog.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/contents/readagain.h"
#include "catalog/fileformat/keptedits.h"
#include "catalog/fileformat/storedcatalog.h"
#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/catalogprivate.h"
#include "catalog/storage/catalogstorage.h"
#include "catalog/versions/moveditems.h"
#include "core/files/fileengine.h"
#include "core/files/filelookups.h"
#include "platform/files/hangingservers.h"

// Old catalogs have no UUID, and others may have been made in the same minute.
static bool isCopyOf(const CatalogContents &file, const CatalogContents &ours)
{
    const auto hasUuid = [](const CatalogContents &catalog) {
        return !catalog.fields.value(CatalogField::Uuid).isEmpty();
    };
    const bool isSameVolume = file.block.mVolumeCreated == ours.block.mVolumeCreated
        && file.block.mSizeOfVolume == ours.block.mSizeOfVolume;
    // Without a UUID on both sides, the volume has to match as well. Two catalogs of different
    // disks made in the same minute then stay apart, because the disks' creation dates or sizes
    // differ.
    return isSameCatalog(file, ours) && (isSameVolume || (hasUuid(file) && hasUuid(ours)));
}

// If only the header of the damaged file can be read, it tells whether this is the same catalog. Otherwise,
// the name must do.
static bool isDamagedVersionOf(const StoredCatalog &given, const QString &path, bool hasSameName)
{
    StoredCatalog ours;
    // Files of listed catalogs are skipped, and so are files that are readable or fail for a
    // reason other than damage, such as missing permissions.
    if (CatalogList::singleton().findByPath(path) || !isDamage(readSettledCatalog(path, false, &ours)))
        return false;
    const MacSeconds created = ours.header.block.mCatalogCreated;
    // A header that could be read rules the file out even if the name fits. 0 means that no
    // creation date is known.
    if (created != 0 && created != given.header.block.mCatalogCreated)
        return false;
    // With another name, only a known creation date and the full comparison count. With a date of
    // 0, a file called differently is never accepted.
    return hasSameName || (created != 0 && isCopyOf(given.contents, ours.contents));
}

// Prefers a file with the same name, because several catalogs can be made in the same second.
static QString findDamagedFile(const StoredCatalog &given, const QString &name)
{
    QString renamed;
    std::vector<quint32> folders = {0};
    for (const dbCatFolderRecord &folder : CatalogFolders::singleton().all())
        folders.push_back(folder.id);
    // Folder 0, the database folder itself, comes first. The search goes on after a renamed match,
    // so a file with the same name in the last folder still wins over a renamed one in the first.
    for (const quint32 folder : folders) {
        const QString place = lsGetCatFolderPath(folder);
        for (const QString &file : place.isNull() ? QStringList() : feFileNames(place)) {
            const QString path = place + '/' + file;
            if (file.startsWith('.') || !isDamagedVersionOf(given, path, file == name))
                continue;
            if (file == name)
                return path;
            renamed = path;
        }
    }
    return renamed;
}

// On an error, `given` stays as it was. A general failure is reported as DamagedChain; other
// errors are passed on unchanged.
Result examineGivenCatalog(const QString &path, GivenCatalog *given)
{
    StoredCatalog file;
    if (const int error = readStoredCatalog(path, false, &file))
        return error == Result::Failed ? int(Result::DamagedChain) : error;
    *given = {.modified = file.contents.block.mCatalogModified};
    for (const CatalogRef &catalog : CatalogList::singleton().all()) {
        StoredCatalog ours;
        // An older copy doesn't end the search, because a later catalog in the list may be the
        // same version. If catalog A is older and B is identical, `known` is first A, then B.
        // After that, nothing replaces B.
        if (given->isSameVersion || !isCopyOf(file.contents, catalog->contents()))
            continue;
        const int error = readStoredCatalog(catalog->path(), false, &ours);
        // A listed catalog whose file can't be reached doesn't count as known. One that is damaged
        // or has a newer format does, but never as the same version, since its contents couldn't
        // be compared.
        if (error && !isDamage(error) && error != Result::NewerVersion)
            continue;
        given->known = catalog;
        given->isSameVersion =
            !error && ours.headerBytes == file.headerBytes && ours.saveMark == file.saveMark;
    }
    // Reading the files in all folders takes long, so this happens only if the list has no match.
    if (!given->known)
        given->damagedFile = findDamagedFile(file, path.sliced(path.lastIndexOf('/') + 1));
    return Result::Ok;
}

bool hasDamagedFile(const Catalog &catalog)
{
    StoredCatalog file;
    const QString path = catalog.path();
    // If mayAskFor() says no, the file isn't read and counts as undamaged.
    return platform::mayAskFor(fileSystemPath(path)) && isDamage(readSettledCatalog(path, true, &file));
}

// Takes the thumbnails that the backup has of the same files. Different ones hardly ever have the same size.
// The next update makes those that are missing.
static int takeThumbnails(const ItemData &backup, const QString &file, NewCatalog &catalog)
{
    // Changes `catalog` in place. After an error it may be half done, with some flags still
    // switched, so the caller must discard it.
    ItemData &data = catalog.data;
    MovedItems moved(backup, data);
    std::vector<quint64> found;
    for (quint64 i = 0; i < data.count(); ++i) {
        const ItemRecord &item = *data.recordAt(i);
        const quint64 before = catalog.blocks->count();
        // The item may have had another ID when the backup was made, and the backup's blocks are
        // stored under that one.
        const quint32 inBackup = item.flags & ItemFlag::HasBlocks ? moved.formerly(item.id) : 0;
        for (const quint32 type : {BlockType::Thumbnail, BlockType::AudioPreview}) {
            const BLOBReaderRef::Entry block = findBlock(backup, inBackup, type);
            // The length serves as the test for equality: a thumbnail of 5000 bytes isn't taken
            // for an item that expects 5200.
            if (block.length == 0 || block.length != findBlock(data, item.id, type).length)
                continue;
            if (const int error = catalog.blocks->takeOver(item.id, block, backup.blocks, file))
                return error;
        }
        // Notes the item once, even if both its thumbnail and its audio preview were taken over.
        if (catalog.blocks->count() > before)
            found.push_back(i);
    }
    // Switches instead of setting, so that the second call undoes the first. Both calls need the
    // same list of items. After the first error, nothing more is written.
    const auto switchFlagOfFound = [&] {
        int error = 0;
        for (const quint64 i : found) {
            ItemRecord item = *data.recordAt(i);
            item.flags ^= ItemFlag::HasBlocks;
            error = error ? error : memSetItem(data.items, i, &item);
        }
        return error;
    };
    int error = switchFlagOfFound(); // so that forgetBlocks() leaves them alone
    if (!error)
        error = forgetBlocks(data);
    return error ? error : switchFlagOfFound();
}

Result restoreKeptCatalog(const QString &backup)
{
    QString keptFile;
    const std::optional<KeptEdits> kept = lastKeptOf(backup, &keptFile);
    // Without the kept items there is nothing to put in place of the backup's older ones.
    if (!kept || !kept->now.itemsLoaded)
        return Result::NotFound;
    CatalogRef catalog;
    ItemData items;
    if (const int error = CatalogStorage::open(backup, 0, &catalog))
        return error;
    // The position after the last slash splits the path: for "/db/a" it is 4, which gives the name
    // "a" and the folder "/db/".
    const qsizetype name = backup.lastIndexOf('/') + 1;
    catalog->setPlace(0, backup.sliced(name), backup);
    if (const int error = catalog->load(&items))
        return error;
    // If others have saved it since, only the unsaved edits can be merged.
    if (!CatalogStorage::isSameAs(*catalog, kept->now)
        || catalog->block().mCatalogModified > kept->before.block.mCatalogModified)
        return Result::ChangedMeanwhile;
    // Records and fields come from the kept state, while new blocks go to a store in the backup's
    // folder. The store can be null, which is checked before anything uses it.
    NewCatalog restored = {kept->now.block, kept->now.fields, kept->now.data,
        BLOBWriterRef::dbBlockStoreOpen(backup.first(name), kept->now.block.mCatalogIs64), true};
    if (const int error = restored.blocks ? takeThumbnails(items, backup, restored) : int(Result::NoStorage))
        return error;
    // Carries over from the current contents what adopt() keeps, as the kept state was taken
    // before the backup got its place.
    const auto keepPlace = [](const CatalogContents &old, CatalogContents &fresh) {
        adopt(old, &fresh);
        return Result();
    };
    const Result result = CatalogStorage::replace(catalog, restored, keepPlace);
    // A Result is false on success. If replacing failed, the kept file remains for another try. If
    // only deleting it fails, that is logged and the restored catalog still counts as a success.
    if (!result)
        feDeleteFileAtPath(keptFile).logFailure("deleting kept changes that are saved now");
    return result;
}
