#include "browser/views/listviewcontroller.h"

#include "browser/navigation/browserprefs.h"
#include "browser/views/listcolumns.h"
#include "browser/views/listheader.h"
#include "browser/views/listmodel.h"
#include "browser/views/outlinehub.h"
#include "browser/views/views.texts.h"
#include "controls/commands/commands.h"
#include "controls/lists/outlineview.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "inspector/commands/itemchanges.h"
#include "inspector/commands/vextaldelegate.h"
#include "search/duplicates/duplicateitems.h"

#include <QApplication>

static void writeEditedValue(const ItemRef &item, int column, const QString &text)
{
    const bool isDone = column == ListModel::nameColumn
        ? renameAndTell(*item, text)
        : setStringAndTell(*item, text, listColumns()[column].editedString);
    if (!isDone)
        QApplication::beep();
}

QWidget *VXOutlineViewController::makeView()
{
    m_model = new ListModel;
    m_outline = new KVOutlineView(m_model);
    m_model->setParent(m_outline);
    m_outline->setAlternatingRowColors(true);
    m_outline->setAccessibleName(Text::ListOfItems());
    m_header = new ListHeader(*m_outline, *m_model);
    connect(m_header, &ListHeader::sortMayHaveChanged, this, [this] { applySort(); });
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
        .showTavQuickLook = [this] { showTavQuickLook(); },
        .deleteSelectedItems = [this] { deleteSelectedItems(); },
        .deleteSelectedItemsANDOriginalFiles = [this] { deleteSelectedItemsANDOriginalFiles(); },
        .openItems = [this] { openItems(); },
        .changeRating = [this](int rating) { return changeRating(rating); },
    };
    offerDragAndDrop(*m_outline, *m_model);
    offerContextMenu(*m_outline, windowController());
    m_outline->prepareContextMenu = [this, prepareForItems = m_outline->prepareContextMenu](
                                        QMenu *menu, const ItemList &items) {
        prepareForItems(menu, items);
        if (hasTwins()) {
            menu->addSeparator();
            menu->addAction(Text::SelectAllDuplicates(), this, &VXOutlineViewController::selectAllDuplicates);
        }
        m_header->addSubmenus(*menu);
    };
    Commands::offer(
        m_outline, "selectAllDuplicates", [this] { selectAllDuplicates(); }, [this] { return hasTwins(); });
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
    Prefs::viewTextSize.follow(this, [this](int size) { m_outline->setFontSize(size); });
    for (const Pref<bool> &pref : {Prefs::showFilenameSuffix, Prefs::colorLabelOnName})
        pref.observe(this, [this] { m_outline->viewport()->update(); });
}

void VXOutlineViewController::dropItems()
{
    m_outline->disconnect(this);
    m_outline->keys = {};
    m_outline->prepareContextMenu = nullptr;
    delete std::exchange(m_header, nullptr);
    ModelViewController::dropItems();
}

VXItemModel &VXOutlineViewController::model() const
{
    return *m_model;
}

SortDescriptors VXOutlineViewController::sortDescriptors() const
{
    return m_header->sortDescriptors();
}

void VXOutlineViewController::readItems()
{
    ModelViewController::dropItems(); // or the header would have the old rows sorted
    m_header->setRoot(rootItem());
    ModelViewController::readItems();
}

void VXOutlineViewController::deleteSelectedItems()
{
    VXVextalDelegate::sharedDelegate().deleteItems(getSelection(), false);
}

void VXOutlineViewController::applySort()
{
    if (sortAgain())
        scrollItemAtIndexToVisible(indexOfFirstSelectedItem());
}

// An update renumbers the items of a catalogue, so none of the rows below it can be kept.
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

bool VXOutlineViewController::hasTwins() const
{
    const ItemRef root = m_model ? m_model->root() : nullptr;
    return root && root->itemClass() == ItemClass::DuplicatesRoot
        && !DuplicateItems::singleton().list()->isUniqueOnly();
}

void VXOutlineViewController::selectAllDuplicates()
{
    m_outline->expandAll();
    RowSelection twins(m_outline->numberOfRows());
    for (int row = 0; row < twins.rowCount(); ++row) {
        const auto *item = dynamic_cast<const VextalItemDuplicate *>(m_outline->itemAtRow(row).get());
        if (item && !item->isHead())
            twins.set(row, true);
    }
    m_outline->setSelectedRows(std::move(twins));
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
