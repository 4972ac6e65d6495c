#pragma once

#include "catalog/items/vextalitem.h"

#include <QHash>

// A row for each of some items, for finding them again after a change. While no item was made anew their
// addresses tell them apart, which spares a look into each of a million; else their tokens do.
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
    int rowOf(const VextalItem *item) const // -1 when it is not in here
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
