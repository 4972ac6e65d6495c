/*
 * Reads and writes the zone's two heads and turns its index into a BLOBReaderRef that can be
 * searched by item and type. Loading checks both heads with read(), then fetches the entries,
 * compares them with the totals in the header, and works out where each block lies, since the file
 * stores only lengths. find() gives a position in the sorted list, and offsetOf() turns that
 * position into an offset.
 */
#include "catalog/contents/blockzone.h"

#include "core/base/bytes.h"
#include "core/files/fileengine.h"

#include <algorithm>
#include <limits>
#include <numeric>

namespace {
enum Mark : quint32 {
    Dead = 0x44454144,
    Beef = 0x42454546,
    End = 0x41424B56,
    Meta = 0x4D455441,
    Loaf = 0x4C4F4146,
};

QByteArray readBytes(int file, quint64 offset, quint64 length)
{
    QByteArray bytes(qsizetype(length), Qt::Uninitialized);
    quint64 done = 0;
    if (feReadFromFile(file, offset, length, bytes.data(), &done) != 0 || done != length)
        return {};
    return bytes;
}

using BlockID = BLOBReaderRef::Data::BlockID;

bool blockBefore(const BlockID &a, const BlockID &b)
{
    return a.item < b.item;
}

std::vector<BlockID> readIndex(int file, const BlockZone &zone)
{
    // The count is widened first, because from 357,913,942 entries on, the product no longer fits
    // in 32 bits.
    const QByteArray bytes = readBytes(
        file, zone.indexStart + BlockZone::indexHeadSize, quint64(zone.count) * BlockZone::entrySize);
    std::vector<BlockID> blocks(bytes.isNull() ? 0 : zone.count);
    ByteReader reader(bytes);
    for (BlockID &block : blocks)
        block = {reader.u32(), reader.u32(), reader.u32()};
    return blocks;
}

// Importers may add blocks in any order, but searching needs them sorted. The blocks stay where they are in
// the file.
void sortBlocks(BLOBReaderRef::Data &index, quint64 firstOffset)
{
    // Offsets follow from the lengths in file order, so places are sorted instead of blocks. Items
    // 7 and 3 with lengths 10 and 20, starting at 100, lie at 100 and 110; the order {1, 0} then
    // gives item 3 at 110 and item 7 at 100.
    std::vector<quint32> order(index.blocks.size());
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(),
        [&](quint32 a, quint32 b) { return blockBefore(index.blocks[a], index.blocks[b]); });

    std::vector<quint64> offsets;
    for (const BlockID &block : index.blocks) {
        offsets.push_back(firstOffset);
        firstOffset += block.length;
    }
    const std::vector<BlockID> blocks = std::move(index.blocks);
    index.blocks.clear();
    for (quint32 place : order) {
        index.blocks.push_back(blocks[place]);
        index.offsets.push_back(offsets[place]);
    }
}

void markOffsets(BLOBReaderRef::Data &index, quint64 offset)
{
    // With 150 blocks, the offsets of blocks 0, 64 and 128 are stored.
    index.offsetStep = 64;
    for (size_t i = 0; i < index.blocks.size(); ++i) {
        if (i % index.offsetStep == 0)
            index.offsets.push_back(offset);
        offset += index.blocks[i].length;
    }
}
}

bool BlockZone::canStartAt(quint64 newStart) const
{
    // The first test also keeps the unsigned subtraction in the second from wrapping around.
    return newStart + headerSize <= indexStart
        && indexStart - newStart - headerSize <= std::numeric_limits<quint32>::max();
}

QByteArray BlockZone::encode() const
{
    ByteWriter writer;
    writer.u32(Dead).u32(Beef).u32(headerSize).u32(quint32(indexStart - start - headerSize));
    return writer.u32(count).u64(dataSize).u32(End).result();
}

QByteArray BlockZone::encodeIndexHead() const
{
    return ByteWriter().u32(Meta).u32(Loaf).u32(indexHeadSize).u32(count).u32(entrySize).result();
}

std::optional<BlockZone> BlockZone::read(int file, quint64 start, quint64 end)
{
    const QByteArray headerBytes = readBytes(file, start, headerSize);
    ByteReader header(headerBytes);
    BlockZone zone;
    zone.start = start;
    if (header.u32() != Dead || header.u32() != Beef)
        return {};
    // Two separate additions in 64 bits, as the sum of both sizes might overflow 32. A start of
    // 1000 with sizes 32 and 16384 gives 17416.
    zone.indexStart = start + header.u32();
    zone.indexStart += header.u32();
    zone.count = header.u32();
    zone.dataSize = header.u64();
    if (header.u32() != End || zone.indexStart > end)
        return {};

    const QByteArray headBytes = readBytes(file, zone.indexStart, indexHeadSize);
    ByteReader head(headBytes);
    if (head.u32() != Meta || head.u32() != Loaf || head.u32() != indexHeadSize || head.u32() != zone.count
        || head.u32() != entrySize)
        return {};
    const quint64 indexSize = indexHeadSize + quint64(zone.count) * entrySize;
    const quint64 room = end - zone.indexStart;
    // Subtracting from the room avoids adding dataSize, which could overflow when a damaged file
    // holds a huge number.
    if (indexSize > room || zone.dataSize > room - indexSize)
        return {};
    return zone;
}

int BlockZone::dbBlockIndexLoad(int file, quint64 start, quint64 end, BLOBReaderRef *blocks)
{
    *blocks = BLOBReaderRef();
    const std::optional<BlockZone> zone = read(file, start, end);
    if (!zone)
        return Result::Failed;
    QSharedDataPointer<BLOBReaderRef::Data> index(new BLOBReaderRef::Data);
    index->blocks = readIndex(file, *zone);
    const quint64 sum = std::accumulate(index->blocks.begin(), index->blocks.end(), quint64(0),
        [](quint64 sum, const BlockID &block) { return sum + block.length; });
    // The next new ID is the highest one plus 1, which would wrap to 0 after such an item.
    const bool leavesNoID = std::ranges::any_of(index->blocks,
        [](const BlockID &block) { return block.item == std::numeric_limits<quint32>::max(); });
    if (index->blocks.size() != zone->count || sum != zone->dataSize || leavesNoID)
        return Result::Failed;

    const quint64 firstOffset = zone->indexStart + indexHeadSize + quint64(zone->count) * entrySize;
    if (std::is_sorted(index->blocks.begin(), index->blocks.end(), blockBefore))
        markOffsets(*index, firstOffset);
    else
        sortBlocks(*index, firstOffset);
    blocks->d = index;
    return platform::fileId(file, &blocks->m_file);
}

BLOBReaderRef BlockZone::indexWithoutData(const std::vector<BLOBReaderRef::Entry> &blocks)
{
    BLOBReaderRef sizes;
    sizes.d = new BLOBReaderRef::Data;
    for (const BLOBReaderRef::Entry &block : blocks)
        sizes.d->blocks.push_back({block.item, block.type, block.length});
    markOffsets(*sizes.d, 0);
    return sizes;
}

quint64 BLOBReaderRef::Data::offsetOf(quint64 index) const
{
    // For index 130 and a step of 64, this starts at offsets[2], the offset of block 128, and adds
    // the lengths of blocks 128 and 129. With a step of 1, nothing is added.
    quint64 offset = offsets[index / offsetStep];
    for (quint64 i = index / offsetStep * offsetStep; i < index; ++i)
        offset += blocks[i].length;
    return offset;
}

qint64 BLOBReaderRef::Data::find(quint32 item, quint32 type) const
{
    // The order ignores types, so this finds the item's first block, and the loop tries its types
    // one by one.
    auto block = std::lower_bound(blocks.begin(), blocks.end(), BlockID{item, 0, 0}, blockBefore);
    for (; block != blocks.end() && block->item == item; ++block) {
        if (block->type == type)
            return block - blocks.begin();
    }
    return -1;
}
