/*
 * Reads and merges the stored fields of one catalog item. The fields come out of the record array
 * as a map from field code to bytes. The details field is itself a packed list of small records,
 * so it's unpacked into a second map before it's merged or changed, and packed again afterwards.
 * If a key occurs twice, both maps keep the first value.
 */
#include "catalog/itemvalues.h"

#include "catalog/fieldcodes.h"
#include "catalog/valuemerge.h"
#include "core/bytes.h"
#include "core/miniflexstore.h"

namespace {
using Details = QMap<quint16, QByteArray>;

Details readDetails(const QByteArray &field)
{
    Details details;
    ByteReader reader(field);
    // Each record starts with 4 bytes that hold the key in the upper half and the length in the
    // lower: 0x00030005 is key 3 with 5 bytes of data.
    while (reader.left() >= 4) {
        const quint32 head = reader.u32();
        const QByteArrayView data = reader.take(head & 0xFFFF);
        if (reader.ok() && !details.contains(quint16(head >> 16)))
            details.insert(quint16(head >> 16), data.toByteArray());
    }
    return details;
}

QByteArray writeDetails(const Details &details)
{
    miniFlexDynArray buffer;
    for (auto value = details.begin(); value != details.end(); ++value)
        memAppendMiniFDAData(buffer, value.key(), quint64(value->size()), value->constData());
    return buffer.bytes;
}
}

ItemValues itemValues(const flexDynArray &fields, quint32 item)
{
    ItemValues values;
    for (const flexRecord &field : memGetFlexFields(fields, item)) {
        if (!values.contains(field.field))
            values.insert(field.field, field.data.toByteArray());
    }
    return values;
}

ItemValues mergeItemValues(const ItemValues &base, const ItemValues &mine, const ItemValues &theirs)
{
    ItemValues merged = mergeMaps(base, mine, theirs);
    const quint32 code = ItemField::Details;
    // Merges details again key by key, so that changes to different details needn't displace each
    // other. This replaces what the first merge chose for the whole field.
    if (mine.value(code) != base.value(code) && theirs.contains(code)) {
        const Details details = mergeMaps(
            readDetails(base.value(code)), readDetails(mine.value(code)), readDetails(theirs.value(code)));
        merged.insert(code, writeDetails(details));
    }
    return merged;
}

QByteArray itemName(const ItemData &data, quint32 item)
{
    quint64 length;
    const char *name;
    return memGetFlexDataInfo(data.fields, item, ItemField::Name, &length, &name) == 0
        ? QByteArray(name, qsizetype(length))
        : QByteArray();
}

quint32 blocksOfItem(const ItemData &data, quint32 item)
{
    quint64 length;
    const char *bytes;
    if (memGetFlexDataInfo(data.fields, item, ItemField::Details, &length, &bytes) != 0)
        return 0;
    // fromRawData() doesn't copy, so this points into `data` and mustn't outlive it.
    const miniFlexDynArray details = {QByteArray::fromRawData(bytes, qsizetype(length))};
    quint32 size;
    return memGetMiniFDAInfo(details, ItemDetail::BlocksOfItem, &size, &bytes) == 0
        ? ByteReader({bytes, qsizetype(size)}).u32()
        : 0;
}

void keepBlocksOf(ItemValues &values, quint32 oldID)
{
    Details details = readDetails(values.value(ItemField::Details));
    // An ID that's already stored wins, so a second call changes nothing.
    if (details.contains(ItemDetail::BlocksOfItem))
        return;
    details.insert(ItemDetail::BlocksOfItem, ByteWriter().u32(oldID).result());
    values.insert(ItemField::Details, writeDetails(details));
}
