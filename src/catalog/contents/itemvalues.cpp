/*
 * Reads single fields of a catalog item from the flex fields in `ItemData`, and merges two changed
 * sets of fields against their common base. A failed lookup counts as a missing field and gives an
 * empty value, 0 or `nullopt`. Blocks are looked up by item ID, so an item with a new ID carries
 * the old one in its details: `keepBlocksOf` writes it there, and `findBlock` falls back to it.
 */
#include "catalog/contents/itemvalues.h"

#include "catalog/records/itemdetails.h"
#include "catalog/records/recordmerge.h"
#include "catalog/records/valuemerge.h"

ItemValues itemValues(const flexDynArray &fields, quint32 item)
{
    ItemValues values;
    for (const flexRecord &field : memGetFlexFields(fields, item)) {
        // If a field occurs twice, the first one counts.
        if (!values.contains(field.field))
            values.insert(field.field, field.data.toByteArray());
    }
    return values;
}

ItemValues mergeItemValues(const ItemValues &base, const ItemValues &mine, const ItemValues &theirs)
{
    const struct {
        quint32 field;
        QByteArray (*merge)(const QByteArray &base, const QByteArray &mine, const QByteArray &theirs);
    } records[] = {
        {ItemField::Details, mergeItemDetails},
        {ItemField::Iptc, mergeIptcRecords},
        {ItemField::Exif, mergeExifRecords},
        {ItemField::FinderTags, mergeTextLines},
    };
    ItemValues merged = mergeMaps(base, mine, theirs);
    for (const auto &[field, merge] : records) {
        const QByteArray before = base.value(field), now = mine.value(field), found = theirs.value(field);
        // Only a field that differs from the base on both sides needs its own merge. A missing
        // field reads as empty here, so a removal counts as a change, too.
        if (now == before || found == before)
            continue;
        // An empty result removes the field instead of storing it without content.
        if (const QByteArray both = merge(before, now, found); both.isEmpty())
            merged.remove(field);
        else
            merged.insert(field, both);
    }
    return merged;
}

QByteArrayView fieldOfItem(const ItemData &data, quint32 item, quint32 field)
{
    quint64 length = 0;
    const char *bytes = nullptr;
    return memGetFlexDataInfo(data.fields, item, field, &length, &bytes) == 0
        ? QByteArrayView(bytes, qsizetype(length))
        : QByteArrayView();
}

QByteArray itemName(const ItemData &data, quint32 item)
{
    quint64 length;
    const char *name;
    // This copies the bytes, so unlike the view from `fieldOfItem`, the name stays valid without
    // `data`.
    return memGetFlexDataInfo(data.fields, item, ItemField::Name, &length, &name) == 0
        ? QByteArray(name, qsizetype(length))
        : QByteArray();
}

QByteArray itemNameOnDisk(const ItemData &data, quint32 item)
{
    const QByteArrayView kept = fieldOfItem(data, item, ItemField::NameOnDisk);
    return kept.isEmpty() ? itemName(data, item) : kept.toByteArray();
}

quint32 blocksOfItem(const ItemData &data, quint32 item)
{
    quint64 length;
    const char *bytes;
    if (memGetFlexDataInfo(data.fields, item, ItemField::Details, &length, &bytes) != 0)
        return 0;
    // Wraps the bytes without copying them, which is enough because only a number leaves this
    // function.
    const QByteArray details = QByteArray::fromRawData(bytes, qsizetype(length));
    return quint32(ItemDetails::decode(details).number(ItemDetail::BlocksOfItem));
}

BLOBReaderRef::Entry findBlock(const ItemData &data, quint32 item, quint32 type)
{
    const BLOBReaderRef::Entry own = data.blocks.dbBlockIndexFindEntry(item, type);
    return own.item ? own : data.blocks.dbBlockIndexFindEntry(blocksOfItem(data, item), type);
}

void keepBlocksOf(ItemValues &values, quint32 oldID)
{
    ItemDetails details = ItemDetails::decode(values.value(ItemField::Details));
    // The first ID must stay, as the blocks don't move. If item 5 becomes 9 and then 12, its
    // details still say 5, so `findBlock` needs just one step back.
    if (details.has(ItemDetail::BlocksOfItem))
        return;
    details.setNumber(ItemDetail::BlocksOfItem, oldID);
    values.insert(ItemField::Details, details.encode());
}

std::optional<tmMediaInfo> miGetCatItemMediaInfo(const ItemData &data, quint32 item)
{
    quint64 length = 0;
    const char *bytes = nullptr;
    if (memGetFlexDataInfo(data.fields, item, ItemField::MediaInfo, &length, &bytes) != Result::Ok)
        return std::nullopt;
    return tmMediaInfo::decode({bytes, qsizetype(length)});
}

quint16 miGetMediaType(const ItemData &data, quint32 item)
{
    return miGetCatItemMediaInfo(data, item).value_or(tmMediaInfo{}).tmmiType;
}
