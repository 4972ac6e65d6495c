/*
 * Turns items into text keys that can be compared across catalogs. folderOf() takes a folder's key
 * from m_folders or works it out once, and of() appends a slash and the file's name.
 */
#include "catalog/items/fileplaces.h"

#include "catalog/entries/itempaths.h"
#include "catalog/items/realitem.h"
#include "core/files/fileengine.h"
#include "platform/files/files.h"

#include <QFileInfo>

static QString placeOfFolder(const QString &path)
{
    platform::FileId folder;
    const int error = platform::fileId(fileSystemPath(path), &folder, true);
    // Device 5 and inode 812 give "5:812", whichever path led there. A folder that can't be
    // examined keeps its path as the key.
    return error ? path : QString("%1:%2").arg(folder.device).arg(folder.inode);
}

static QString placeOfFolderAround(const ItemReader &item)
{
    const quint32 catalog = item.snapshot().block().mCatID, folder = item.parent();
    const QString path = itemAttribute(item, ItemAttribute::InsideArchive) ? QString()
        : folder ? dbGetCatalogItemPath(catalog, folder)
                 : catalogStartPath(catalog);
    // Without a path, folder 40 of catalog 3 becomes "3 40", which can't equal a key made of
    // device and inode.
    return path.isNull() ? QString("%1 %2").arg(catalog).arg(folder) : placeOfFolder(path);
}

QString FilePlaces::folderOf(const VextalItem &item)
{
    const RealItem real(item);
    if (!real.isItem())
        return placeOfFolder(QFileInfo(item.currentPath(false)).path());
    const ItemReader file(real.catID, real.catItemID);
    const std::pair folder(real.catID, file.parent());
    auto known = m_folders.constFind(folder);
    if (known == m_folders.cend())
        known = m_folders.insert(folder, placeOfFolderAround(file));
    return *known;
}

QString FilePlaces::of(const VextalItem &item)
{
    const QString name =
        RealItem(item).isItem() ? item.fileName() : QFileInfo(item.currentPath(false)).fileName();
    return folderOf(item) + '/' + name;
}
