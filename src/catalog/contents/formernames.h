#pragma once

#include "catalog/contents/catalogcontents.h"

// What some items were called before the catalog's last update. Albums are saved just after the catalog, so
// if the program crashes in between, their files still have the old names and IDs. With this, which is saved
// together with the catalog's new items, albums find them all the same.
class FormerNames {
public:
    FormerNames() = default;
    explicit FormerNames(const CatalogFields &fields);

    void add(quint32 formerID, const QByteArray &formerName, quint32 item); // names on the disk, in UTF-8
    void storeIn(CatalogFields &fields) const; // replaces those of earlier updates

    bool isEmpty() const { return m_items.isEmpty(); }
    quint32 find(quint32 formerID, const QByteArray &formerName) const; // returns the item, or 0

private:
    QMap<std::pair<quint32, QByteArray>, quint32> m_items;
};
