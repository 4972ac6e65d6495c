#pragma once

#include "catalog/contents/identity.h"
#include "catalog/versions/moveditems.h"

#include <QSet>

class Progress;

// The items of a catalog that are in albums. With `progress`, call it on a background thread, because it asks
// the main thread.
QSet<quint32> itemsInAlbums(quint32 catalog);
QSet<quint32> itemsInAlbums(quint32 catalog, const Progress &progress);

// What people would miss if it were removed from the catalog: items with a label, a comment or an own name,
// and those in albums.
class ValuedItems {
public:
    ValuedItems(const ItemData &items, const QSet<quint32> &inAlbums)
        : m_items(items)
        , m_inAlbums(inAlbums)
    {
    }
    bool contain(const ItemRecord &item) const { return item.isAnnotated() || m_inAlbums.contains(item.id); }
    bool exist() const { return existBeyond({}); }
    bool existBeyond(const std::vector<bool> &known) const { return countBeyond(known) > 0; }
    quint64 countBeyond(const std::vector<bool> &known) const; // items that aren't marked there by their IDs
    // Finds an item after an update. Returns its new ID, or 0 if it's gone.
    using Find = std::function<quint32(quint32 item)>;
    // Those that are gone after an update. Leaves out files that were replaced by others with the same size
    // and dates, because LostAndFound couldn't tell them apart.
    std::vector<quint32> missingIn(const ItemData &now, const Find &find) const;
    // Those whose files may be in another catalog now: new ones have taken their names, or nobody knows where
    // they are. But most of them were just replaced while people saved them. Returns what they are now.
    QHash<quint32, quint32> replacedIn(const ItemData &now, const Find &find) const;

private:
    const ItemData &m_items;
    const QSet<quint32> m_inAlbums;
};

// Whether an edited file is another one, and the old one may still be somewhere. Most programs save like that.
bool areDifferentFiles(const Identity &before, const Identity &now);

// Items that people would miss, and whose files may still be somewhere. So people are asked before these
// items are removed from the catalog, together with their comments and labels, and from albums.
struct MissedItems {
    // An empty folder on the disk can mean two things: people emptied it, or a sync client is still filling
    // it.
    std::vector<quint32> emptyFolders;
    // Files that may have been renamed, but several new ones look the same.
    std::vector<quint32> unclearFiles;
};
