/*
 * Joins an item view to the rows of a KVOutlineView. Queries and selection commands go straight to
 * outline(), so the rows hold the selection and no copy here could differ from it. connectRows()
 * brings key presses, edits and selection changes the other way, and disconnectRows() takes back
 * what refers to the controller. The free functions decide how names are listed and which items
 * can be renamed.
 */
#include "browser/views/rowviewcontroller.h"

#include "browser/navigation/browserprefs.h"
#include "browser/views/outlinehub.h"
#include "catalog/items/vextalitem.h"
#include "controls/dialogs/tableprinting.h"
#include "controls/lists/outlineview.h"
#include "controls/look/textsize.h"
#include "controls/models/itemmodel.h"
#include "core/text/safetexts.h"
#include "inspector/commands/itemchanges.h"
#include "inspector/commands/vextaldelegate.h"

#include <QApplication>

bool hasSuffix(const VextalItem &item)
{
    // The class comes from realToken(), while the other tests ask the item itself.
    return item.realToken().theClass != ItemClass::Catalog && (item.isCatalogItem() || item.isFoundItem())
        && !item.isFolder() && !item.isAudioTrack();
}

QString listedNameOf(const VextalItem &item)
{
    // With suffixes turned off, a folder called "Trip 2.5" still keeps its whole name, because
    // hasSuffix() is false for it.
    return shownName(Prefs::showFilenameSuffix.get() || !hasSuffix(item) ? item.name() : item.nameNoSuffix());
}

bool canBeRenamedInLists(const VextalItem &item)
{
    // ID 0 is the database folder itself, not one that people have made in it.
    const bool isTopOfGroup = (item.isCatalogFolder() && item.itemID() == 0)
        || item.itemClass() == ItemClass::AlbumsRoot || item.itemClass() == ItemClass::SmartFoldersRoot;
    return !isTopOfGroup;
}

void RowViewController::connectRows(KVOutlineView &rows)
{
    rows.keys = {
        .tabKeyPressed = [this](bool shift) { tabKeyPressed(shift); },
        .toggleQuickLook = [this] { hub().toggleQuickLook(getSelection(), true, outline()); },
        .showTavQuickLook = [this] { showTavQuickLook(); },
        .deleteSelectedItems = [this] { deleteSelectedItems(); },
        .deleteSelectedItemsANDOriginalFiles = [this] { deleteSelectedItemsANDOriginalFiles(); },
        .openItems = [this] { openItems(); },
        .changeRating = [this](int rating) { return changeRating(rating); },
    };
    offerDragAndDrop(rows, model());
    offerContextMenu(rows, windowController());
    connect(
        &rows, &KVOutlineView::edited, this, [this](const ItemRef &item, int column, const QString &text) {
            if (!writeEditedValue(item, column, text))
                QApplication::beep();
        });
    connect(&rows, &KVOutlineView::selectedItemsChanged, this, [this] { selectionDidChange(); });
    connect(&rows, &KVOutlineView::focusEntered, this, [this] { selectionDidChange(); });
    // These two are tied to the rows and use nothing of the controller, so disconnectRows() leaves
    // them in place.
    Prefs::viewTextSize.follow(&rows, [&rows](int size) { rows.setFontSize(textPixels(size)); });
    Prefs::showFilenameSuffix.observe(&rows, [&rows] { rows.viewport()->update(); });
}

void RowViewController::disconnectRows(KVOutlineView &rows)
{
    // This ends only the signal connections from the rows to this controller. The key handlers and
    // the menu callback are plain functions that hold pointers to it and to its window, so they
    // have to be cleared separately.
    rows.disconnect(this);
    rows.keys = {};
    rows.prepareContextMenu = nullptr;
}

// Ignores the column, so a subclass in which people can edit other values must override this. If
// the result is false, connectRows() beeps. The item must not be null.
bool RowViewController::writeEditedValue(const ItemRef &item, int, const QString &text)
{
    return renameAndTell(*item, text);
}

int RowViewController::numItemsInView() const
{
    return outline()->numberOfRows();
}

ItemRef RowViewController::tavrolindItemAtIndex(int index) const
{
    return outline()->itemAtRow(index);
}

int RowViewController::indexOfTavrolindItem(const ItemRef &item) const
{
    // rowForVextalItem() takes a reference, so null has to be answered here.
    return item ? outline()->rowForVextalItem(*item) : noItem;
}

int RowViewController::numSelected() const
{
    return outline()->selectedRows().count();
}

ItemList RowViewController::getSelection() const
{
    return outline()->selectedItems();
}

int RowViewController::indexOfFirstSelectedItem() const
{
    return outline()->selectedRows().first();
}

void RowViewController::selectItems(const ItemList &items)
{
    outline()->setSelectedItems(items);
}

void RowViewController::selectItemAtIndex(int index)
{
    outline()->selectRow(index);
}

void RowViewController::selectAll()
{
    outline()->selectAll();
}

void RowViewController::invertSelection()
{
    RowSelection rows = outline()->selectedRows();
    rows.invert();
    outline()->setSelectedRows(std::move(rows));
}

int RowViewController::indexOfFirstVisibleItem() const
{
    return outline()->firstVisibleRow();
}

void RowViewController::scrollItemAtIndexToVisible(int index)
{
    outline()->scrollRowToVisible(index);
}

void RowViewController::scrollItemAtIndexToTop(int index)
{
    outline()->scrollRowToTop(index);
}

Result RowViewController::print(QPrinter &printer)
{
    // If the root index has no item, the title is the name of the root item instead.
    const ItemRef container = model().itemAt(outline()->rootIndex());
    return printTable(*outline(), container ? container->name() : nameOfRootItem(), printer);
}
