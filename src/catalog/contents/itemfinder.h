#pragma once

#include "catalog/contents/catalogcontents.h"
#include "catalog/contents/childrenindex.h"

#include <QHash>
#include <memory>
#include <optional>

// Finds the items of an earlier state of a catalog after somebody else has changed it. An item with the same
// ID, name and folder is found first, then one with the same name in the place where the folder is now, and
// last one that was renamed or moved.
class ItemFinder {
public:
    // Set `updated` if the catalog was made again from its volume. The old IDs mean nothing then, so items
    // are found only by their path.
    ItemFinder(const ItemData &before, const ItemData &now, bool updated);

    quint32 find(quint32 item); // returns its current ID, or 0 if it's gone
    // The same, but also finds files and folders that were renamed or moved on the volume before the update.
    // This must be the only new item with the same dates and size, and either its name or its folder must be
    // the same. The folder itself may have been renamed or moved, too. Files that were also edited are
    // recognized by what an edit of their metadata doesn't change.
    quint32 findOnVolume(quint32 item);

private:
    struct Likeness {
        quint32 hash; // of its dates and size
        quint32 item;
        auto operator<=>(const Likeness &) const = default;
    };

    QByteArray nameIn(const ItemData &data, quint32 item) const;
    quint32 look(quint32 item);
    quint32 lookOnVolume(quint32 item);
    quint32 findByName(quint32 folder, const QByteArray &name);
    quint32 findRenumbered(quint32 item);
    quint32 findUnedited(quint32 item, const ItemRecord &before);
    std::vector<quint32> newItemsLike(const ItemRecord &before);
    QByteArrayList lastingFacts(const ItemData &data, quint32 item) const;
    std::vector<quint32> newFilesWith(const QByteArray &lastingFact);
    ItemFinder &backwards();
    const std::vector<Likeness> &likenesses();

    const ItemData m_before;
    const ItemData m_now;
    const ChildrenIndex m_children; // of `now`
    bool m_updated;
    QHash<quint32, quint32> m_found, m_foundOnVolume;
    QHash<quint32, QHash<QByteArray, quint32>> m_names; // names in the folders that were searched so far
    std::optional<QHash<quint32, quint32>> m_renumbered; // by their old IDs
    // Hashes of all current items; filled when the first item isn't in its old place.
    std::vector<Likeness> m_likenesses;
    std::optional<QMultiHash<QByteArray, quint32>> m_edited; // new or changed files by each lasting fact
    std::unique_ptr<ItemFinder> m_backwards;
};
