/*
 * Connects an icon grid to an item model and carries out what the window and the grid ask for.
 * makeGrid creates the grid and its IconViewSource, which supplies the cells, while the controller
 * itself is the grid's delegate for selection, menus, drags and keys. Indexes are rows of the
 * model's top level, so items and indexes are translated through the model. The selection lives in
 * the grid as rows; getSelection turns it into items and keeps that list until the selection or
 * the rows change. The methods that use the grid without testing it need makeGrid to have run.
 */
#include "browser/views/iconviewcontroller.h"

#include "browser/navigation/navigationbar.h"
#include "browser/views/iconviewsource.h"
#include "browser/views/views.texts.h"
#include "catalog/items/itemprefetch.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/storage/snapshot.h"
#include "controls/commands/itemmimedata.h"
#include "controls/commands/windowcontrollerprotocol.h"
#include "controls/iconview/iconview.h"
#include "controls/look/appearance.h"
#include "controls/models/itemmodel.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/text/stringutils.h"
#include "editing/panels/quickedit.h"
#include "inspector/commands/vextaldelegate.h"

VXNewIconViewController::VXNewIconViewController()
    : m_model(std::make_unique<VXItemModel>())
{
    // The list of selected items was collected by row, so it is given up whenever rows come, go or
    // change places.
    const auto forgetSelected = [this] { m_selected.reset(); };
    connect(m_model.get(), &VXItemModel::modelReset, this, forgetSelected);
    connect(m_model.get(), &VXItemModel::rowsInserted, this, forgetSelected);
    connect(m_model.get(), &VXItemModel::rowsRemoved, this, forgetSelected);
    connect(m_model.get(), &VXItemModel::layoutChanged, this, forgetSelected);
}

VXNewIconViewController::~VXNewIconViewController()
{
    // The grid belongs to the widgets and may be gone already or live on for a while. If it lives
    // on, it must not call a deleted delegate.
    if (m_grid)
        m_grid->setDelegate(nullptr);
}

QSRIconView *VXNewIconViewController::makeGrid(QSRIconViewMode mode)
{
    m_grid = new QSRIconView;
    m_grid->setMode(mode);
    m_grid->setAccessibleName(Text::ItemsAsIcons());
    m_grid->setCanSelectItems(true);
    m_grid->setCanSelectMultipleItems(true);
    m_grid->registerForDraggedTypes(ItemMimeData::itemsType, VXVextalDelegate::dropTypes());
    m_grid->setDelegate(this);
    m_source = std::make_unique<IconViewSource>(*m_grid, *m_model);
    Prefs::sortFoldersTogether.observe(m_source.get(), [this] { updateSortOrder(); });
    Notifications::center().observe(Notify::CaptureDateChanged, m_source.get(), [this](const pmrToken &item) {
        const auto isCaptureDate = [](const SortDescriptor &step) { return step.key == "EXIFCrDate"; };
        // A new date moves an item only if the capture date is among the sort steps, and it need
        // not be the first: sorting by name and then by EXIFCrDate counts too. During a bulk
        // change the view doesn't follow single items.
        if (!isInBulkChange() && std::ranges::any_of(sortDescriptors(), isCaptureDate))
            keepInSight(item);
    });
    return m_grid;
}

QWidget *VXNewIconViewController::makeView()
{
    makeGrid(QSRIconViewMode::Grid);
    setCellSize(windowController()->rowSize());
    return m_grid;
}

void VXNewIconViewController::dropItems()
{
    // The grid loses its delegate first and then, in the destructor of the source, its data
    // source. So it can't ask for items while the base class drops them.
    if (m_grid)
        m_grid->setDelegate(nullptr);
    m_source.reset();
    ModelViewController::dropItems();
}

void VXNewIconViewController::readItems()
{
    ModelViewController::readItems();
    m_grid->scrollIndexToVisible(0);
    allowRearranging();
}

void VXNewIconViewController::allowRearranging()
{
    const ItemRef root = rootItem();
    // Items can be moved by hand only in an album that is shown unsorted, since a sort order would
    // decide their places instead. There may be no root or no navigation bar yet, in which case
    // moving is off.
    m_grid->setCanRearrangeOrder(root && root->isAlbum() && navBar() && navBar()->isUnsorted());
}

void VXNewIconViewController::updateSortOrder()
{
    allowRearranging();
    if (sortAgain())
        m_grid->scrollIndexToVisible(m_grid->selectionIndexes().last());
}

void VXNewIconViewController::displayFilterValuesChanged()
{
    // Remembers the item at the top and not its index, because the base class may move or hide
    // items. Afterwards the grid scrolls only if that item has left the visible part.
    const ItemRef top = tavrolindItemAtIndex(indexOfFirstVisibleItem());
    ModelViewController::displayFilterValuesChanged();
    if (const int index = indexOfTavrolindItem(top); !m_grid->visibleItems().contains(index))
        m_grid->scrollToFirstItemIndex(index);
}

void VXNewIconViewController::prepareAppearance()
{
    const KVAppearance &appearance = KVAppearance::singleton();
    m_grid->setBackgroundColor(appearance.windowBackgroundColor());
    m_grid->setTextColor(appearance.labelColor());
    m_grid->setTextAuxColor(appearance.secondaryTextColor());
}

void VXNewIconViewController::itemChanged(const pmrToken &item, Change change)
{
    if (change == Change::CatalogData)
        m_source->pictures().itemChanged(item);
    ModelViewController::itemChanged(item, change);
}

void VXNewIconViewController::bulkChangeDone()
{
    ModelViewController::bulkChangeDone();
    m_source->pictures().allItemsChanged();
}

QWidget *VXNewIconViewController::actualView() const
{
    return m_grid;
}

int VXNewIconViewController::numItemsInView() const
{
    return m_model->rowCount();
}

ItemRef VXNewIconViewController::tavrolindItemAtIndex(int index) const
{
    return m_model->itemAt(m_model->index(index, 0));
}

int VXNewIconViewController::indexOfTavrolindItem(const ItemRef &item) const
{
    return item ? m_model->indexOf(identityOf(*item)).row() : noItem;
}

int VXNewIconViewController::numSelected() const
{
    // Gives 0 once the grid is gone. getSelection relies on this to return before it uses the
    // grid.
    return m_grid ? m_grid->selectionIndexes().count() : 0;
}

void VXNewIconViewController::newSelection()
{
    // The old list has to go before anybody hears of the change, since listeners may call
    // getSelection at once.
    m_selected.reset();
    selectionDidChange();
}

ItemList VXNewIconViewController::getSelection() const
{
    const ItemList items = m_model->shownItems({});
    if (numSelected() == 0)
        return {};
    // If everything is selected, the model's own list is returned without collecting anything.
    // selectItems has the matching shortcut for such a list.
    if (numSelected() == items.size())
        return items;
    if (!m_selected) {
        m_selected = listWithRoom(numSelected());
        const RowSelection &rows = m_grid->selectionIndexes();
        // Goes through the selected rows in ascending order until next() gives a negative number,
        // so the items come in the order shown: rows 2, 5 and 9 give the items at these three
        // places.
        for (int index = rows.first(); index >= 0; index = rows.next(index)) {
            prefetchAhead(items, index);
            m_selected->append(items[index]);
        }
    }
    return *m_selected;
}

int VXNewIconViewController::indexOfFirstSelectedItem() const
{
    return m_grid ? m_grid->selectionIndexes().first() : noItem;
}

void VXNewIconViewController::selectItems(const ItemList &items)
{
    if (items.isEmpty())
        return;
    const ItemList shown = m_model->shownItems({});
    RowSelection selection(int(shown.size()));
    if (haveSameObjects(items, shown)) {
        selection.selectAll();
    } else {
        QSet<pmrToken> missing;
        missing.reserve(items.size());
        for (const ItemRef &item : items)
            missing.insert(identityOf(*item));
        // Each row found takes its item out of the set, and once the set is empty the remaining
        // rows aren't looked up anymore. With B and D wanted among A, B, C, D and E, rows 1 and 3
        // are selected and E is not looked up. An item listed twice counts once.
        selection.reset(int(shown.size()),
            [&](int index) { return !missing.isEmpty() && missing.remove(identityOf(*shown[index])); });
        // If none is shown, such as after an update, the arrow keys go on from the same place.
        if (const RowSelection &before = m_grid->selectionIndexes(); selection.isEmpty())
            selection.keepPlaceOf(before, before.rowBefore());
    }
    // Has to read the last row before the selection is moved into the grid, because its content
    // can't be relied on after that.
    m_grid->scrollIndexToVisible(selection.last());
    m_grid->setSelection(std::move(selection));
}

void VXNewIconViewController::selectItemAtIndex(int index)
{
    m_grid->selectItem(index, false);
}

void VXNewIconViewController::selectAll()
{
    m_grid->selectAll();
}

void VXNewIconViewController::invertSelection()
{
    RowSelection selection = m_grid->selectionIndexes();
    selection.invert();
    // The old anchor may just have been deselected, so it moves to the first row now selected.
    // With rows 1 and 2 of five selected before, rows 0, 3 and 4 are selected and the anchor is 0.
    selection.setAnchor(selection.first());
    m_grid->setSelection(std::move(selection));
}

int VXNewIconViewController::indexOfFirstVisibleItem() const
{
    return m_grid->visibleItems().first;
}

void VXNewIconViewController::scrollItemAtIndexToVisible(int index)
{
    m_grid->scrollIndexToVisible(index);
}

void VXNewIconViewController::scrollItemAtIndexToTop(int index)
{
    m_grid->scrollToFirstItemIndex(index);
}

Result VXNewIconViewController::print(QPrinter &printer)
{
    return m_grid->print(printer);
}

int VXNewIconViewController::minCellSize() const
{
    return QSRIconView::minimumCellWidth;
}

int VXNewIconViewController::maxCellSize() const
{
    return QSRIconView::maximumCellWidth;
}

void VXNewIconViewController::setCellSize(int size)
{
    // Sizes also come from the window's row size, which need not fit the grid. One outside the
    // limits becomes the nearest limit.
    size = std::clamp(size, minCellSize(), maxCellSize());
    m_grid->setCellSize({size, size});
}

void VXNewIconViewController::cellSizeWasChanged(int width)
{
    windowController()->cellSizeWasChanged(width);
}

int VXNewIconViewController::itemIndexForString(const QString &typed) const
{
    const ManyItemReads reads;
    const ItemList items = m_model->shownItems({});
    // Finds the first match in the order shown, not the best one: "ber" stops at "Bern.jpg" if
    // that comes before "Ber.jpg". An empty text matches the first item.
    const auto found = std::ranges::find_if(
        items, [&](const ItemRef &item) { return item->name().startsWith(typed, Qt::CaseInsensitive); });
    return found == items.end() ? noItem : int(found - items.begin());
}

QColor VXNewIconViewController::getLabelColorForItemAtIndex(int index) const
{
    return tavrolindItemAtIndex(index)->labelColor();
}

void VXNewIconViewController::menuNeedsUpdate(QMenu &menu)
{
    hub().prepareContextMenu(&menu, getSelection(), windowController());
}

QMimeData *VXNewIconViewController::writeSelectionToPasteboard()
{
    return hub().writeItems(getSelection());
}

Qt::DropActions VXNewIconViewController::dragActions(const QMimeData &data) const
{
    return VXVextalDelegate::dragActions(data);
}

void VXNewIconViewController::toggleQuickLook(bool wasSpaceKey)
{
    hub().toggleQuickLook(getSelection(), wasSpaceKey, m_grid);
}

void VXNewIconViewController::showQuickEditForItemAtIndex(int index, const QPoint &inWindow)
{
    // An index without an item shows nothing. The whole selection goes along with the item that
    // was pointed at.
    if (const ItemRef item = tavrolindItemAtIndex(index))
        TavQuickEditController::singleton().showItem(item, inWindow, m_grid->window(), getSelection());
}

void VXNewIconViewController::closeQuickEdit()
{
    TavQuickEditController::singleton().closeQuickEdit();
}
