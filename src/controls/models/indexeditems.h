#pragma once

#include "catalog/items/itemref.h"
#include "catalog/storage/token.h"

#include <QHash>

// A list of items that finds them by identityOf(). Single searches go through the list. If there are many, as
// after a change of many items, it builds a hash table.
class IndexedItems {
public:
    ~IndexedItems();

    const ItemList &items() const { return m_items; }
    int count() const { return int(m_items.size()); }
    int indexOf(const pmrToken &identity) const; // -1 if it isn't in the list

    void assign(ItemList items);
    void insert(int place, const ItemRef &item);
    void append(const ItemList &items);
    void removeAt(int place);

private:
    int searchAround(int place, const pmrToken &identity) const;

    ItemList m_items;
    // Last known positions, which may be off because items were inserted or removed since.
    mutable QHash<pmrToken, int> m_places;
    mutable int m_walks = 0;
};
