#pragma once

#include "metadata/ondisk/diskitem.h"

// A file that isn't in a catalog and can't be changed. For test suites that don't link the search.
struct HitOfLiveSearch : DiskItem {
    explicit HitOfLiveSearch(const QString &path)
        : DiskItem({ItemClass::FoundItem, 0, 1}, {}, false)
        , found(DiskFile::at(path))
    {
    }
    bool isRealFinderFoundItem() const override { return true; }
    const DiskFile &file() const override { return found; }
    const DiskFile found;
};
