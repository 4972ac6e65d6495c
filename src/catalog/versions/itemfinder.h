#pragma once

#include "catalog/versions/comparedversion.h"

// Finds the items of an earlier state of a catalog after somebody else has changed it. An item with the same
// ID, name and folder is found first, then one with the same name in the place where the folder is now, and
// last one that was renamed or moved. MovedItems also finds what people renamed or moved on the volume.
class ItemFinder {
public:
    // Set `updated` if the catalog was made again from its volume. The old IDs mean nothing then, so items
    // are found only by their path.
    ItemFinder(const ItemData &before, const ItemData &now, bool updated);

    quint32 find(quint32 item); // returns its current ID, or 0 if it's gone

private:
    quint32 look(quint32 item);
    quint32 findRenumbered(quint32 item);

    const ItemData m_data; // of now
    ComparedVersion m_before, m_now;
    const bool m_updated;
    QHash<quint32, quint32> m_found;
    std::optional<QHash<quint32, quint32>> m_renumbered; // by their old IDs
};
