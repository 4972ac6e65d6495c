#pragma once

#include "catalog/contents/catalogcontents.h"

// Identifies an update of a catalog. The date is stored in minutes, so our updates also create a random
// number. Other versions leave that number as it is, so only the date shows their updates.
struct UpdateMark {
    TMTime date = 0;
    quint64 number = 0;

    bool operator==(const UpdateMark &) const = default;

    static UpdateMark of(const CatalogContents &catalog);
    static void renew(CatalogFields &fields);

    // The update since which items keep their IDs. As long as it's the same, an ID belongs to the same item,
    // or to none if that was removed or has moved into a newer folder. Older versions of this program give
    // all items new IDs.
    static UpdateMark ofIDs(const CatalogContents &catalog);
    static void keepIDs(const CatalogContents &before, CatalogContents &now); // call this after renew()
};
