#pragma once

#include "catalog/contents/catalogcontents.h"

#include <optional>

// A catalog file is a header and four sections, one right behind the other:
//   header | item records | item fields | data-block zone (blockzone.h) | the catalog's own fields
//
// Header of the current format (".tavrolind7"), little-endian:
//    0  u64  "TAMBLOR2", first letter most significant
//    8  u64  file generation; above 2 the file is only read
//   16  u64  files                      24  u64  folders
//   32  u64  bytes of the volume        40  u64  free bytes of the volume
//   48  u32  kind of volume             52  u32  kind of file system
//   56  u64  files + folders
//   64  u32  volume created, as all dates in catalog time       68  u32  volume modified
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
// Header of the older format (".tavrolind"), written big-endian; "LBMT" or a second word other than "KVAB"
// and "ABKV" tell of little-endian numbers:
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
//   84  u32  the same in files of two early versions that left 80 empty
//   88  12 bytes reserved
//  100  u32  flags                     104  u32  version that created it
//  108  u32  version that saved it     112  u32  feature flags  116  u32  feature flags
//  120  u32  file generation           124  u32  reserved, kept as it is
//  128  16 bytes reserved
struct CatalogHeader {
    static constexpr quint32 currentSize = 200;
    static constexpr quint32 olderSize = 144;
    static constexpr quint32 largestFields = 64 << 20; // those of every catalog are read at start

    dbmemCatBlock block;
    quint32 mSizeOfHeader = currentSize;
    quint32 mSizeOfCatExtras = 0;
    quint64 mSizeOfItemNames = 0;
    quint64 mSizeOfBLOBZone = 0; // 0: no data blocks
    bool zoneSizeMoved = false; // it stood at 84: the next save puts it where it belongs

    quint64 itemsStart() const { return mSizeOfHeader; }
    quint64 itemsSize() const { return block.mNumberOfItems() * sizeof(ItemRecord); }
    quint64 namesStart() const { return itemsStart() + itemsSize(); }
    quint64 zoneStart() const { return namesStart() + mSizeOfItemNames; }
    quint64 extrasStart() const { return zoneStart() + mSizeOfBLOBZone; }
    quint64 fileSize() const { return extrasStart() + mSizeOfCatExtras; }

    // Whether the numbers can be written in the catalog's format: the older one ends at 4 GiB a section.
    bool fits() const;
    QByteArray encode() const;
    // From the first 200 bytes of a file, or fewer when it has no more. Empty when this is no catalog or
    // its numbers cannot be true.
    static std::optional<CatalogHeader> decode(QByteArrayView bytes);
};

// The chain of a catalog's own fields. What lies in memory only is neither written nor taken. Zeros,
// which a copy has where its bytes have not arrived, are no chain.
QByteArray encodeCatalogFields(const CatalogFields &fields, bool bigEndian);
std::optional<CatalogFields> decodeCatalogFields(QByteArrayView chain, bool bigEndian);

// The end of the chain, and so of the file: a field with a random number that every save draws anew. Size and
// date alone don't tell of another computer's save, since shares remember them for a while. Other versions
// keep the field as it is.
constexpr quint32 saveNumberField = 0x5A534156; // u64
constexpr qsizetype saveMarkSize = 20;
QByteArray newSaveMark(bool bigEndian);
