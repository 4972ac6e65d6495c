#pragma once

#include "catalog/contents/catalogcontents.h"

#include <QHash>
#include <QStringList>

// The items that this program has edited and saved since it last read the catalog. On shares without working
// locks, another computer can save at the same time and overwrite these edits with the old values.
class SavedEdits {
public:
    void add(const CatalogContents &before, const CatalogContents &saved);
    // Returns the names of items that have their old values again, then forgets all edits.
    QStringList takeReplaced(const CatalogContents &found);

private:
    struct Edit {
        size_t before = 0; // hash of all values
        size_t saved = 0;
    };
    QHash<quint32, Edit> m_edits; // by item ID
};
