/*
 * Finds the blocks of an item by its ID and a type. A reader without data answers like an empty
 * one, and only isLoaded() tells them apart.
 */
#include "catalog/blockzone.h"

BLOBReader::BLOBReader() = default;
BLOBReader::BLOBReader(const BLOBReader &) = default;
BLOBReader &BLOBReader::operator=(const BLOBReader &) = default;
BLOBReader::~BLOBReader() = default;

bool BLOBReader::isLoaded() const
{
    return d.constData() != nullptr;
}

quint64 BLOBReader::count() const
{
    return d ? d->blocks.size() : 0;
}

quint32 BLOBReader::highestItemID() const
{
    // The last block has the highest ID only while the blocks are sorted by item.
    return count() ? d->blocks.back().item : 0;
}

bool BLOBReader::hasBlock(quint32 item, quint32 type) const
{
    return d && d->find(item, type) >= 0;
}

quint32 BLOBReader::blockSize(quint32 item, quint32 type) const
{
    // Use hasBlock() to tell a missing block from one without content.
    return find(item, type).length;
}

BLOBReader::Entry BLOBReader::find(quint32 item, quint32 type) const
{
    const qint64 index = d ? d->find(item, type) : -1;
    return index < 0 ? Entry() : entryAt(quint64(index));
}

// Doesn't check the index, which must be less than count().
BLOBReader::Entry BLOBReader::entryAt(quint64 index) const
{
    const Data::BlockID &block = d->blocks[index];
    return {block.item, block.type, block.length, d->offsetOf(index)};
}
