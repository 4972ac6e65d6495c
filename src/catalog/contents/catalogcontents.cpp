/*
 * Looks up items in the sorted list and chooses IDs for new ones. highestUsedID travels through
 * the catalog's fields, so after loading, readHighestUsedID() must run before nextItemID() can
 * take removed items into account.
 */
#include "catalog/contents/catalogcontents.h"

#include "core/base/bytes.h"
#include "core/base/results.h"

#include <algorithm>
#include <limits>

const ItemRecord *ItemData::record(quint32 item) const
{
    const void *found = nullptr;
    // The cast below needs elements of exactly this size.
    const bool exists = item != 0 && memGetItemSize(items) == sizeof(ItemRecord)
        && memGetItemBySortedID(items, item, &found) == Result::Ok;
    return exists ? static_cast<const ItemRecord *>(found) : nullptr;
}

const ItemRecord *ItemData::recordAt(quint64 index) const
{
    return memItem<ItemRecord>(items, index);
}

quint32 ItemData::nextItemID() const
{
    // The list is sorted, so its last ID is the highest.
    const quint32 highest = count() ? memGetItemID(items, count() - 1) : 0;
    return std::max({highest, blocks.highestItemID(), highestUsedID}) + 1;
}

bool ItemData::isCopyOf(const ItemData &other) const
{
    return items.blocks.isCopyOf(other.items.blocks) && fields.blocks.isCopyOf(other.fields.blocks);
}

void CatalogContents::storeHighestUsedID()
{
    if (data.highestUsedID)
        fields.insert(CatalogField::HighestItemID, ByteWriter().u32(data.highestUsedID).result());
}

// Damaged catalogs may contain any number, but there must be a next one.
void CatalogContents::readHighestUsedID()
{
    const quint32 stored = ByteReader(fields.value(CatalogField::HighestItemID)).u32();
    // The highest possible number counts as 0, since adding 1 would wrap.
    data.highestUsedID = stored < std::numeric_limits<quint32>::max() ? stored : 0;
}
