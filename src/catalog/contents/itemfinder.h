#pragma once

#include "catalog/contents/catalogcontents.h"
#include "catalog/contents/childrenindex.h"

#include <QHash>

// Finds items of a catalogue as it was in what somebody else has made of it: under the same ID when name and
// folder are the same, else by name in the folder where they must be now, else as an item that was renamed or
// moved there.
class ItemFinder {
public:
    // `updated`: the catalogue was made anew from its volume, and no ID means anything any more: an item is
    // then known by its path on that volume alone.
    ItemFinder(const ItemData &before, const ItemData &now, bool updated);

    quint32 find(quint32 item); // its ID now, 0 when it is gone

private:
    QByteArray nameIn(const ItemData &data, quint32 item) const;
    quint32 look(quint32 item);
    quint32 findByName(quint32 folder, const QByteArray &name);
    quint32 findRenumbered(quint32 item);

    const ItemData m_before;
    const ItemData m_now;
    const ChildrenIndex m_children; // now
    bool m_updated;
    QHash<quint32, quint32> m_found;
    QHash<quint32, QHash<QByteArray, quint32>> m_names; // of the folders that were searched
    std::optional<QHash<quint32, quint32>> m_renumbered; // by the ID they had
};
