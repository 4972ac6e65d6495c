#include "catalog/items/filefinder.h"

#include "catalog/entries/itempaths.h"
#include "catalog/hooks/volumes.h"
#include "catalog/items/vextalitem.h"

bool FileFinder::bringMedium(quint32 catalog)
{
    if (!m_media.contains(catalog)) {
        const auto volumes = ask<Volumes>();
        m_media.insert(
            catalog, !volumes->mountedPath(catalog).isNull() || !volumes->pleaseInsert(catalog).isNull());
    }
    return m_media.value(catalog);
}

QString FileFinder::path(const VextalItem &item)
{
    const pmrToken real = item.realToken();
    if (real.theClass != ItemClass::Item)
        return item.currentPath(false);
    if (!bringMedium(real.catID))
        return {};
    const QString path = dbGetCatalogItemPath(real.catID, real.catItemID, PathOption::MountDiskImages);
    return item.isMetaCatalogItem() ? firstFrameOfSequence(path) : path;
}
