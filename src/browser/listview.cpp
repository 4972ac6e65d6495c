#include "browser/listview.h"

#include "browser/listcolumns.h"
#include "browser/listheader.h"
#include "browser/listmodel.h"
#include "browser/navigationbar.h"
#include "browser/outlinehub.h"
#include "catalog/vextalitem.h"
#include "controls/outlineview.h"
#include "core/notificationnames.h"
#include "core/notifications.h"
#include "core/preferences.h"
#include "core/runloop.h"
#include "core/texts.h"
#include "inspector/vextaldelegate.h"

#include <QApplication>

static void writeEditedValue(const ItemRef &item, int column, const QString &text)
{
    const bool isDone = column == ListModel::nameColumn
        ? !text.isEmpty() && item->renameTo(text) == 0
        : item->setString(text, listColumns()[column].editedString) == 0;
    if (!isDone)
        QApplication::beep();
}

QWidget *VXOutlineViewController::makeView()
{
    m_model = new ListModel;
    m_outline = new KVOutlineView(m_model);
    m_model->setParent(m_outline);
    m_outline->setAlternatingRowColors(true);
    m_outline->setAccessibleName(StringFromTable(1100, 4720));
    m_header = new ListHeader(*m_outline, *m_model);
    connect(m_header, &ListHeader::sortMayHaveChanged, this, [this] { applySort(); });
    applyFilter();
    connectOutline();
    followPreferences();
    Notifications::center().observe(Notify::CatalogUpdated, this, [this](const std::any &object) {
        if (const auto *catalog = std::any_cast<pmrToken>(&object))
            reopenCatalog(*catalog);
    });
    return m_outline;
}

void VXOutlineViewController::connectOutline()
{
    m_outline->keys = {
        .tabKeyPressed = [this](bool shift) { tabKeyPressed(shift); },
        .toggleQuickLook =
            [this] { VXVextalDelegate::sharedDelegate().toggleQuickLook(getSelection(), true, m_outline); },
        .deleteSelectedItems = [this] { deleteSelectedItems(); },
        .deleteSelectedItemsANDOriginalFiles = [this] { deleteSelectedItemsANDOriginalFiles(); },
        .openItems = [this] { openItems(); },
    };
    offerDragAndDrop(*m_outline, *m_model);
    offerContextMenu(*m_outline, windowController());
    connect(m_outline, &KVOutlineView::edited, this, writeEditedValue);
    connect(m_outline, &KVOutlineView::selectedItemsChanged, this, [this] { selectionDidChange(); });
    connect(m_outline, &KVOutlineView::focusEntered, this, [this] { selectionDidChange(); });
    connect(m_outline, &QTreeView::expanded, this, [this] { itemCountDidChange(); });
    connect(m_outline, &QTreeView::collapsed, this, [this](const QModelIndex &folder) {
        m_model->close(folder);
        itemCountDidChange();
    });
}

void VXOutlineViewController::followPreferences()
{
    const auto applyTextSize = [this] {
        m_outline->setFontSize(VXPrefsManager::singleton().prefGetNumber("gViewTextSize", 13, 6, 96));
    };
    applyTextSize();
    UserDefaults &defaults = UserDefaults::standard();
    defaults.observe("gViewTextSize", this, applyTextSize);
    for (const char *key : {"showFilenameSuffix", "drawColorLabelOnName"})
        defaults.observe(key, this, [this] { m_outline->viewport()->update(); });
}

void VXOutlineViewController::dropItems()
{
    m_outline->disconnect(this);
    m_outline->keys = {};
    delete std::exchange(m_header, nullptr);
    m_misplaced.clear();
    m_model->setRoot(nullptr);
}

void VXOutlineViewController::readItems()
{
    m_misplaced.clear();
    m_model->setRoot(nullptr); // or the old rows would be sorted first
    m_header->setRoot(rootItem());
    m_model->setOrder(m_header->sortDescriptors());
    m_model->setRoot(rootItem());
}

void VXOutlineViewController::appendItems(bool resort)
{
    m_model->appendNewChildren(resort);
    itemCountDidChange();
}

void VXOutlineViewController::applySort()
{
    const SortDescriptors order = m_header->sortDescriptors();
    if (order == m_model->order())
        return;
    m_misplaced.clear();
    m_model->setOrder(order);
    scrollItemAtIndexToVisible(indexOfFirstSelectedItem());
}

void VXOutlineViewController::applyFilter()
{
    m_model->setFilter(
        [this](const ItemList &items) { return navBar() ? navBar()->filteredItems(items) : items; });
}

void VXOutlineViewController::displayFilterValuesChanged()
{
    applyFilter();
    itemCountDidChange();
}

void VXOutlineViewController::itemAdded(const pmrToken &item)
{
    placeChangedItems(); // its place is looked for among sorted rows
    m_model->addItem(*VextalItem::itemWithPMRToken(item));
    m_outline->viewport()->update(); // the sizes of the folders above it
}

void VXOutlineViewController::itemDeleted(const pmrToken &item)
{
    m_model->removeItem(item);
    m_outline->viewport()->update();
}

void VXOutlineViewController::itemMoved(const pmrToken &item)
{
    placeChangedItems();
    m_model->moveItem(*VextalItem::itemWithPMRToken(item));
    m_outline->viewport()->update();
}

bool VXOutlineViewController::mayMoveItem(Change change) const
{
    const auto sortsBy = [this](const char *key) {
        return std::ranges::any_of(
            m_model->order(), [&](const SortDescriptor &step) { return step.key == key; });
    };
    switch (change) {
    case Change::Label:
        return sortsBy("label");
    case Change::Rating:
        return sortsBy("starRatingString");
    case Change::Comment:
        return sortsBy("comment");
    case Change::Keywords:
        return sortsBy("tags");
    case Change::Name:
        return true;
    default:
        return sortSelectorString(m_model->order()) != "name";
    }
}

void VXOutlineViewController::itemChanged(const pmrToken &item, Change change)
{
    m_model->itemChanged(item);
    if (!mayMoveItem(change))
        return;
    if (m_misplaced.isEmpty())
        RunLoop::after(
            0, this, [this] { placeChangedItems(); }, RunLoop::During::Always);
    m_misplaced.insert(item);
}

void VXOutlineViewController::placeChangedItems()
{
    if (!m_misplaced.isEmpty())
        m_model->placeAgain(std::exchange(m_misplaced, {}));
}

void VXOutlineViewController::bulkChangeDone()
{
    if (const ItemRef root = m_model->root())
        root->removeSubNodes();
    m_misplaced.clear();
    m_model->reload();
    selectionDidChange(); // the selected items may have changed inside
    itemCountDidChange();
}

// An update numbers the items of a catalogue anew, so none of the rows below it can be kept.
void VXOutlineViewController::reopenCatalog(const pmrToken &catalog)
{
    for (const QPersistentModelIndex row : m_model->indexesOf(catalog)) {
        if (!m_outline->isExpanded(row))
            continue;
        m_outline->collapse(row);
        m_outline->selectedRows(); // lets go of those below it now
        m_outline->expand(row);
    }
    itemChanged(catalog, Change::CatalogData);
}

QWidget *VXOutlineViewController::actualView() const
{
    return m_outline;
}

int VXOutlineViewController::numItemsInView() const
{
    return m_outline->numberOfRows();
}

ItemRef VXOutlineViewController::tavrolindItemAtIndex(int index) const
{
    return m_outline->itemAtRow(index);
}

int VXOutlineViewController::indexOfTavrolindItem(const ItemRef &item) const
{
    return item ? m_outline->rowForVextalItem(*item) : noItem;
}

int VXOutlineViewController::numSelected() const
{
    return m_outline->selectedRows().count();
}

ItemList VXOutlineViewController::getSelection() const
{
    return m_outline->selectedItems();
}

int VXOutlineViewController::indexOfFirstSelectedItem() const
{
    return m_outline->selectedRows().first();
}

void VXOutlineViewController::selectItems(const ItemList &items)
{
    m_outline->setSelectedItems(items);
}

void VXOutlineViewController::selectItemAtIndex(int index)
{
    m_outline->selectRow(index);
}

void VXOutlineViewController::selectAll()
{
    m_outline->selectAll();
}

void VXOutlineViewController::invertSelection()
{
    RowSelection rows = m_outline->selectedRows();
    rows.invert();
    m_outline->setSelectedRows(std::move(rows));
}

int VXOutlineViewController::indexOfFirstVisibleItem() const
{
    return m_outline->firstVisibleRow();
}

void VXOutlineViewController::scrollItemAtIndexToVisible(int index)
{
    m_outline->scrollRowToVisible(index);
}

void VXOutlineViewController::scrollItemAtIndexToTop(int index)
{
    m_outline->scrollRowToTop(index);
}
