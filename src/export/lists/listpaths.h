#pragma once

#include "catalog/entries/itempaths.h"
#include "catalog/storage/snapshot.h"

class VextalItem;

// Finds the paths of listed items: on the disk if their volume is mounted, otherwise in their catalog. Checks
// only once per catalog whether it is mounted, and builds the path of a folder only once for consecutive
// items in it. Create a ManyItemReads first.
class ListPaths {
public:
    // Paths in catalogs begin with the name of the catalog or, without it, with the divider.
    ListPaths(QChar divider, bool withCatalogName)
        : m_divider(divider)
        , m_withCatalogName(withCatalogName)
    {
    }

    QString of(const VextalItem &item);

private:
    void enterFolderOf(const ItemReader &item);
    QString onDisk(const ItemReader &item) const;
    QString shownIn(const CatalogSnapshot &catalog, const QString &name) const;

    const QChar m_divider;
    const bool m_withCatalogName;
    quint32 m_catalog = 0, m_folder = 0; // of the last item; no catalog has the ID 0
    QString m_start; // the path of the catalog's top folder; null if it isn't mounted
    QString m_folderOnDisk, m_folderInCatalog;
};
