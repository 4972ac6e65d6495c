/*
 * Splits a Mac path into volume and folder names, and writes these to a catalog.
 */
#include "importers/values/listedfolder.h"

#include "cataloging/listings/listedcatalog.h"
#include "core/desktop/fileinfo.h"

MacFolder MacFolder::of(const QString &path)
{
    MacFolder folder{{}, path.split('/', Qt::SkipEmptyParts)};
    // "/Volumes" alone has one name and remains a folder of the startup disk. "/Volumes/Disk"
    // leaves no names, which means the whole volume.
    const bool isMounted = path.startsWith(u"/Volumes/", Qt::CaseInsensitive) && folder.names.size() > 1;
    if (isMounted) {
        folder.volume = folder.names[1];
        folder.names.remove(0, 2);
    }
    return folder;
}

void setListedFolder(ListedCatalog &catalog, const MacFolder &folder)
{
    catalog.setText(CatalogField::VolumeName, folder.volume.isNull() ? feGetVolumeName("/") : folder.volume);
    if (folder.names.isEmpty())
        return;
    // Names are converted one by one, before colons separate them.
    QStringList names = folder.names;
    for (QString &name : names)
        name = feCopyDisplayName(name);
    catalog.setText(CatalogField::FolderPath, names.join(':'));
    catalog.block().mMoreFlags |= CatalogFlag::FolderCatalog;
}
