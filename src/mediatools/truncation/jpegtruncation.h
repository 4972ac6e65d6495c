#pragma once

#include "catalog/items/itemref.h"
#include "core/base/results.h"

// Some cameras and card tools leave zero bytes behind the end of a JPEG file. These functions take them away,
// and nothing else.

bool isJpegFile(const VextalItem &item); // by its name

// Any thread. 0 also for a file that does not end before them as a JPEG does: then something else needs them.
Result getWastedSpaceSizeFor(const QString &path, quint64 *size);
// In place, for it must work on a full disk too.
Result truncateJpeg(const QString &path, bool keepsDate, quint64 *freed);

struct TruncatedJpegs {
    bool wereAllDone; // else people have heard why, or have stopped it
    quint64 freedBytes;
};
TruncatedJpegs truncateJpegs(const ItemList &items, bool keepsDates); // behind the panel; main thread
