#include "catalog/items/asseen.h"

#include "catalog/items/realitem.h"

ItemsAsSeen asSeen(const ItemList &items)
{
    ItemsAsSeen seen;
    for (const ItemRef &item : items) {
        if (const RealItem real(*item); real.isItem())
            seen.add(real.catID, real.catItemID);
    }
    return seen;
}
