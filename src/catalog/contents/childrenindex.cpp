#include "catalog/contents/childrenindex.h"

#include "catalog/records/itemrecord.h"

#include <algorithm>
#include <limits>

namespace {
// Special values for indexes in the list of items.
constexpr quint32 top = std::numeric_limits<quint32>::max();
constexpr quint32 nowhere = top - 1;

quint32 idAt(const dynArray &items, quint32 place)
{
    return place == top ? 0 : memGetItemID(items, place);
}

std::vector<quint32> findParents(const dynArray &items)
{
    std::vector<quint32> parents;
    parents.reserve(memGetItemCount(items));
    quint32 lastID = 0, lastPlace = top;
    memWalkDynArray(items, [&](quint64, const void *item) {
        const quint32 id = static_cast<const ItemRecord *>(item)->parent;
        if (id != lastID) { // most items have the same folder as the one before
            quint64 place = 0;
            const bool found = id == 0 || memGetItemIndexFromID(items, id, &place) == 0;
            const bool isFolder = id == 0 || (found && memItem<ItemRecord>(items, place)->isFolder());
            lastID = id;
            lastPlace = !isFolder ? nowhere : id == 0 ? top : quint32(place);
        }
        parents.push_back(lastPlace);
        return true;
    });
    return parents;
}

// Follows the parents of every item to the top, and finds items that don't get there.
class Reach {
public:
    explicit Reach(const std::vector<quint32> &parents)
        : m_parents(parents)
        , m_state(parents.size(), Unknown)
    {
    }

    // Returns the item above `item` that must be shown at the top, or `top` if the parents lead there.
    quint32 strayOnTheWay(quint32 item)
    {
        quint32 last = item;
        quint32 place = item;
        while (place < nowhere && m_state[place] == Unknown) {
            m_state[place] = OnTheWay;
            last = place;
            place = m_parents[place];
        }
        // A damaged catalog can make a folder its own ancestor. Cut the loop at the last item.
        const bool reached = place == top || (place != nowhere && m_state[place] == Reached);
        for (place = item; place < nowhere && m_state[place] == OnTheWay; place = m_parents[place])
            m_state[place] = Reached;
        return reached ? top : last;
    }

private:
    enum State : quint8 { Unknown, OnTheWay, Reached };

    const std::vector<quint32> &m_parents;
    std::vector<State> m_state;
};
}

ChildrenIndex::ChildrenIndex(const dynArray &items)
{
    std::vector<quint32> parents = findParents(items);
    Reach reach(parents);
    std::vector<quint32> strays;
    for (quint32 i = 0; i < parents.size(); ++i) {
        const quint32 stray = reach.strayOnTheWay(i);
        if (stray != top)
            strays.push_back(stray);
    }
    for (quint32 place : strays) {
        parents[place] = top;
        m_strays.push_back(idAt(items, place));
    }
    std::sort(m_strays.begin(), m_strays.end());
    sortIntoFolders(items, parents);
}

void ChildrenIndex::sortIntoFolders(const dynArray &items, const std::vector<quint32> &parents)
{
    // Counting sort: count the children of each folder, find out where each folder's list starts, then fill
    // the lists.
    std::vector<quint32> ids;
    ids.reserve(parents.size());
    memWalkDynArray(items, [&](quint64, const void *item) {
        ids.push_back(static_cast<const ItemRecord *>(item)->id);
        return true;
    });
    const auto slot = [](quint32 parent) { return parent == top ? 0 : size_t(parent) + 1; };
    std::vector<quint32> next(parents.size() + 1, 0);
    for (quint32 parent : parents)
        ++next[slot(parent)];
    quint32 first = 0;
    for (size_t i = 0; i < next.size(); ++i) {
        const quint32 count = next[i];
        if (count > 0)
            m_folders.push_back({i == 0 ? 0 : ids[i - 1], first});
        next[i] = first;
        first += count;
    }
    m_folders.push_back({top, first});
    m_folders.shrink_to_fit();
    m_children.resize(parents.size());
    for (size_t i = 0; i < parents.size(); ++i)
        m_children[next[slot(parents[i])]++] = ids[i];
}

std::span<const quint32> ChildrenIndex::children(quint32 folder) const
{
    const auto before = [](const Folder &entry, quint32 id) { return entry.id < id; };
    const auto found = std::lower_bound(m_folders.begin(), m_folders.end() - 1, folder, before);
    if (found == m_folders.end() - 1 || found->id != folder)
        return {};
    return {m_children.data() + found->first, m_children.data() + (found + 1)->first};
}

quint32 ChildrenIndex::parent(quint32 item, quint32 recordedParent) const
{
    return std::binary_search(m_strays.begin(), m_strays.end(), item) ? 0 : recordedParent;
}
