#pragma once

#include "catalog/entries/itempaths.h"
#include "catalog/storage/snapshot.h"

class VextalItem;

// Where the items of a list lie: on the disk while their volume is mounted, else in their catalogue. Whether
// it is mounted is looked up once for each catalogue, and the way to a folder once for all that follows each
// other in it. Needs a ManyItemReads.
class ListPaths {
public:
    // Paths in catalogues begin with the catalogue's name, or with the divider.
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
    quint32 m_catalog = 0, m_folder = 0; // where the last item was; no catalogue has the ID 0
    QString m_start; // of the catalogue on its volume; null: not mounted
    QString m_folderOnDisk, m_folderInCatalog;
};
