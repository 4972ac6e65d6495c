#pragma once

#include "catalog/contents/catalogcontents.h"
#include "catalog/media/mediainfo.h"

// The fields of one item, by ItemField.
using ItemValues = QMap<quint32, QByteArray>;

ItemValues itemValues(const flexDynArray &fields, quint32 item);
// Merges single values, even inside fields that contain several.
ItemValues mergeItemValues(const ItemValues &base, const ItemValues &mine, const ItemValues &theirs);

inline int labelOf(const ItemRecord &record)
{
    return int((record.flags & ItemFlag::Label) >> ItemFlag::LabelShift);
}
// Points into `data`. Null if the item has no such field.
QByteArrayView fieldOfItem(const ItemData &data, quint32 item, quint32 field);
QByteArray itemName(const ItemData &data, quint32 item); // as stored in the catalog
QByteArray itemNameOnDisk(const ItemData &data, quint32 item); // whatever it is called in the catalog
// Under which ID the blocks of an item that was moved lie; 0: under its own.
quint32 blocksOfItem(const ItemData &data, quint32 item);
BLOBReaderRef::Entry findBlock(const ItemData &data, quint32 item, quint32 type); // wherever it lies
// For an item that gets a new ID: its data blocks are found under the old one.
void keepBlocksOf(ItemValues &values, quint32 oldID);

std::optional<tmMediaInfo> miGetCatItemMediaInfo(const ItemData &data, quint32 item);
quint16 miGetMediaType(const ItemData &data, quint32 item); // 0 without a record
