#pragma once

#include "catalog/items/itemref.h"
#include "core/base/results.h"

#include <QByteArray>

// A bookmark file, which contains references to items (ItemReference), compressed with zlib. Opening it shows
// the items again.
class TavBookmarkManager {
public:
    static constexpr char extension[] = "tavrolindBookmark";

    static constexpr quint64 largestFile = 64 << 20;

    // Skips items that aren't available, and logs them.
    static ItemList vextalItemsFromCompressedBookmarkData(const QByteArray &data);
    static QByteArray compressedBookmarkData(const ItemList &items);
    static bool canRemember(const VextalItem &item);
};
