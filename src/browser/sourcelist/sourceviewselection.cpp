// The selection of the source list, and how rows are scrolled into view.
#include "browser/sourcelist/sourceviewcontroller.h"

#include "browser/sourcelist/sourcemodel.h"
#include "catalog/items/items.texts.h"
#include "catalog/items/vextalitem.h"
#include "controls/commands/windowcontrollerprotocol.h"
#include "controls/lists/inlineeditor.h"
#include "controls/lists/outlineview.h"
#include "core/base/runloop.h"
#include "inspector/commands/itemdeleting.h"

#include <QApplication>
#include <QScopedValueRollback>

int VXSourceViewController::numItemsInView() const
{
    return m_view->numberOfRows();
}

QString VXSourceViewController::nameOfRootItem() const
{
    return Text::CatalogsGroup();
}

int VXSourceViewController::numSelected() const
{
    return m_view->selectedRows().count();
}

ItemList VXSourceViewController::getSelection() const
{
    return m_view->selectedItems();
}

int VXSourceViewController::indexOfFirstSelectedItem() const
{
    return m_view->selectedRows().first();
}

// Swaps entries in its own copy of the list, so the selection in the view stays as it is.
ItemList VXSourceViewController::copySelectedCatalogAndCatFolders() const
{
    ItemList items = getSelection();
    for (ItemRef &item : items) {
        if (item->isCatalogItem())
            item = VextalItem::itemWithCatalog(item->itemID());
    }
    return items;
}

int VXSourceViewController::numberOfSelectedCatalogs() const
{
    return int(VextalItem::catalogListFromItemList(copySelectedCatalogAndCatFolders()).size());
}

// An empty list leaves the selection as it is; selectNone() is the way to clear it.
void VXSourceViewController::selectItems(const ItemList &items)
{
    if (!items.isEmpty())
        m_view->setSelectedItems(items);
}

void VXSourceViewController::selectItemAtIndex(int index)
{
    m_view->selectRow(index);
}

void VXSourceViewController::selectAll()
{
    m_view->selectAll();
}

void VXSourceViewController::selectNone()
{
    m_view->setSelectedItems({});
}

void VXSourceViewController::unselectItem(const ItemRef &item)
{
    RowSelection rows = m_view->selectedRows();
    if (item && rows.set(m_view->rowForVextalItem(*item), false))
        m_view->setSelectedRows(std::move(rows));
}

// Corrects the proposed rows in place, and only the first branch that fits is applied. In the last
// one, with rows 0 to 4 proposed and 3 and 4 in the file tree, rows 1 and 2 remain.
void VXSourceViewController::adjustSelection(RowSelection &proposed)
{
    reportChoice(); // a click on the selected row returns from search results
    const ItemRef single = proposed.count() == 1 ? m_view->itemAtRow(proposed.first()) : nullptr;
    const bool isHeadingOfTree = single && SourceModel::isInFileTree(*single) && single->itemID() == 0;
    if (isHeadingOfTree && QApplication::mouseButtons() != Qt::NoButton) { // the arrow keys may move over it
        // Kept as a persistent index, because the model may change before the run loop makes the
        // call.
        const QPersistentModelIndex heading = m_model->find(*single);
        RunLoop::after(
            0, m_view, [this, heading] { m_view->setExpanded(heading, !m_view->isExpanded(heading)); });
        proposed.set(proposed.first(), false);
    } else if (m_model->isLoading() || (!m_canSelectMultipleItems && proposed.count() > 1)) {
        proposed = m_view->selectedRows();
    } else if (!m_canSelectCatFolders) {
        for (const int row : proposed.rows())
            proposed.set(row, m_view->itemAtRow(row)->isCatalog());
    } else if (m_canEdit && proposed.isAll() && proposed.count() > 1) {
        // Commands for several catalogs don't work on the library or on albums, so these can't be part of a
        // larger selection.
        for (const int row : proposed.rows())
            proposed.set(row, row != 0 && !SourceModel::isInFileTree(*m_view->itemAtRow(row)));
    }
}

// The flag has to be set before selectionDidChange(), and it stays set until reportSelection()
// passes it on or showAsSelected() clears it.
void VXSourceViewController::reportChoice()
{
    m_forcesNextReport = true;
    selectionDidChange();
}

// The exchange clears the flag before the window controller is called, so a choice made during
// that call sets it anew instead of being lost.
void VXSourceViewController::reportSelection()
{
    windowController()->sourceSelectionHasChanged(std::exchange(m_forcesNextReport, false));
}

void VXSourceViewController::scrollItemAtIndexToVisible(int index)
{
    m_view->scrollRowToVisible(index);
}

void VXSourceViewController::scrollItemAtIndexToTop(int index)
{
    m_view->scrollRowToTop(index);
}

// The rollback restores the former value of m_isArranging, so the mark covers just this change,
// even in nested calls.
void VXSourceViewController::setExpanded(const QModelIndex &index, bool expanded)
{
    const QScopedValueRollback arranging(m_isArranging, true);
    m_view->setExpanded(index, expanded);
}

// Climbs from the parent to the root and opens each folder on the way, but not the index itself.
// For an invalid or top-level index the loop has nothing to do.
void VXSourceViewController::reveal(const QModelIndex &index)
{
    for (QModelIndex above = index.parent(); above.isValid(); above = above.parent())
        setExpanded(above, true);
}

void VXSourceViewController::revealAndSelect(const QModelIndex &index)
{
    if (!index.isValid())
        return;
    // The row is asked for after this, because opening the folders above moves rows and gives a
    // hidden item its row in the first place.
    reveal(index);
    const int row = m_view->rowForIndex(index);
    m_view->selectRow(row);
    m_view->scrollRowToVisible(row);
    reportChoice();
}

void VXSourceViewController::revealAndSelectItem(const ItemRef &item)
{
    if (!item)
        return;
    // Has to be read before anything is opened. A folder that had no row is opened as well, while
    // one that was already listed stays open or closed as people left it.
    const bool wasHidden = m_view->rowForVextalItem(*item) < 0;
    const QModelIndex index = m_model->findNearest(*item);
    if (wasHidden && item->isFolder() && m_model->hasChildren(index))
        setExpanded(index, true);
    revealAndSelect(index);
}

// revealAndSelectItem() demands a report through reportChoice(); taking the flag back means that a
// report still to come isn't forced.
void VXSourceViewController::showAsSelected(const ItemRef &item)
{
    revealAndSelectItem(item);
    m_forcesNextReport = false;
}

// Opens the folders above every item before selecting, so that the row to scroll to is read when
// no more rows will move.
void VXSourceViewController::revealAndSelectItems(const ItemList &items)
{
    for (const ItemRef &item : items)
        reveal(m_model->find(*item));
    selectItems(items);
    scrollItemAtIndexToVisible(indexOfFirstSelectedItem());
}

bool VXSourceViewController::revealAndSelectItemByName(const QString &name)
{
    const QModelIndex found = m_model->findByName(name);
    if (!found.isValid())
        replaceSelection({});
    revealAndSelect(found);
    return found.isValid();
}

void VXSourceViewController::selectAndStartEditingNameOfItem(const ItemRef &item)
{
    revealAndSelectItem(item);
    // Later, when the menu has closed and returned the focus.
    RunLoop::after(0, m_view, [this, item] { m_view->startEditing(m_view->rowForVextalItem(*item)); });
}

void VXSourceViewController::nameNewItem(const ItemRef &item)
{
    offerToRemoveNewItem(item, m_database.get());
    selectAndStartEditingNameOfItem(item);
    // This call has to come after the one that opens the editor, so it is queued after it with the
    // same delay. Without an editor, nothing is remembered as unnamed.
    RunLoop::after(0, m_view, [this, item] {
        if (!m_view->editor())
            return;
        m_unnamed = item;
        connect(m_view->editor(), &QObject::destroyed, this, [this, item] {
            if (m_unnamed == item) // people may already be naming the next one
                m_unnamed = nullptr;
        });
    });
}

void VXSourceViewController::expandOneItem(const ItemRef &item)
{
    const QModelIndex index = m_model->find(*item);
    reveal(index);
    setExpanded(index, true);
}

// Walks the tree with a list of folders still to open instead of recursion, and takes the last one
// first. If the library holds the folders A and B, and A holds C, they open in the order B, A, C.
void VXSourceViewController::openLIBRARY()
{
    m_view->expand(m_model->libraryIndex());
    for (QModelIndexList waiting = {m_model->libraryIndex()}; !waiting.isEmpty();) {
        const QModelIndex folder = waiting.takeLast();
        setExpanded(folder, true);
        for (int row = 0; row < m_model->rowCount(folder); ++row) {
            if (const QModelIndex child = m_model->index(row, 0, folder);
                m_model->itemAt(child)->isCatalogFolder())
                waiting << child;
        }
    }
}

// Goes straight to the view, so unlike a change through setExpanded() it isn't marked as
// arranging.
void VXSourceViewController::showHideLIBRARY()
{
    const QModelIndex library = m_model->libraryIndex();
    m_view->setExpanded(library, !m_view->isExpanded(library));
}
