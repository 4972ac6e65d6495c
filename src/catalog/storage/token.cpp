#include "catalog/storage/token.h"

#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/snapshot.h"

bool sameToken(const pmrToken &a, const pmrToken &b)
{
    if (a.theClass != b.theClass)
        return false;
    // The token of a hit may or may not include its set of results.
    if (a.theClass == ItemClass::FoundItem)
        return a.catItemID == b.catItemID;
    return a.catID == b.catID && (a.theClass != ItemClass::Item || a.catItemID == b.catItemID);
}

size_t qHash(const pmrToken &token, size_t seed)
{
    const quint32 catID = token.theClass == ItemClass::FoundItem ? 0 : token.catID;
    const bool hasItemID = token.theClass == ItemClass::FoundItem || token.theClass == ItemClass::Item;
    return qHashMulti(seed, token.theClass, catID, hasItemID ? token.catItemID : 0);
}

pmrToken dbGetCatalogToken(quint32 catalog)
{
    return {ItemClass::Catalog, catalog, 0};
}

pmrToken dbGetCatalogParentToken(quint32 catalog)
{
    const CatalogRef found = CatalogList::singleton().find(catalog);
    return found ? dbGetCatFolderToken(found->block().mCatFolderID) : pmrToken();
}

pmrToken dbGetCatFolderToken(quint32 folder)
{
    return {ItemClass::CatalogFolder, folder, 0};
}

pmrToken dbGetCatFolderParentToken(quint32 folder)
{
    const std::optional<dbCatFolderRecord> found = CatalogFolders::singleton().find(folder);
    return found ? dbGetCatFolderToken(found->parent) : pmrToken();
}

pmrToken dbGetCatItemToken(quint32 catalog, quint32 item)
{
    return {ItemClass::Item, catalog, item};
}

pmrToken dbGetCatItemTokenFromIndex(quint32 catalog, quint64 index)
{
    const CatalogSnapshot snapshot(catalog);
    const ItemRecord *item = snapshot.data().recordAt(index);
    return item ? dbGetCatItemToken(catalog, item->id) : dbGetCatItemToken(0, 0);
}

pmrToken dbGetCatItemParentToken(quint32 catalog, quint32 item)
{
    const ItemReader reader(catalog, item);
    if (!reader)
        return dbGetCatItemToken(0, 0);
    const quint32 parent = reader.parent();
    return parent ? dbGetCatItemToken(catalog, parent) : dbGetCatalogToken(catalog);
}
