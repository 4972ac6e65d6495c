/*
 * Builds a browser of columns on one shared item model and answers for it as the window's current
 * view. makeView connects the rows of the browser's columns to the controller, and dropItems takes
 * those connections away again. Questions about a single list go through outline(), which is the
 * column in use, while redrawing, sorting and dropping go through all columns. Selecting is left
 * to the browser, which reports back through selectionDidChange.
 */
#include "browser/views/browserviewcontroller.h"

#include "browser/views/views.texts.h"
#include "catalog/items/vextalitem.h"
#include "controls/lists/columnbrowser.h"
#include "controls/lists/tableview.h"
#include "controls/models/itemmodel.h"

namespace {
// Shows names on the colors of their labels.
class ColumnModel : public VXItemModel {
public:
    QVariant data(const QModelIndex &index, int role) const override
    {
        const ItemRef item = itemAt(index);
        if (item && role == Qt::DisplayRole)
            return listedNameOf(*item);
        if (item && role == Qt::BackgroundRole)
            return item->labelColor();
        return VXItemModel::data(index, role);
    }
    bool isEditable(const VextalItem &item, int) const override { return canBeRenamedInLists(item); }
};
}

QWidget *VXBrowserViewController::makeView()
{
    m_model = new ColumnModel;
    m_browser = new KVBrowserView(m_model, [this](KVTableView &column) {
        connectRows(column);
        column.keys.changeRating = nullptr; // digits count as typing a name
        const ItemRef folder = m_model->itemAt(column.rootIndex());
        column.setAccessibleName(folder ? folder->name() : Text::ItemsInColumns());
    });
    m_model->setParent(m_browser);
    m_browser->setAccessibleName(Text::ItemsInColumns());
    connect(m_browser, &KVBrowserView::selectedItemsChanged, this, [this] { selectionDidChange(); });
    connect(m_browser, &KVBrowserView::folderClosed, m_model, &VXItemModel::close);
    return m_browser;
}

void VXBrowserViewController::dropItems()
{
    // The browser's signals are cut off first, so that nothing that happens to it while the items
    // go can still call selectionDidChange.
    m_browser->disconnect(this);
    for (KVTableView *column : m_browser->columns())
        disconnectRows(*column);
    ModelViewController::dropItems();
}

void VXBrowserViewController::prepareAppearance()
{
    for (const KVTableView *column : m_browser->columns())
        column->viewport()->update();
}

QWidget *VXBrowserViewController::actualView() const
{
    return m_browser;
}

KVOutlineView *VXBrowserViewController::outline() const
{
    return m_browser->currentColumn();
}

void VXBrowserViewController::makeFirstResponder()
{
    outline()->setFocus();
}

ItemRef VXBrowserViewController::lastColumnRootItem() const
{
    const ItemRef folder = m_model->itemAt(m_browser->columns().last()->rootIndex());
    // The root index of the first column has no item, so the window's root stands in while that is
    // the last column.
    return folder ? folder : rootItem();
}

// If a folder is empty, the window isn't, because the folder itself is still shown in the previous column.
int VXBrowserViewController::numItemsInView() const
{
    const qsizetype level = m_browser->columns().indexOf(m_browser->currentColumn());
    const int count = RowViewController::numItemsInView();
    // An empty third column (level 2) next to a second one with 5 rows gives 5. At level 0 there
    // is no column before, so the count stays 0.
    return count > 0 || level == 0 ? count : m_browser->column(int(level) - 1)->numberOfRows();
}

void VXBrowserViewController::updateSortOrder()
{
    if (!sortAgain())
        return;
    for (KVTableView *column : m_browser->columns())
        column->scrollRowToVisible(column->selectedRows().first());
}

void VXBrowserViewController::selectItems(const ItemList &items)
{
    m_browser->selectItems(items);
}

void VXBrowserViewController::revealAndSelectItem(const ItemRef &item)
{
    if (!item)
        return;
    const ItemList before = getSelection();
    // Selecting is also the test of whether the item can be reached: if nothing is selected
    // afterwards, the selection saved above is put back.
    selectItems({item});
    if (numSelected() == 0) // the item is in another folder, or the filter hides it
        selectItems(before);
    scrollItemAtIndexToVisible(indexOfFirstSelectedItem());
}
