#include "browser/itemwindow/placeinview.h"

#include "catalog/entries/itemlookups.h"
#include "catalog/items/vextalitem.h"
#include "controls/commands/viewcontrollerprotocol.h"

PlaceInView::PlaceInView(const VextalViewControllerProtocol &view, quint32 catalog)
    : m_catalog(catalog)
    , m_firstVisible(markOf(view.tavrolindItemAtIndex(view.indexOfFirstVisibleItem())))
{
    constexpr int mostLookups = 5000; // a larger selection is cleared completely
    if (view.numSelected() > mostLookups)
        return;
    for (const ItemRef &item : view.getSelection())
        m_selection.append(markOf(item));
}

PlaceInView PlaceInView::outsideOf(quint32 catalog, const VextalViewControllerProtocol &view)
{
    PlaceInView place(view, catalog);
    const auto isInside = [](const Mark &mark) { return !mark.path.isEmpty(); };
    place.m_selection.removeIf(isInside);
    if (isInside(place.m_firstVisible))
        place.m_firstVisible = {};
    return place;
}

PlaceInView::Mark PlaceInView::markOf(const ItemRef &item) const
{
    if (!item || !item->isCatalogItem() || item->itemID() != m_catalog)
        return {item, {}};
    Mark mark;
    for (ItemRef step = item; step && step->isCatalogItem(); step = step->parentInScope())
        mark.path.prepend(step->name());
    return mark;
}

ItemRef PlaceInView::itemNow(const Mark &mark) const
{
    if (mark.path.isEmpty())
        return mark.item;
    quint32 id = 0;
    for (const QString &name : mark.path) {
        id = dbFindItemInFolder(m_catalog, id, name);
        if (id == noID)
            return nullptr;
    }
    return VextalItem::itemWithCatItem(m_catalog, id);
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
