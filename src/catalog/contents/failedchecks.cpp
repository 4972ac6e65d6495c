/*
 * Collects the items whose details contain the failed-check tag, in one pass over all fields.
 */
#include "catalog/contents/failedchecks.h"

#include "catalog/records/itemdetails.h"

QSet<quint32> itemsWithFailedCheck(const ItemData &data)
{
    QSet<quint32> items;
    for (const flexRecord &field : data.fields) {
        // fromRawData() makes no copy, so the bytes must stay in place until decoding ends.
        if (field.field == ItemField::Details
            && ItemDetails::decode(QByteArray::fromRawData(field.data.data(), field.data.size()))
                   .has(failedFileCheck))
            items.insert(field.id);
    }
    return items;
}
