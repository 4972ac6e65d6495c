/*
 * Writes and reads the notes inside an item's encoded details that make an update read a file
 * again. A change decodes the details, edits them and passes them to storeDetails() with a copy of
 * the item's record. The first error ends the changes and is returned, and items stored before it
 * keep their new details.
 */
#include "catalog/contents/readagain.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/records/itemdetails.h"

static ItemDetails detailsOf(const ItemData &data, quint32 item)
{
    return ItemDetails::decode(fieldOfItem(data, item, ItemField::Details).toByteArray());
}

// `item` is a copy, so flags that the caller has changed in it reach `data.items` here as well. If
// that fails, the field isn't written.
static int storeDetails(ItemData &data, ItemRecord item, const ItemDetails &details)
{
    const QByteArray field = details.encode();
    item.flags |= ItemFlag::HasDetails;
    const int error = memSetItemWithSameID(data.items, &item);
    return error ? error
                 : memChangeFlexData(
                     data.fields, item.id, ItemField::Details, quint64(field.size()), field.constData());
}

int forgetBlocks(ItemData &data)
{
    int error = 0;
    for (quint64 i = 0; i < data.count() && !error; ++i) {
        ItemRecord item = *data.recordAt(i);
        if (!(item.flags & ItemFlag::HasBlocks))
            continue;
        ItemDetails details = detailsOf(data, item.id);
        details.remove(ItemDetail::BlocksOfItem);
        details.setData(mustBeReadAgain, thumbnailIsMissing);
        item.flags &= ~ItemFlag::HasBlocks;
        error = storeDetails(data, item, details);
    }
    data.blocks = {};
    return error;
}

int rememberMissingFiles(ItemData &data, const std::vector<quint32> &items)
{
    int error = 0;
    for (const quint32 item : items) {
        // After an error, the remaining rounds do nothing. IDs without a record are skipped too.
        const ItemRecord *record = error ? nullptr : data.record(item);
        if (!record)
            continue;
        ItemDetails details = detailsOf(data, item);
        details.setData(mustBeReadAgain, fileIsMissing);
        error = storeDetails(data, *record, details);
    }
    return error;
}

static bool areOfMissingFile(QByteArrayView details)
{
    return ItemDetails::decode(details.toByteArray()).view(mustBeReadAgain) == fileIsMissing;
}

bool isKnownToBeMissing(const ItemData &data, const ItemRecord &item)
{
    // Testing the flag first saves looking up and decoding a field for items without details.
    return item.flags & ItemFlag::HasDetails
        && areOfMissingFile(fieldOfItem(data, item.id, ItemField::Details));
}

ItemData withoutMissingFiles(const ItemData &data)
{
    ItemData found = data;
    for (const flexRecord &field : data.fields) {
        // The loop reads `data` and deletes from `found`, so deleting can't disturb it. The index
        // is looked up each time because earlier deletions shift it.
        quint64 index = 0;
        if (field.field == ItemField::Details && areOfMissingFile(field.data)
            && !memGetItemIndexFromID(found.items, field.id, &index))
            memDeleteOneItem(found.items, index);
    }
    return found;
}
