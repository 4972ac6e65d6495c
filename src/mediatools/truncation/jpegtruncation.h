#pragma once

#include "catalog/items/itemref.h"
#include "core/base/results.h"

// Some cameras and card tools leave zero bytes after the end of a JPEG file. These functions remove them, and
// nothing else.

bool isJpegFile(const VextalItem &item); // decides by the file name

// Counts the zero bytes at the end. The size is 0 if the bytes before them don't end a JPEG, because the
// zeros may then belong to something else. Can be used on any thread.
Result getWastedSpaceSizeFor(const QString &path, quint64 *size);
// Shortens the file itself instead of writing a copy, so that it also works on a full disk.
Result truncateJpeg(const QString &path, bool keepsDate, quint64 *freed);

struct TruncatedJpegs {
    bool wereAllDone; // false after errors, which people have been told about, or after Stop
    quint64 freedBytes;
};
// Shows progress; call this on the main thread.
TruncatedJpegs truncateJpegs(const ItemList &items, bool keepsDates);
