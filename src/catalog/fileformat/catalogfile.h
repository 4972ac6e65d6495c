#pragma once

#include "catalog/contents/catalogcontents.h"

#include <optional>

// A catalog file consists of a header and four sections without gaps:
//   header | item records | item fields | data-block zone (blockzone.h) | the catalog's own fields
//
// Header of the current format (".tavrolind7"), little-endian:
//    0  u64  "TAMBLOR2", first letter most significant
//    8  u64  file generation; if above 2, we only read the file
//   16  u64  files                      24  u64  folders
//   32  u64  bytes of the volume        40  u64  free bytes of the volume
//   48  u32  kind of volume             52  u32  kind of file system
//   56  u64  files + folders
//   64  u32  volume created; all dates are in catalog time      68  u32  volume modified
//   72  u32  catalog created            76  u32  catalog modified
//   80  u32  0xA5A5A5A5                 84  u32  size of this header, 200
//   88  u32  bytes of the catalog's own fields                  92  u32  bytes of an item record, 36
//   96  u64  bytes of the item fields  104  u64  bytes of the data-block zone
//  112  16 bytes reserved
//  128  u32  flags: CatalogFlag, label in bits 8-11             132  u32  version that created it
//  136  u32  version that saved it     140  u32  feature flags  144  u32  feature flags
//  148  u32  reserved, kept as it is   152  u32  last updated   156  u32  version that updated it
//  160  40 bytes reserved
//
// Header of the older format (".tavrolind"), which we write as big-endian. If the file starts with "LBMT" or
// the second word isn't "KVAB" or "ABKV", its numbers are little-endian:
//    0  "TMBL"                           4  "KVAB", in any order of its pairs or letters
//    8  u32  files                      12  u32  folders
//   16  u64  bytes of the volume        24  u64  free bytes of the volume
//   32  u32  files + folders
//   36  u32  volume created             40  u32  volume modified
//   44  u32  catalog created            48  u32  catalog modified
//   52  u32  kind of volume             56  u32  kind of file system
//   60  u32  0xA5A5A5A5                 64  u32  size of this header, 144
//   68  u32  bytes of the catalog's own fields                  72  u32  bytes of an item record, 36
//   76  u32  bytes of the item fields   80  u32  bytes of the data-block zone
//   84  u32  the same; used by two early versions, which left 80 empty
//   88  12 bytes reserved
//  100  u32  flags                     104  u32  version that created it
//  108  u32  version that saved it     112  u32  feature flags  116  u32  feature flags
//  120  u32  file generation           124  u32  reserved, kept as it is
//  128  16 bytes reserved
struct CatalogHeader {
    static constexpr quint32 currentSize = 200;
    static constexpr quint32 olderSize = 144;
    // Limited, because the fields of all catalogs are read at the start.
    static constexpr quint32 largestFields = 64 << 20;

    dbmemCatBlock block;
    quint32 mSizeOfHeader = currentSize;
    quint32 mSizeOfCatExtras = 0;
    quint64 mSizeOfItemNames = 0;
    quint64 mSizeOfBLOBZone = 0; // 0 if there are no data blocks
    bool zoneSizeMoved = false; // the size was at offset 84; the next save corrects this

    quint64 itemsStart() const { return mSizeOfHeader; }
    quint64 itemsSize() const { return block.mNumberOfItems() * sizeof(ItemRecord); }
    quint64 namesStart() const { return itemsStart() + itemsSize(); }
    quint64 zoneStart() const { return namesStart() + mSizeOfItemNames; }
    quint64 extrasStart() const { return zoneStart() + mSizeOfBLOBZone; }
    quint64 fileSize() const { return extrasStart() + mSizeOfCatExtras; }

    // Whether the numbers fit into the catalog's format. In the older format, a section can't be larger than
    // 4 GiB.
    bool fits() const;
    QByteArray encode() const;
    // `bytes` are the first 200 bytes of the file, or fewer if it's shorter. Returns nothing if this isn't a
    // catalog or the numbers can't be right.
    static std::optional<CatalogHeader> decode(QByteArrayView bytes);
};

// The chain of a catalog's own fields. Fields that exist only in memory are neither written nor read.
// decodeCatalogFields() doesn't accept a chain of zeros, because that's part of a copy whose data hasn't
// arrived yet.
QByteArray encodeCatalogFields(const CatalogFields &fields, bool bigEndian);
std::optional<CatalogFields> decodeCatalogFields(QByteArrayView chain, bool bigEndian);

// Every save ends the chain, and thus the file, with a field that contains a new random number. It shows that
// another computer has saved the file, even if a share still reports the old size and date. Other versions
// keep the field as it is.
constexpr quint32 saveNumberField = 0x5A534156; // u64
constexpr qsizetype saveMarkSize = 20;
QByteArray newSaveMark(bool bigEndian);
