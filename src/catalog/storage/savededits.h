#pragma once

#include "catalog/contents/catalogcontents.h"

#include <QHash>
#include <QStringList>

// Which items this program has edited and saved since it last read the catalog. On shares that keep no locks,
// another computer can save at the same time and put the earlier values back.
class SavedEdits {
public:
    void add(const CatalogContents &before, const CatalogContents &saved);
    // The names of items that are again as they were before; forgets all edits.
    QStringList takeReplaced(const CatalogContents &found);

private:
    struct Edit {
        size_t before = 0; // a hash of all values
        size_t saved = 0;
    };
    QHash<quint32, Edit> m_edits; // by item ID
};
