#pragma once

#include "catalog/contents/catalogcontents.h"

// Tells one update of a catalog from the next: item IDs mean the same items only while it stays the same.
// The date counts minutes, so our updates draw a number too. Other versions keep that field as it is, and
// their updates are known by the date alone.
struct UpdateMark {
    TMTime date = 0;
    quint64 number = 0;

    bool operator==(const UpdateMark &) const = default;

    static UpdateMark of(const CatalogContents &catalog);
    static void renew(CatalogFields &fields);
};
