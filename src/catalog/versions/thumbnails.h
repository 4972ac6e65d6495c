#pragma once

#include "catalog/contents/catalogcontents.h"

#include <functional>

// Tells the thumbnails of one version of a catalog apart. Different photos hardly ever have thumbnails of the
// same size, so most of them are never read.
struct Thumbnails {
    std::function<quint64(quint32 item)> size;
    // These read it. 0 and empty if that isn't possible or takes too long.
    std::function<quint32(quint32 item)> checksum;
    std::function<QByteArray(quint32 item)> picture = {};
};

// Whether the thumbnails could be the same. If one wasn't read, the sizes must do.
inline bool checksumsMatch(quint32 a, quint32 b)
{
    return !a || !b || a == b;
}

// Keeps the catalog's file open, so that the thumbnails can be read even after a newer version has replaced
// it. Without a file, only their sizes are known.
Thumbnails storedThumbnails(const ItemData &data, const QString &catalogFile = {});
// Of a version that isn't finished.
Thumbnails thumbnailsIn(const ItemData &data, const BLOBWriterRef &blocks);
