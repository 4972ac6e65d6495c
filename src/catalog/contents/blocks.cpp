#include "catalog/contents/blockzone.h"

BLOBReaderRef::BLOBReaderRef() = default;
BLOBReaderRef::BLOBReaderRef(const BLOBReaderRef &) = default;
BLOBReaderRef &BLOBReaderRef::operator=(const BLOBReaderRef &) = default;
BLOBReaderRef::~BLOBReaderRef() = default;

quint64 BLOBReaderRef::count() const
{
    return d ? d->blocks.size() : 0;
}

quint32 BLOBReaderRef::highestItemID() const
{
    return count() ? d->blocks.back().item : 0;
}

bool BLOBReaderRef::dbBlockIndexHasBlock(quint32 item, quint32 type) const
{
    return d && d->find(item, type) >= 0;
}

quint32 BLOBReaderRef::dbBlockIndexGetBlockSize(quint32 item, quint32 type) const
{
    return dbBlockIndexFindEntry(item, type).length;
}

BLOBReaderRef::Entry BLOBReaderRef::dbBlockIndexFindEntry(quint32 item, quint32 type) const
{
    const qint64 index = d ? d->find(item, type) : -1;
    return index < 0 ? Entry() : entryAt(quint64(index));
}

BLOBReaderRef::Entry BLOBReaderRef::entryAt(quint64 index) const
{
    const Data::BlockID &block = d->blocks[index];
    return {block.item, block.type, block.length, d->offsetOf(index)};
}
