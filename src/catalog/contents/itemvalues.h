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
// The file's real name, even if people have renamed the item in the catalog.
QByteArray itemNameOnDisk(const ItemData &data, quint32 item);
// The ID under which the item's blocks are stored, if it got a new ID when it was moved; otherwise 0.
quint32 blocksOfItem(const ItemData &data, quint32 item);
// Also finds blocks stored under an earlier ID.
BLOBReaderRef::Entry findBlock(const ItemData &data, quint32 item, quint32 type);
// Call this if an item gets a new ID, so that it still finds its data blocks, which are stored under the old
// one.
void keepBlocksOf(ItemValues &values, quint32 oldID);

std::optional<tmMediaInfo> miGetCatItemMediaInfo(const ItemData &data, quint32 item);
quint16 miGetMediaType(const ItemData &data, quint32 item); // 0 if there is no record
