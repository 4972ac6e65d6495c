#pragma once

#include "catalog/contents/catalogcontents.h"

// Identifies an update of a catalog. As long as it's the same, item IDs belong to the same items. The date is
// stored in minutes, so our updates also create a random number. Other versions leave that number as it is,
// so only the date shows their updates.
struct UpdateMark {
    TMTime date = 0;
    quint64 number = 0;

    bool operator==(const UpdateMark &) const = default;

    static UpdateMark of(const CatalogContents &catalog);
    static void renew(CatalogFields &fields);
};
