#pragma once

#include "catalog/contents/catalogcontents.h"
#include "catalog/contents/childrenindex.h"

#include <QHash>
#include <memory>
#include <optional>

// Finds items of a catalog as it was in what somebody else has made of it: under the same ID when name and
// folder are the same, else by name in the folder where they must be now, else as an item that was renamed or
// moved there.
class ItemFinder {
public:
    // `updated`: the catalog was made anew from its volume, and no ID means anything any more: an item is
    // then known by its path on that volume alone.
    ItemFinder(const ItemData &before, const ItemData &now, bool updated);

    quint32 find(quint32 item); // its ID now, 0 when it is gone
    // The same, also for what was renamed or moved on its volume before the update: the only item of the same
    // dates and size, and of the same name or folder, that lies where nothing lay before. The folder may have
    // been renamed or moved as well.
    quint32 findOnVolume(quint32 item);

private:
    struct Likeness {
        quint32 hash; // of dates and size
        quint32 item;
        auto operator<=>(const Likeness &) const = default;
    };

    QByteArray nameIn(const ItemData &data, quint32 item) const;
    quint32 look(quint32 item);
    quint32 lookOnVolume(quint32 item);
    quint32 findByName(quint32 folder, const QByteArray &name);
    quint32 findRenumbered(quint32 item);
    std::vector<quint32> newItemsLike(const ItemRecord &before);

    const ItemData m_before;
    const ItemData m_now;
    const ChildrenIndex m_children; // now
    bool m_updated;
    QHash<quint32, quint32> m_found, m_foundOnVolume;
    QHash<quint32, QHash<QByteArray, quint32>> m_names; // of the folders that were searched
    std::optional<QHash<quint32, quint32>> m_renumbered; // by the ID they had
    std::vector<Likeness> m_likenesses; // of all items now, once something was not where it had been
    std::unique_ptr<ItemFinder> m_backwards;
};
