/*
 * Finds the path to show for an item by joining its name to the path of its folder, which is kept
 * between calls. The folder state must be brought up to date before a name is added to it. Items
 * that aren't real catalog items bypass this and give their own full path.
 */
#include "export/lists/listpaths.h"

#include "catalog/items/realitem.h"

QString ListPaths::of(const VextalItem &item)
{
    const RealItem real(item);
    if (!real.isItem())
        return item.fullItemPath();
    const ItemReader reader(real.catID, real.catItemID);
    enterFolderOf(reader);
    const QString path = m_start.isNull() ? QString() : onDisk(reader);
    return path.isNull() ? m_folderInCatalog + shownIn(reader.snapshot(), reader.name()) : path;
}

void ListPaths::enterFolderOf(const ItemReader &item)
{
    const quint32 catalog = item.snapshot().block().mCatID, folder = item.parent();
    const bool isSameCatalog = catalog == m_catalog;
    if (isSameCatalog && folder == m_folder)
        return;
    if (!isSameCatalog)
        m_start = catalogStartPath(catalog);
    m_catalog = catalog;
    m_folder = folder;
    // Cutting the item's own name off its path leaves the folder's path with the divider at its
    // end, ready for the names of its other items.
    m_folderInCatalog = pathInCatalog(item, m_divider, true, m_withCatalogName).chopped(item.name().size());
    if (!m_withCatalogName)
        m_folderInCatalog.prepend(m_divider);
    m_folderOnDisk = m_start;
    // Folder 0 is the top of the catalog, for which the start path is already right.
    if (folder != 0 && !m_start.isNull())
        m_folderOnDisk = dbGetCatalogItemPath(catalog, folder);
}

QString ListPaths::onDisk(const ItemReader &item) const
{
    const bool needsOwnWay = item.snapshot().isAudioCD() || item.hasFlag(ItemFlag::Archive);
    return needsOwnWay ? dbGetCatalogItemPath(m_catalog, item.id())
                       : pathInFolder(m_folderOnDisk, item.nameOnDisk());
}

// Writes names the same way as pathInCatalog().
QString ListPaths::shownIn(const CatalogSnapshot &catalog, const QString &name) const
{
    return m_divider == ':' ? catalog.storedName(name) : name;
}
