#pragma once

#include "catalog/items/itemref.h"
#include "catalog/storage/token.h"

#include <QHash>

// A list of items that finds them by identityOf(). One question walks the list; when many come, as with a
// batch of changed items, a table is made.
class IndexedItems {
public:
    const ItemList &items() const { return m_items; }
    int count() const { return int(m_items.size()); }
    int indexOf(const pmrToken &identity) const; // -1 when it is not there

    void assign(ItemList items);
    void insert(int place, const ItemRef &item);
    void append(const ItemList &items);
    void removeAt(int place);

private:
    int searchAround(int place, const pmrToken &identity) const;

    ItemList m_items;
    mutable QHash<pmrToken, int> m_places; // where each was last seen; others may have come and gone since
    mutable int m_walks = 0;
};
