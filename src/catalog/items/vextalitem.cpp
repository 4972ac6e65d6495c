/*
 * Makes the objects for catalogs, folders, items and search hits from their tokens, and compares
 * them by what they stand for. The functions that create items lead to itemWithPMRToken(), which
 * looks up the maker for the token's class, so registerKind() has to be called before. Questions
 * about the catalog go through realToken(), which is null for a hit unless its subclass knows
 * better.
 */
#include "catalog/items/realitem.h"

#include "catalog/entries/itemlookups.h"
#include "core/base/format.h"

#include <QHash>

static_assert(sizeof(VextalItem) <= 64, "millions are made");

namespace {

// Filled at startup, before any thread creates items.
QHash<quint32, VextalItem::Maker> &makers()
{
    // Being local, the table is built on the first call, so registerKind() also works while other
    // static objects are being initialized.
    static QHash<quint32, VextalItem::Maker> byClass;
    return byClass;
}

// Item isn't among these classes, because only its attribute tells whether it is a folder. The
// constructor combines both answers.
bool isContainerClass(quint32 itemClass)
{
    using namespace ItemClass;
    constexpr quint32 containers[] = {
        ItemClass::Catalog, CatalogFolder, FoundSet, AlbumsRoot, Album, SmartFoldersRoot};
    return std::ranges::find(containers, itemClass) != std::end(containers);
}

bool namesFolder(const pmrToken &token)
{
    // The class must be tested first. In other tokens the two numbers mean something else, such as
    // the set and the hit for a FoundItem, and would lead the lookup to an unrelated item.
    return token.theClass == ItemClass::Item
        && dbGetCatItemAttribute(token.catID, token.catItemID, ItemAttribute::Folder);
}

}

// Looks up the folder attribute once, at creation. Where the answer is already known, the other
// constructor saves this lookup.
VextalItem::VextalItem(const pmrToken &token, const ItemRef &parent)
    : VextalItem(token, parent, namesFolder(token))
{
}

VextalItem::VextalItem(const pmrToken &token, const ItemRef &parent, bool isFolder)
    : m_token(token)
    , m_canExpand(isFolder || isContainerClass(token.theClass))
    , m_isFolder(isFolder)
    , m_parent(parent)
{
}

VextalItem::~VextalItem()
{
    removeSubNodes();
}

// Registering a class again replaces its maker. The table has no lock, so a call while other
// threads create items would be a data race.
void VextalItem::registerKind(quint32 itemClass, Maker maker)
{
    makers().insert(itemClass, maker);
}

ItemRef VextalItem::itemWithPMRToken(const pmrToken &token, const ItemRef &parent)
{
    // A class without a maker gives a null one here and gets a plain VextalItem.
    const Maker maker = makers().value(token.theClass);
    return maker ? maker(token, parent) : std::make_shared<VextalItem>(token, parent);
}

ItemRef VextalItem::itemWithCatalog(quint32 catalog, const ItemRef &parent)
{
    return itemWithPMRToken(dbGetCatalogToken(catalog), parent);
}

ItemRef VextalItem::itemWithCatalogFolder(quint32 folder, const ItemRef &parent)
{
    return itemWithPMRToken(dbGetCatFolderToken(folder), parent);
}

ItemRef VextalItem::itemWithCatItem(quint32 catalog, quint32 item, const ItemRef &parent)
{
    return itemWithPMRToken(dbGetCatItemToken(catalog, item), parent);
}

ItemRef VextalItem::itemWithFoundSet(quint32 set, const ItemRef &parent)
{
    return itemCreateMetaItem(ItemClass::FoundSet, set, parent);
}

ItemRef VextalItem::itemWithFoundItem(quint32 set, quint32 hit, const ItemRef &parent)
{
    return itemWithPMRToken({ItemClass::FoundItem, set, hit}, parent);
}

ItemRef VextalItem::itemCreateMetaItem(quint32 itemClass, quint32 baseID, const ItemRef &parent)
{
    return itemWithPMRToken({itemClass, baseID, 0}, parent);
}

ItemRef VextalItem::itemWithName(const QString &name, quint32 folder, quint32 catalog)
{
    const quint32 item = dbFindItemInFolder(catalog, folder, name);
    return item == noID ? nullptr : itemWithCatItem(catalog, item);
}

ItemRef VextalItem::copyWithParent(const ItemRef &parent) const
{
    // Goes through the maker again, so the copy gets the kind registered for its class.
    return itemWithPMRToken(m_token, parent);
}

// Copies only the list: the items in it are the same objects as before. Leaves out those whose
// file name ends in ".xmp" in upper or lower case.
ItemList VextalItem::deepCopyNoXMPOf(const ItemList &items)
{
    const ManyItemReads reads;
    ItemList kept = items;
    kept.removeIf(
        [](const ItemRef &item) { return item->fileName().endsWith(u".xmp", Qt::CaseInsensitive); });
    return kept;
}

pmrToken VextalItem::realToken() const
{
    return isFoundItem() ? pmrToken() : m_token; // subclasses know what a hit has found
}

ItemRef VextalItem::realCatItem()
{
    // A hit gives a new object without a parent. Anything else returns itself, which requires that
    // a shared_ptr already owns it; otherwise shared_from_this() throws.
    return isFoundCatalogItem() ? itemWithPMRToken(realToken()) : shared_from_this();
}

quint32 VextalItem::catalogID() const
{
    const RealItem real(*this);
    return real.hasCatalog() ? real.catID : noID;
}

bool VextalItem::sameItem(const VextalItem &other) const
{
    // Compares what the items stand for, so a hit equals the catalog item it has found. If either
    // has no real token, they must be the same object or have the same token of their own that
    // isn't null.
    const pmrToken mine = realToken(), theirs = other.realToken();
    if (mine.isNull() || theirs.isNull()) // two hits that found nothing aren't the same
        return this == &other || (!m_token.isNull() && sameToken(m_token, other.m_token));
    return sameToken(mine, theirs);
}

int VextalItem::compareCatIDs(const VextalItem &other) const
{
    const quint32 theirs = other.catalogID();
    // Gives 1, 0 or -1. A difference of the unsigned IDs could get the wrong sign: 1 - 4000000000
    // wraps around to 294967297.
    return (itemID() > theirs) - (itemID() < theirs);
}

QString VextalItem::description() const
{
    // What itemID() and itemSubID() mean depends on the class: catalog and item for an Item, set
    // and hit for a FoundItem. Classes without a case reach the text at the end.
    switch (itemClass()) {
    case ItemClass::Catalog:
        return formatText("catalog ID: %u, name=%@", {itemID(), name()});
    case ItemClass::FileCheckResults:
        return formatText("FileCheck results for catalog %u", {itemID()});
    case ItemClass::CatalogFolder:
        return formatText("catFolder ID: %u, name=%@", {itemID(), name()});
    case ItemClass::Item:
        return formatText("catItem catID: %u, itemID: %u, name=%@", {itemID(), itemSubID(), name()});
    case ItemClass::FoundSet:
        return formatText("foundSet ID: %u", {itemID()});
    case ItemClass::FoundItem:
        return formatText("foundItem: %@  (ID %u , findSet %u)", {name(), itemSubID(), itemID()});
    case ItemClass::Library:
        return "VextalItem LIBRARY";
    case ItemClass::AlbumsRoot:
        return "VextalItem ALBUMS";
    case ItemClass::Album:
        return formatText("album ID: %u, name=%@", {itemID(), name()});
    case ItemClass::SmartFoldersRoot:
        return "VextalItem SMART FOLDERS";
    }
    return "Unknown VextalItem";
}
