#include "browser/views/modelviewcontroller.h"

#include "browser/navigation/navigationbar.h"
#include "catalog/items/vextalitem.h"
#include "controls/models/itemmodel.h"
#include "core/base/runloop.h"

int ModelViewController::numUnfilteredItems() const
{
    return model().unfilteredCount();
}

SortDescriptors ModelViewController::sortDescriptors() const
{
    return navBar() ? navBar()->sortDescriptors() : SortDescriptors();
}

void ModelViewController::dropItems()
{
    m_changed.clear();
    model().setRoot(nullptr);
}

void ModelViewController::readItems()
{
    ModelViewController::dropItems(); // otherwise the old items would be sorted and filtered first
    model().setOrder(sortDescriptors());
    applyFilter();
    model().setRoot(rootItem());
}

void ModelViewController::appendItems(bool resort)
{
    model().appendNewChildren(resort);
    itemCountDidChange();
}

bool ModelViewController::sortAgain()
{
    const SortDescriptors order = sortDescriptors();
    if (order == model().order()) {
        const bool mayMove = !m_changed.isEmpty();
        placeChangedItems();
        return mayMove;
    }
    m_changed.clear();
    model().setOrder(order);
    return true;
}

void ModelViewController::applyFilter()
{
    model().setFilter(
        [this](const ItemList &items) { return navBar() ? navBar()->filteredItems(items) : items; });
}

void ModelViewController::displayFilterValuesChanged()
{
    applyFilter();
    itemCountDidChange();
}

// The rows below a duplicate are its copies, in whatever folder they are.
static bool isOfDuplicates(const VXItemModel &model)
{
    return model.root() && model.root()->itemClass() == ItemClass::DuplicatesRoot;
}

void ModelViewController::itemAdded(const pmrToken &item)
{
    if (isOfDuplicates(model()))
        return;
    placeChangedItems(); // its position is searched for in a sorted list
    model().addItem(*VextalItem::itemWithPMRToken(item));
    repaint(); // folders above it have new sizes
}

void ModelViewController::itemDeleted(const pmrToken &item)
{
    model().removeItem(item);
    repaint();
}

void ModelViewController::itemMoved(const pmrToken &item)
{
    if (isOfDuplicates(model()))
        return itemChanged(item, Change::Name);
    placeChangedItems();
    model().moveItem(*VextalItem::itemWithPMRToken(item));
    repaint();
}

void ModelViewController::itemChanged(const pmrToken &item, Change change)
{
    model().itemChanged(item);
    m_changed.insert(item);
    if (change != Change::Name)
        return;
    if (!std::exchange(m_willPlaceThem, true))
        RunLoop::after(
            0, this, [this] { placeChangedItems(); }, RunLoop::During::Always);
    keepInSight(item);
}

void ModelViewController::placeChangedItems()
{
    m_willPlaceThem = false;
    if (!m_changed.isEmpty())
        model().placeAgain(std::exchange(m_changed, {}));
}

// Later, because the edit may have ended with a click on another item.
void ModelViewController::keepInSight(const pmrToken &changed)
{
    RunLoop::after(0, this, [this, changed] {
        if (!rootItem()) // the view is no longer shown
            return;
        placeChangedItems();
        const int index = indexOfFirstSelectedItem();
        const ItemRef selected = tavrolindItemAtIndex(index);
        if (selected && sameToken(selected->realToken(), changed))
            scrollItemAtIndexToVisible(index);
    });
}

void ModelViewController::bulkChangeDone()
{
    if (const ItemRef root = model().root())
        root->removeSubNodes();
    m_changed.clear();
    model().reload();
    selectionDidChange(); // the contents of selected items may have changed
    itemCountDidChange();
}
