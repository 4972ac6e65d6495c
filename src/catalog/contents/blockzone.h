#pragma once

#include "catalog/contents/blocks.h"
#include "platform/files/files.h"

#include <optional>
#include <vector>

// The data-block zone of a catalog file, little-endian:
//    0  u32  "DEAD", first letter most significant, like all letters here
//    4  u32  "BEEF"              8  u32  size of this header h, 32    12  u32  size of the landing area L
//   16  u32  number of blocks   20  u64  bytes of all blocks          28  u32  "ABKV"
//    h       landing area: free space into which the sections before the zone can grow
//   then, at h + L, the index, which doesn't move when the header does:
//    0  u32  "META"              4  u32  "LOAF"                        8  u32  size of this head, 20
//   12  u32  number of blocks n 16  u32  size of an entry, 12
//   20  n entries: u32 item ID, u32 block type, u32 length, in the order of adding
//   then the blocks without gaps, in the order of the entries
struct BlockZone {
    static constexpr quint32 headerSize = 32;
    static constexpr quint32 usualLandingSize = 16384;
    static constexpr quint32 indexHeadSize = 20;
    static constexpr quint32 entrySize = 12;

    quint64 start = 0; // offset in the file
    quint64 indexStart = 0; // after the landing area
    quint32 count = 0;
    quint64 dataSize = 0;

    // Whether the zone can start at this offset without moving any blocks.
    bool canStartAt(quint64 newStart) const;
    QByteArray encode() const;
    QByteArray encodeIndexHead() const;
    // Returns nothing if there is no zone at this offset. `end` is the highest possible end of the zone.
    static std::optional<BlockZone> read(int file, quint64 start, quint64 end);

    // Loads the index. Returns Result::Failed if the zone is damaged; the catalog is then used without
    // blocks.
    static int dbBlockIndexLoad(int file, quint64 start, quint64 end, BLOBReaderRef *blocks);
    // An index that only knows the sizes of these blocks, which must be sorted by item ID.
    static BLOBReaderRef indexWithoutData(const std::vector<BLOBReaderRef::Entry> &blocks);
};

struct BLOBReaderRef::Data : QSharedData {
    struct BlockID {
        quint32 item;
        quint32 type;
        quint32 length;
    };

    std::vector<BlockID> blocks; // sorted by item ID
    // Offsets of the blocks in the file. If the file has them in the same order, only every 64th is stored,
    // otherwise all of them.
    std::vector<quint64> offsets;
    quint64 offsetStep = 1;

    quint64 offsetOf(quint64 index) const;
    qint64 find(quint32 item, quint32 type) const; // -1 if there is none
};
