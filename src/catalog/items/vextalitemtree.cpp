// Parents and children of items.
#include "catalog/items/realitem.h"

#include "catalog/database/database.h"
#include "catalog/items/itemprefetch.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/library/folderdata.h"
#include "core/base/results.h"
#include "core/text/stringutils.h"

#include <QSet>

namespace {

bool databaseIsLoaded()
{
    const VXCoreDatabase *database = VXCoreDatabase::instance();
    return database && database->doneLoading();
}

// Without onlyFolders all IDs become items; true keeps just the folders and false just the files.
// The IDs must come from the same snapshot, since each record is used without a check for null.
ItemList itemsOf(const CatalogSnapshot &catalog, std::span<const quint32> ids, const ItemRef &parent,
    std::optional<bool> onlyFolders = {})
{
    ItemList items;
    // With a filter, the number of items isn't known yet, so nothing is reserved.
    if (!onlyFolders)
        items.reserve(qsizetype(ids.size()));
    for (const quint32 id : ids) {
        const bool isFolder = catalog.data().record(id)->isFolder();
        // Without a filter, value_or() returns isFolder itself, so the comparison is true for each
        // ID.
        if (onlyFolders.value_or(isFolder) == isFolder)
            items << std::make_shared<VextalItem>(
                dbGetCatItemToken(catalog.block().mCatID, id), parent, isFolder);
    }
    return items;
}

ItemList loadItemsOfCatalog(const ItemRef &folder, std::optional<bool> onlyFolders = {})
{
    const CatalogSnapshot catalog(folder->itemID());
    // 0 asks for the top level of the catalog.
    return itemsOf(
        catalog, catalog.children(folder->isCatalog() ? 0 : folder->itemSubID()), folder, onlyFolders);
}

ItemList catalogsIn(const ItemRef &folder)
{
    ItemList catalogs;
    for (const quint32 id : dbGetAllCatalogsInCatFolder(folder->itemID()))
        catalogs << VextalItem::itemWithCatalog(id, folder);
    return catalogs;
}

ItemList foldersIn(const ItemRef &folder)
{
    ItemList folders;
    for (const quint32 id : dbGetAllCatFoldersInFolder(folder->itemID()))
        folders << VextalItem::itemWithCatalogFolder(id, folder);
    return folders;
}

// A found child and the folder that has it in its list. Both are null if nothing was found. The
// parent is a plain pointer, so it is only good as long as something else keeps the folder alive.
struct Place {
    VextalItem *parent = nullptr;
    ItemRef item;
};

// Searches all children first, then their children.
template <typename Test>
Place search(VextalItem &folder, quint32 loadClass, const Test &matches)
{
    // A search may load the children of folders of this one class only. With a loadClass of 0 it
    // looks just at what is loaded already and never reads more from the database.
    const bool mayLoad = loadClass != 0 && folder.canExpand() && folder.itemClass() == loadClass;
    if (!folder.subNodesLoaded() && !mayLoad)
        return {};
    const ItemList children = folder.subNodes();
    for (const ItemRef &child : children) {
        if (matches(*child))
            return {&folder, child};
    }
    for (const ItemRef &child : children) {
        if (!child->canExpand())
            continue;
        // Goes all the way down in one child before the next one, so a match deep inside the first
        // child wins over one just below the second.
        if (Place place = search(*child, loadClass, matches); place.item)
            return place;
    }
    return {};
}

Place searchToken(VextalItem &folder, const pmrToken &token, quint32 loadClass = 0)
{
    return search(
        folder, loadClass, [&](const VextalItem &child) { return sameToken(child.token(), token); });
}

}

pmrToken VextalItem::parentToken() const
{
    switch (itemClass()) {
    case ItemClass::Catalog:
        return dbGetCatalogParentToken(itemID());
    case ItemClass::CatalogFolder:
        return dbGetCatFolderParentToken(itemID());
    case ItemClass::Item:
        return dbGetCatItemParentToken(itemID(), itemSubID());
    }
    return {};
}

ItemRef VextalItem::parentInScope() const
{
    const pmrToken above = parentToken();
    // A catID of 0 is the root of all catalog folders. It doesn't count as a parent, which also
    // ends the loop in parents() below it.
    return above.isNull() || above.catID == 0 ? nullptr : itemWithPMRToken(above);
}

ItemList VextalItem::parents() const
{
    ItemList chain;
    for (ItemRef above = parentInScope(); above; above = above->parentInScope())
        chain.prepend(above);
    return chain;
}

bool VextalItem::isContainedInItem(const VextalItem &catalog) const
{
    return catalog.isCatalog() && catalog.itemID() == catalogID();
}

std::optional<ItemList> VextalItem::loadSubNodes()
{
    // The item must be owned by a shared_ptr, otherwise shared_from_this() throws
    // std::bad_weak_ptr.
    const ItemRef self = shared_from_this();
    // This single child needs nothing from the database, so it is available before loading is
    // done.
    if (itemClass() == ItemClass::SourceListRoot)
        return ItemList{itemWithCatalogFolder(0, self)};
    // No list, as opposed to an empty one, means that the children aren't known yet. subNodes()
    // then keeps nothing and tries again at the next call.
    if (!databaseIsLoaded())
        return {};
    if (isCatalogFolder())
        return catalogsIn(self) + foldersIn(self);
    if (isCatalog() || isCatalogItem())
        return loadItemsOfCatalog(self);
    return {};
}

ItemList VextalItem::subNodes()
{
    if (!m_subNodes) {
        if (std::optional<ItemList> children = loadSubNodes())
            setSubNodes(std::move(*children));
    }
    return m_subNodes ? *m_subNodes : ItemList();
}

ItemList VextalItem::subNodesFoldersOnly()
{
    // Makes new items at each call and leaves m_subNodes alone, so these aren't the objects that
    // subNodes() returns. Other classes just get all their children.
    if ((isCatalog() || isCatalogItem()) && databaseIsLoaded())
        return loadItemsOfCatalog(shared_from_this(), true);
    return subNodes();
}

ItemRef VextalItem::subNodeAtIndex(qsizetype index)
{
    // An index out of range gives a null reference.
    return subNodes().value(index);
}

void VextalItem::setSubNodes(ItemList children)
{
    removeSubNodes();
    m_subNodes = std::make_unique<ItemList>(std::move(children));
}

void VextalItem::removeSubNodes()
{
    // Moving the list out leaves m_subNodes null at once, so the children count as not loaded,
    // while freeing what may be a large tree doesn't hold up the caller.
    if (const auto children = std::move(m_subNodes))
        freeInBackground(std::move(*children));
}

ItemList VextalItem::reloadSubNodes()
{
    removeSubNodes();
    return subNodes();
}

void VextalItem::appendNewSubNodes() { }

bool VextalItem::containsFolders() const
{
    // Both answers come from stored data, so no children have to be loaded.
    if (isCatalog())
        return dbGetCatalogIntegerData(itemID(), CatalogNumber::Folders) != 0;
    return m_isFolder && RealItem(*this).attribute(ItemAttribute::ContainsFolders);
}

ItemList VextalItem::allFiles() const
{
    const RealItem real(*this);
    if (!real.isCatalog() && !real.attribute(ItemAttribute::Folder))
        return {};
    const CatalogSnapshot catalog(real.catID);
    // Starts at 0 for a whole catalog or at the folder itself. The files have no parent set and
    // aren't added to the children of this item.
    return itemsOf(catalog, catalog.descendants(real.isItem() ? real.catItemID : 0), nullptr, false);
}

ItemList VextalItem::allCatalogsOfCatalogFolder(const ItemRef &folder)
{
    if (!folder || !folder->isCatalogFolder())
        return {};
    ItemList catalogs = catalogsIn(folder);
    // Goes through the inner folders as well, with the catalogs directly in a folder listed before
    // those further down.
    for (const ItemRef &inner : foldersIn(folder))
        catalogs += allCatalogsOfCatalogFolder(inner);
    return catalogs;
}

ItemList VextalItem::catalogListFromItemList(const ItemList &items)
{
    ItemList catalogs;
    QSet<quint32> taken;
    for (const ItemRef &item : items) {
        // Anything that is neither a catalog nor a catalog folder adds nothing, because
        // allCatalogsOfCatalogFolder() returns an empty list for it.
        for (const ItemRef &catalog : item->isCatalog() ? ItemList{item} : allCatalogsOfCatalogFolder(item)) {
            // A catalog can be in the list itself and also come from its folder. Only its first
            // appearance is kept, so the result follows the order of the items.
            if (!taken.contains(catalog->itemID()))
                catalogs << catalog;
            taken << catalog->itemID();
        }
    }
    return catalogs;
}

ItemRef VextalItem::findItemByToken(const pmrToken &token, quint32 loadClass)
{
    return searchToken(*this, token, loadClass).item;
}

ItemRef VextalItem::findItem(const VextalItem &item, quint32 loadClass)
{
    return findItemByToken(item.token(), loadClass);
}

ItemRef VextalItem::findItemByName(const QString &name, quint32 loadClass)
{
    // Stays alive until the search is over, as that reads the name of each child it tests.
    const ManyItemReads reads;
    const auto hasName = [&](const VextalItem &child) { return isEqualToString(child.name(), name, true); };
    return search(*this, loadClass, hasName).item;
}

ItemRef VextalItem::findParent(const VextalItem &item)
{
    // Without a loadClass, only loaded children are searched, so an item in a folder that was
    // never opened has no parent here.
    VextalItem *folder = searchToken(*this, item.token()).parent;
    return folder ? folder->shared_from_this() : nullptr;
}

ItemRef VextalItem::removeItemAndReturnParent(const VextalItem &item)
{
    const Place place = searchToken(*this, item.token());
    if (!place.item)
        return nullptr;
    // The search enters only folders with loaded children, so m_subNodes is set. The item leaves
    // just this list in memory, not its catalog.
    place.parent->m_subNodes->removeOne(place.item);
    return place.parent->shared_from_this();
}

int VextalItem::removeChild(const VextalItem &item)
{
    if (!m_canExpand)
        return Result::CannotExpand;
    if (!m_subNodes)
        return Result::ChildrenNotLoaded;
    // Compares tokens instead of objects, so the caller may pass another object for the same item.
    const auto child = std::ranges::find_if(
        *m_subNodes, [&](const ItemRef &one) { return sameToken(one->token(), item.token()); });
    if (child == m_subNodes->end())
        return Result::NoSuchChild;
    m_subNodes->erase(child);
    return Result::Ok;
}

int VextalItem::addChild(const ItemRef &item)
{
    if (!m_canExpand)
        return Result::Failed;
    // If the children weren't loaded yet, they already include the new item, and they aren't sorted by name.
    ItemList children = subNodes();
    // Adding an item that is already there changes nothing and still counts as a success.
    if (std::ranges::any_of(children, [&](const ItemRef &child) { return child->sameItem(*item); }))
        return Result::Ok;
    const ManyItemReads reads;
    const QString newName = item->name();
    // Finds the first child that sorts after the new name. In "a1", "a2", "a10", a new "a3" goes
    // before "a10"; an equal name goes behind the existing one, and the last name goes to the end.
    const auto behind = std::ranges::find_if(std::as_const(children),
        [&](const ItemRef &child) { return compareNaturalOrder(newName, child->name()) < 0; });
    children.insert(behind, item);
    // subNodes() returned a copy, so the changed list has to be set again. The old list is freed,
    // but the children live on because the new one shares them.
    setSubNodes(std::move(children));
    return Result::Ok;
}
