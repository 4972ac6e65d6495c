#pragma once

#include "catalog/storage/snapshot.h"

#include <QSet>

// What people would miss if it were removed from the catalog: items with a label, a comment or an own name,
// and those in albums.
class ValuedItems {
public:
    ValuedItems(const CatalogSnapshot &catalog, const QSet<quint32> &inAlbums)
        : m_catalog(catalog)
        , m_inAlbums(inAlbums)
    {
    }
    bool contain(const ItemRecord &item) const { return item.isAnnotated() || m_inAlbums.contains(item.id); }
    bool exist() const;
    std::vector<const ItemRecord *> among(const std::vector<quint32> &items) const; // and inside them

private:
    const CatalogSnapshot &m_catalog;
    const QSet<quint32> m_inAlbums;
};
