#pragma once

#include "catalog/items/itemref.h"

// For loops that look into every item of a long list. Once sorted, the items lie all over the memory, and
// waiting for each in turn takes several times as long as the work.
// Inlined by force: as a function of its own it has no effect that the compiler would keep.
[[gnu::always_inline]] inline void prefetchAhead(const ItemList &items, qsizetype index)
{
    constexpr qsizetype distance = 16;
    if (index + distance >= items.size())
        return;
    const auto *item = reinterpret_cast<const char *>(items[index + distance].get());
    for (const int offset : {-16, 32, 79}) // from where its references are counted to the end of a hit
        __builtin_prefetch(item + offset);
}
