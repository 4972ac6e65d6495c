/*
 * Converts lists of catalogs to UUIDs for a preference and back. Both directions skip what the
 * lookup doesn't know, so a result can be shorter than its input.
 */
#include "catalog/items/storedcatalogs.h"

#include "catalog/items/vextalitem.h"
#include "catalog/library/cataloglookups.h"

QStringList uuidsOfCatalogs(const ItemList &items)
{
    QStringList uuids;
    for (const ItemRef &catalog : VextalItem::catalogListFromItemList(items)) {
        if (const QString uuid = dbGetCatalogUUID(catalog->itemID()); !uuid.isNull())
            uuids << uuid;
    }
    return uuids;
}

ItemList catalogsWithUUIDs(const QStringList &uuids)
{
    ItemList catalogs;
    for (const QString &uuid : uuids) {
        // Loading writes nothing, so a skipped UUID stays in the preference until the next
        // saveCatalogList().
        if (const quint32 id = dbGetCatIDFromUUID(uuid); id != noID)
            catalogs << VextalItem::itemWithCatalog(id);
    }
    return catalogs;
}

void saveCatalogList(const ItemList &items, const Pref<QStringList> &pref)
{
    pref.set(uuidsOfCatalogs(items));
}

ItemList loadCatalogListFromKey(const Pref<QStringList> &pref)
{
    return catalogsWithUUIDs(pref.get());
}
