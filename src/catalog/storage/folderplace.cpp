#include "catalog/storage/folderplace.h"

#include "catalog/storage/catalogfolders.h"
#include "core/files/fileengine.h"

#include <cerrno>

namespace {
// Neither volumes nor the numbers of their files are unique for long; the day of birth helps.
bool isSameFolder(const platform::FileId &a, const platform::FileId &b)
{
    return a.inode != 0 && a.sameFile(b) && (a.birth == b.birth || a.birth == 0 || b.birth == 0);
}

bool hasFile(const QString &path, quint64 inode)
{
    platform::FileId file;
    return inode != 0 && platform::fileId(fileSystemPath(path), &file) == 0 && file.inode == inode;
}

// Mounted again, a volume can have another number. What lies in the folder then tells; where we know of
// nothing, nothing can be lost.
bool holdsWhatWeKnow(quint32 folder, const QString &path)
{
    const std::vector<CatalogRef> catalogs = CatalogList::singleton().inFolder(folder);
    const std::vector<quint32> folders = CatalogFolders::singleton().inFolder(folder);
    if (catalogs.empty() && folders.empty())
        return true;
    for (const CatalogRef &catalog : catalogs) {
        if (hasFile(path + '/' + lsGetCatFileNameCFString(catalog->id()), catalog->file().inode))
            return true;
    }
    for (quint32 id : folders) {
        const std::optional<dbCatFolderRecord> known = CatalogFolders::singleton().find(id);
        if (known && !known->isAlias && hasFile(path + '/' + known->name, known->file.inode))
            return true;
    }
    return false;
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

// What stands at the path of a folder that belongs to another one of the database.
FolderPlace placeOfMissing(const dbCatFolderRecord &folder, int error)
{
    const bool missing = error == 0 || error == ENOENT || error == ENOTDIR;
    return missing && placeOf(folder.parent) == FolderPlace::There ? FolderPlace::Gone : FolderPlace::Away;
}
}

FolderPlace placeOf(quint32 folder)
{
    const std::optional<dbCatFolderRecord> record = CatalogFolders::singleton().find(folder);
    const bool standsAlone = !record || record->isAlias; // the database folder, or behind a link
    if (folder != 0 && !record)
        return FolderPlace::Gone;
    const QString path = lsGetCatFolderPath(folder);
    const QByteArray bytes = fileSystemPath(path);
    if (bytes.isNull())
        return FolderPlace::Away;

    platform::FileId now;
    const int error = platform::fileId(bytes, &now, true);
    if (error || !now.isFolder())
        return standsAlone ? FolderPlace::Away : placeOfMissing(*record, error);
    const platform::FileId known = record ? record->file : CatalogFolders::singleton().databaseFile();
    if (isSameFolder(now, known))
        return FolderPlace::There;
    const bool replacedByPeople = !standsAlone && (known.device == now.device || known.device == 0);
    if (!replacedByPeople && !holdsWhatWeKnow(folder, path))
        return FolderPlace::Away;
    remember(folder, path, now);
    return FolderPlace::There;
}
