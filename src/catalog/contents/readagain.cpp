#include "catalog/contents/readagain.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/records/itemdetails.h"

int forgetBlocks(ItemData &data)
{
    int error = 0;
    for (quint64 i = 0; i < data.count() && !error; ++i) {
        ItemRecord item = *data.recordAt(i);
        if (!(item.flags & ItemFlag::HasBlocks))
            continue;
        ItemDetails details =
            ItemDetails::decode(fieldOfItem(data, item.id, ItemField::Details).toByteArray());
        details.remove(ItemDetail::BlocksOfItem);
        details.setData(mustBeReadAgain, thumbnailIsMissing);
        const QByteArray field = details.encode();
        error = memChangeFlexData(
            data.fields, item.id, ItemField::Details, quint64(field.size()), field.constData());
        item.flags = (item.flags & ~ItemFlag::HasBlocks) | ItemFlag::HasDetails;
        if (!error)
            error = memSetItem(data.items, i, &item);
    }
    data.blocks = {};
    return error;
}
