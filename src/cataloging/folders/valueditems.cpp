/*
 * Looks for valued items, in the whole catalog or below certain items, with contain() as the test.
 */
#include "cataloging/folders/valueditems.h"

#include <algorithm>

bool ValuedItems::exist() const
{
    // An album is enough. Otherwise the walk ends at the first match, when the function returns
    // false.
    bool found = !m_inAlbums.isEmpty();
    memWalkDynArray(m_catalog.data().items, [&](quint64, const void *item) {
        found = found || contain(*static_cast<const ItemRecord *>(item));
        return !found;
    });
    return found;
}

std::vector<const ItemRecord *> ValuedItems::among(const std::vector<quint32> &items) const
{
    std::vector<const ItemRecord *> found;
    const auto look = [&](quint32 item) {
        const ItemRecord *record = m_catalog.data().record(item);
        if (contain(*record))
            found.push_back(record);
    };
    // An item that is listed together with its folder is found twice.
    for (const quint32 item : items) {
        look(item);
        std::ranges::for_each(m_catalog.descendants(item), look);
    }
    return found;
}
