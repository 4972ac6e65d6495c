/*
 * Remembers the first visible item and the selection of a view, so that they can be found again
 * after the items of a catalog were replaced. Items of that catalog are kept as paths and looked
 * up anew, while others are kept as they are.
 */
#include "browser/placeinview.h"

#include "catalog/itemlookups.h"
#include "catalog/vextalitem.h"
#include "controls/viewcontrollerprotocol.h"

PlaceInView::PlaceInView(const VextalViewControllerProtocol &view, quint32 catalog)
    : m_catalog(catalog)
    , m_firstVisible(markOf(view.tavrolindItemAtIndex(view.indexOfFirstVisibleItem())))
{
    constexpr int mostLookups = 5000; // a larger selection is let go as a whole
    // With 5000 items the selection is kept, with 5001 it stays empty.
    if (view.numSelected() > mostLookups)
        return;
    for (const ItemRef &item : view.getSelection())
        m_selection.append(markOf(item));
}

PlaceInView::Mark PlaceInView::markOf(const ItemRef &item) const
{
    if (item && item->isCatalogItem() && item->itemID() == m_catalog)
        return {nullptr, item->pathInCatalog(false, false)};
    return {item, {}};
}

ItemRef PlaceInView::itemNow(const Mark &mark) const
{
    if (mark.path.isEmpty())
        return mark.item;
    // The path may no longer exist in the catalog. selection() then leaves the item out.
    const quint32 id = dbFindCatItemByFinderPath(m_catalog, mark.path);
    return id == noID ? nullptr : VextalItem::itemWithCatItem(m_catalog, id);
}

ItemList PlaceInView::selection() const
{
    ItemList items;
    for (const Mark &mark : m_selection) {
        if (const ItemRef item = itemNow(mark))
            items.append(item);
    }
    return items;
}
