/*
 * Keeps a view's rows in order while items are read, added, renamed, moved or replaced by an
 * update. Rows aren't always sorted at once: m_isUnsorted says that some may stand in the wrong
 * place, and m_renamed holds items whose new names still have to be sorted in. placeChangedItems()
 * settles both. Around an update or a bulk change, rememberOrder() and restoreOrder() carry an
 * unsorted arrangement over to the new items.
 */
#include "browser/views/modelviewcontroller.h"

#include "browser/navigation/navigationbar.h"
#include "catalog/items/vextalitem.h"
#include "controls/models/itemmodel.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"

void ModelViewController::loadVXViewIntoView(QWidget *container, VextalWindowControllerProtocol *window)
{
    ItemViewController::loadVXViewIntoView(container, window);
    // The arrangement has to be taken while the model still holds the old items.
    Notifications::center().observe(
        {Notify::CatalogWillUpdate, Notify::CatalogUpdatedElsewhere}, this, [this] { rememberOrder(); });
}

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
    // A call of placeChangedItems() that still waits in the run loop then finds no renamed items.
    m_renamed.clear();
    model().setRoot(nullptr);
}

void ModelViewController::readItems()
{
    ModelViewController::dropItems(); // otherwise the old items would be sorted and filtered first
    // Order and filter are set while the model is empty, so they already apply when the new root
    // brings in its children.
    model().setOrder(sortDescriptors());
    applyFilter();
    model().setRoot(rootItem());
    restoreOrder();
}

void ModelViewController::rememberOrder()
{
    constexpr int mostRemembered = 100'000; // takes about 0.2 seconds; a longer list is sorted again
    // A list in proper order needs no memory, because sorting the new items gives the same result.
    const bool remembers = m_isUnsorted && model().unfilteredCount() <= mostRemembered;
    // The root goes first; restoreOrder() uses it to recognize the list.
    m_before = remembers ? RememberedItems(ItemList{model().root()} + model().allItems()) : RememberedItems();
}

void ModelViewController::restoreOrder()
{
    reopenFolders(); // first, because their contents also keep their order
    // The memory is emptied here, so it serves for one reading only.
    const ItemList before = std::exchange(m_before, {}).find();
    const ItemRef root = model().root(), rootBefore = before.value(0);
    // The old arrangement returns only under the same root. If nothing was remembered, rootBefore
    // is null and the rows stay as the model sorted them.
    m_isUnsorted = root && rootBefore && root->sameItem(*rootBefore);
    if (m_isUnsorted)
        model().arrangeAs(before);
}

void ModelViewController::appendItems(bool resort)
{
    model().appendNewChildren(resort);
    itemCountDidChange();
}

void ModelViewController::appendSorted(const ItemList &items)
{
    model().appendNewChildren(true, items);
    itemCountDidChange();
}

bool ModelViewController::sortAgain()
{
    const SortDescriptors order = sortDescriptors();
    if (order == model().order()) {
        // Must be read before placeChangedItems(), which resets both.
        const bool mayMove = m_isUnsorted || !m_renamed.isEmpty();
        placeChangedItems();
        return mayMove;
    }
    // A new order sorts all rows, so nothing is left to be placed.
    m_renamed.clear();
    m_isUnsorted = false;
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
    if (!m_renamed.isEmpty())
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
    // Rows in a list of duplicates don't depend on folders, so a move is handled like a change of
    // name.
    if (isOfDuplicates(model()))
        return itemChanged(item, Change::Name);
    if (!m_renamed.isEmpty())
        placeChangedItems();
    model().moveItem(*VextalItem::itemWithPMRToken(item));
    repaint();
}

void ModelViewController::itemChanged(const pmrToken &item, Change change)
{
    model().itemChanged(item);
    // Only a new name in a list sorted by name moves its row soon. After other changes the row
    // stays where it is, and m_isUnsorted records that it is misplaced; once set, the flag stays
    // until the rows are sorted or read again.
    if (change != Change::Name || sortSelectorString(model().order()) != "name") {
        m_isUnsorted = m_isUnsorted || model().isMisplaced(item);
        return;
    }
    // Only the first of several renamed items schedules the call, and the others join it through
    // m_renamed. So this test has to come before the insertion.
    if (m_renamed.isEmpty())
        RunLoop::after(
            0, this, [this] { placeChangedItems(); }, RunLoop::During::Always);
    m_renamed.insert(item);
    keepInSight(item);
}

void ModelViewController::placeChangedItems()
{
    const QSet<pmrToken> renamed = std::exchange(m_renamed, {});
    // Setting the same order again sorts all rows, including the renamed ones; otherwise only
    // those are placed again. Both fields are reset first, so a second call does nothing.
    if (std::exchange(m_isUnsorted, false))
        model().setOrder(model().order());
    else if (!renamed.isEmpty())
        model().placeAgain(renamed);
}

// Later, because the edit may have ended with a click on another item.
void ModelViewController::keepInSight(const pmrToken &changed)
{
    RunLoop::after(0, this, [this, changed] {
        if (!rootItem()) // the view is no longer shown
            return;
        // The row needs its final place before its index is taken. It does no harm if the call
        // scheduled by itemChanged() has already done this.
        placeChangedItems();
        const int index = indexOfFirstSelectedItem();
        const ItemRef selected = tavrolindItemAtIndex(index);
        // If another item has been selected meanwhile, the list doesn't scroll back to the renamed
        // one.
        if (selected && sameToken(selected->realToken(), changed))
            scrollItemAtIndexToVisible(index);
    });
}

void ModelViewController::bulkChangeDone()
{
    // An arrangement remembered when an update was announced is kept. Otherwise it is taken now,
    // before the old children are removed.
    if (m_before.count() == 0)
        rememberOrder();
    if (const ItemRef root = model().root())
        root->removeSubNodes();
    model().reload();
    restoreOrder();
    selectionDidChange(); // the contents of selected items may have changed
    itemCountDidChange();
}
