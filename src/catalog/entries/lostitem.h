#pragma once

#include "catalog/contents/identity.h"
#include "catalog/contents/itemvalues.h"
#include "catalog/entries/itemreference.h"

// What people wrote about a file or folder that is gone from its disk, and how to recognize it if it comes
// back.
struct LostItem {
    qint64 since = 0; // when it was missed, in seconds since 1970
    qint64 lastSeen = 0; // when its catalog was updated before that, in milliseconds
    ItemReference reference; // what albums call it while it's missing; see asLost()
    CatalogFields disk; // what identifies its disk
    QString path; // see pathOfLost()
    Identity identity;
    quint32 label = 0; // as in the flags of its record
    quint32 heir = 0; // the item in its old catalog that has its name and texts now, perhaps wrongly
    ItemValues texts; // its comment, its tags, and its name if people gave it another one, in UTF-8
    QByteArray sidecars; // sizesAndDates() of those that it has left behind
    QByteArray pathOfSidecars; // where it was when it left them, from its catalog's folder
    bool hadOnlySidecars = false; // no texts, no label, and no place in an album

    static LostItem of(const ItemReader &item);
    bool isOnDiskOf(const CatalogFields &catalog) const; // false if nothing tells
    // Whether the size and both dates are the same, except for the time zone. The number or the path must
    // then tell whether it's the same file.
    bool hasSizeAndDatesOf(const Identity &item) const;
};

// The path in the catalog, with "/" between the names on the disk, which people can't change in the catalog.
QString pathOfLost(const ItemReader &item);

// A file with lost items:
//    0  u64  "TAVLOST1", first letter most significant
//    8  a chain of fields (flexDynArray). The fields of each item have the same ID:
//         1, 2, 10     its texts (ItemField)
//         0x10000      u64 since, u32 label, u8 whether it's a file, u64 size, u32 created, u32 modified,
//                      u32 number, u64 last seen, u32 heir, u8 whether it had only sidecars
//         0x10001      its path
//         0x10002      its reference, as in an album
//         0x10003      its sidecars
//         0x10004      where it has left them
//         from 0x20000 what identifies its disk (CatalogField, plus 0x20000)
QByteArray encodeLostItems(const std::vector<LostItem> &items);
std::optional<std::vector<LostItem>> decodeLostItems(QByteArrayView bytes);
