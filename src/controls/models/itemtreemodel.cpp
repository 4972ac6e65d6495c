/*
 * Decides which objects stand for the same item, and whether two lists hold the very same objects.
 */
#include "controls/models/itemtreemodel.h"

#include "catalog/items/vextalitem.h"
#include "core/base/parallel.h"

#include <algorithm>

pmrToken identityOf(const VextalItem &item)
{
    const pmrToken real = item.realToken();
    return real.isNull() ? item.token() : real;
}

bool haveSameObjects(const ItemList &some, const ItemList &others)
{
    if (some.size() != others.size())
        return false;
    // Sorting makes the order irrelevant but still counts duplicates: a, a, b differs from a, b,
    // b.
    std::vector<const VextalItem *> addresses[2];
    runInParallel(2, [&](size_t which) {
        for (const ItemRef &item : which == 0 ? some : others)
            addresses[which].push_back(item.get());
        std::ranges::sort(addresses[which]);
    });
    return addresses[0] == addresses[1];
}
