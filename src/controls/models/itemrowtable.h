#pragma once

#include "catalog/items/vextalitem.h"

#include <QHash>

// Remembers the rows of some items, to find the items again after a change. As long as no item objects were
// replaced, it compares addresses, which is faster because it needn't look into a million items. Otherwise it
// compares tokens.
class ItemRowTable {
public:
    explicit ItemRowTable(bool areSameObjects = false)
        : m_areSameObjects(areSameObjects)
    {
    }

    qsizetype size() const { return m_byAddress.size() + m_byToken.size(); }
    void insert(const VextalItem *item, int row)
    {
        (m_areSameObjects ? m_byAddress[item] : m_byToken[item->token()]) = row;
    }
    int rowOf(const VextalItem *item) const // -1 if it isn't in the table
    {
        return m_areSameObjects ? m_byAddress.value(item, -1) : m_byToken.value(item->token(), -1);
    }
    bool contains(const VextalItem *item) const
    {
        return m_areSameObjects ? m_byAddress.contains(item) : m_byToken.contains(item->token());
    }

private:
    bool m_areSameObjects;
    QHash<const VextalItem *, int> m_byAddress;
    QHash<pmrToken, int> m_byToken;
};
