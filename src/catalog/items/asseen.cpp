/*
 * Notes the state of catalog items and checks it again after a question was answered with yes.
 */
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

bool askAbout(const ItemList &items, const std::function<bool()> &question, ItemUse use)
{
    // Has to come before the question, or changes made while it is open would go unnoticed.
    const ItemsAsSeen seen = asSeen(items);
    return question() && seen.stillHold(use);
}
