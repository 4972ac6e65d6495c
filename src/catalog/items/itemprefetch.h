#pragma once

#include "catalog/items/itemref.h"
#include "platform/system/memory.h"

#include <thread>

// Returns an empty list with room for `count` items. Use it before you fill a long list, because getting its
// memory in small pages can take as long as filling it.
inline ItemList listWithRoom(qsizetype count)
{
    ItemList items;
    items.reserve(count);
    platform::useLargePages(items.data(), size_t(count) * sizeof(ItemRef));
    return items;
}

inline ItemList joined(std::vector<ItemList> &&parts)
{
    qsizetype count = 0;
    for (const ItemList &part : parts)
        count += part.size();
    ItemList items = listWithRoom(count);
    for (ItemList &part : parts)
        items += std::move(part);
    return items;
}

// Takes items that are no longer needed. If there are many, it frees them on another thread, because that
// takes half a second for three million.
inline void freeInBackground(ItemList &&items)
{
    constexpr qsizetype manyItems = 100'000;
    ItemList taken = std::move(items);
    if (taken.size() > manyItems && taken.isDetached()) // otherwise somebody else still has the list
        std::thread([taken = std::move(taken)] {}).detach();
}

// For loops that read every item of a long list. After sorting, the items are scattered all over the memory,
// and waiting for each one takes several times as long as the work itself. This must be inlined, because the
// compiler removes calls of a function that does nothing else.
[[gnu::always_inline]] inline void prefetchAhead(const ItemList &items, qsizetype index)
{
    constexpr qsizetype distance = 16;
    if (index + distance >= items.size())
        return;
    const auto *item = reinterpret_cast<const char *>(items[index + distance].get());
    for (const int offset : {-16, 32, 79}) // from the reference count before the item to the end of a hit
        __builtin_prefetch(item + offset);
}
