/*
 * Turns a catalog or an item into a text reference, and finds it again, first the catalog by its
 * UUID and then the item by comparing the reference with the catalog's items.
 */
#include "catalog/entries/bookmarks.h"

#include "catalog/entries/itemreference.h"
#include "catalog/library/cataloglookups.h"
#include "core/base/results.h"

QString copyXMLPersistentDataForCatItem(quint32 catalog, quint32 item)
{
    const ItemReference reference = ItemReference::to(catalog, item);
    QByteArray text;
    if (!reference.uuid.isEmpty())
        reference.appendTo(text);
    return QString::fromUtf8(text);
}

int findCatItemForPersistentXMLData(const QString &text, quint32 *catalog, quint32 *item)
{
    const QByteArray utf8 = text.toUtf8();
    QByteArrayView rest = utf8;
    // Text that can't be parsed gives a reference without a UUID, which ends as
    // BookmarkCatalogNotFound.
    const ItemReference reference = ItemReference::takeFrom(rest).value_or(ItemReference());
    *catalog = reference.uuid.isEmpty() ? noID : dbGetCatIDFromUUID(QString::fromUtf8(reference.uuid));
    if (*catalog == noID)
        return Result::BookmarkCatalogNotFound;
    *item = 0;
    if (reference.itemID == 0)
        return Result::Ok;
    const ItemReference *const wanted[] = {&reference};
    *item = findReferenced(CatalogSnapshot(*catalog), wanted).front();
    // 0 from the search means that nothing was found, but callers would take it for the catalog
    // itself, so it becomes noID.
    if (*item != 0)
        return Result::Ok;
    *item = noID;
    return Result::BookmarkItemNotFound;
}
