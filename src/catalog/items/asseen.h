#pragma once

#include "catalog/entries/itemsasseen.h"
#include "catalog/items/itemref.h"

#include <functional>

ItemsAsSeen asSeen(const ItemList &items); // ignores items that aren't files or folders of a catalog

// Use this if people can do something between choosing items and changing them. Returns true if `question`
// does and the items are still the same. Otherwise, ItemsAsSeen shows people a message.
[[nodiscard]] bool askAbout(
    const ItemList &items, const std::function<bool()> &question, ItemUse use = ItemUse::Changes);
