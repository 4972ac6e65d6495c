#pragma once

#include "catalog/items/itemref.h"
#include "core/base/results.h"

#include <QByteArray>

// A file with references to items (ItemReference), packed by zlib: opening it shows them again.
class TavBookmarkManager {
public:
    static constexpr char extension[] = "tavrolindBookmark";

    static constexpr quint64 largestFile = 64 << 20;

    // What is not available now is left out, and logged.
    static ItemList vextalItemsFromCompressedBookmarkData(const QByteArray &data);
    static QByteArray compressedBookmarkData(const ItemList &items);
    static bool canRemember(const VextalItem &item);
};
