#include "catalog/storage/folderplace.h"

#include "catalog/fileformat/storedcatalog.h"
#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/catalogstorage.h"
#include "core/files/fileengine.h"

#include <algorithm>
#include <cerrno>

bool isSameFolder(const platform::FileId &a, const platform::FileId &b)
{
    return a.inode != 0 && a.sameFile(b) && (a.birth == b.birth || a.birth == 0 || b.birth == 0);
}

namespace {
bool holdsCatalog(const QString &folder, const Catalog &catalog)
{
    const QString path = folder + '/' + lsGetCatFileNameCFString(catalog.id());
    const quint64 known = catalog.file().inode;
    platform::FileId file;
    StoredCatalog found;
    return known != 0 && platform::fileId(fileSystemPath(path), &file) == 0
        && (file.inode == known
            || (readStoredCatalog(path, false, &found) == 0
                && CatalogStorage::isSameAs(catalog, found.contents)));
}

// A volume can get another device number when it's mounted again, and some file systems renumber their files
// at any time. So check whether the folder contains what we know.
bool holdsWhatWeKnow(quint32 folder, const QString &path)
{
    const auto holds = [&](const CatalogRef &catalog) { return holdsCatalog(path, *catalog); };
    const auto holdsFolder = [&](quint32 id) {
        const std::optional<dbCatFolderRecord> known = CatalogFolders::singleton().find(id);
        platform::FileId file;
        return known && !known->isAlias
            && platform::fileId(fileSystemPath(path + '/' + known->name), &file) == 0
            && (file.inode == known->file.inode || holdsWhatWeKnow(id, path + '/' + known->name));
    };
    return std::ranges::any_of(CatalogList::singleton().inFolder(folder), holds)
        || std::ranges::any_of(CatalogFolders::singleton().inFolder(folder), holdsFolder);
}

// If nothing was ever saved in this folder, nothing can be lost. But new catalogs must not be saved there
// while the volume is away.
bool isKnownToHoldNothing(quint32 folder, bool isSameVolume)
{
    const std::vector<CatalogRef> catalogs = CatalogList::singleton().inFolder(folder);
    const auto isSaved = [](const CatalogRef &catalog) { return catalog->file().inode != 0; };
    const auto holdsNothing = [=](quint32 id) { return isSameVolume && isKnownToHoldNothing(id, true); };
    return std::ranges::all_of(CatalogFolders::singleton().inFolder(folder), holdsNothing)
        && std::ranges::none_of(catalogs, isSaved) && (catalogs.empty() || isSameVolume);
}

void remember(quint32 folder, const QString &path, const platform::FileId &file)
{
    CatalogFolders &folders = CatalogFolders::singleton();
    if (folder == 0)
        folders.setDatabase(path, file);
    folders.edit(folder, [&](dbCatFolderRecord &record) {
        record.file = file;
        record.needsSync = true;
    });
}

// For a folder that isn't where it should be, but whose parent is part of the database.
FolderPlace placeOfMissing(const dbCatFolderRecord &folder, int error)
{
    const bool missing = error == 0 || error == ENOENT || error == ENOTDIR;
    return missing && placeOf(folder.parent) == FolderPlace::There ? FolderPlace::Gone : FolderPlace::Away;
}
}

FolderPlace placeOf(quint32 folder)
{
    const std::optional<dbCatFolderRecord> record = CatalogFolders::singleton().find(folder);
    // True for the database folder and for targets of links.
    const bool standsAlone = !record || record->isAlias;
    if (folder != 0 && !record)
        return FolderPlace::Gone;
    const QString path = lsGetCatFolderPath(folder);
    const QByteArray bytes = fileSystemPath(path);
    if (bytes.isNull())
        return FolderPlace::Away;

    platform::FileId now;
    const int error = platform::fileId(bytes, &now, true);
    // People may open another database while this thread waits for the server of the old one.
    const auto isOutdated = [&] { return lsGetCatFolderPath(folder) != path; };
    if (isOutdated())
        return FolderPlace::Away;
    if (error || !now.isFolder())
        return standsAlone ? FolderPlace::Away : placeOfMissing(*record, error);
    const platform::FileId known = record ? record->file : CatalogFolders::singleton().databaseFile();
    if (isSameFolder(now, known))
        return FolderPlace::There;
    const bool replacedByPeople = !standsAlone && (known.device == now.device || known.device == 0);
    if (!replacedByPeople && !isKnownToHoldNothing(folder, known.device == now.device)
        && !holdsWhatWeKnow(folder, path))
        return FolderPlace::Away;
    if (isOutdated())
        return FolderPlace::Away;
    remember(folder, path, now);
    return FolderPlace::There;
}
