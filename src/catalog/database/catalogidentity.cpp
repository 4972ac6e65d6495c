#include "catalog/database/catalogidentity.h"

#include "catalog/fileformat/storedcatalog.h"
#include "catalog/storage/catalogstorage.h"
#include "catalog/storage/folderplace.h"
#include "core/files/fileengine.h"

#include <cerrno>

bool isCatalogFileGone(const Catalog &catalog)
{
    const QString path = catalog.path();
    platform::FileId file;
    const int error = path.isNull() ? ENOENT : platform::fileId(fileSystemPath(path), &file, true);
    if (error == ENOENT)
        return placeOf(catalog.block().mCatFolderID) != FolderPlace::Away;
    if (error || file.sameFile(catalog.file()))
        return false;
    CatalogRef other;
    return CatalogStorage::open(path, 0, &other) == 0
        && !isSameCatalog(other->contents(), catalog.contents());
}

CatalogRef syncFindCatFile(const Catalog &found)
{
    const CatalogContents contents = found.contents();
    std::vector<CatalogRef> candidates =
        CatalogList::singleton().allByUuid(QString::fromUtf8(contents.fields.value(CatalogField::Uuid)));
    if (const CatalogRef sameNode =
            CatalogList::singleton().findByFile(found.file().device, found.file().inode))
        candidates.insert(candidates.begin(), sameNode);
    for (const CatalogRef &candidate : candidates) {
        if (candidate->file().inode != 0 && isSameCatalog(candidate->contents(), contents)
            && isCatalogFileGone(*candidate))
            return candidate;
    }
    return nullptr;
}
