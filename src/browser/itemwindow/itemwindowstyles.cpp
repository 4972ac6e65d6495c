// The window's item view: its style and the size of its cells, which each root remembers.
#include "browser/itemwindow/contentpane.h"
#include "browser/itemwindow/itemwindowcontroller.h"
#include "browser/itemwindow/viewstyles.h"
#include "browser/itemwindow/windowbars.h"
#include "browser/navigation/history.h"
#include "browser/navigation/navigationbar.h"
#include "browser/views/itemviewcontroller.h"
#include "browser/viewsettings/viewsettings.h"
#include "catalog/items/vextalitem.h"
#include "controls/iconview/cellsizeslider.h"
#include "controls/widgets/colorbutton.h"
#include "controls/widgets/segmentedcontrol.h"
#include "inspector/commands/vextaldelegate.h"
#include "inspector/inspector.h"

#include <QLayout>

void ItemWindowController::applyStartViewSettings()
{
    // Must be set before loadView(), which passes m_rowSize on to the new view.
    m_rowSize = m_prefs.cellSize.get();
    const auto style = m_prefs.viewStyle.get();
    // A stored style without a view is replaced by the first one in the table.
    m_chosenStyle = findViewStyle(style) ? style : viewStyles().front().style;
    loadView(m_chosenStyle);
    m_view->reloadData();
}

void ItemWindowController::applyViewSettings(bool ofRoot)
{
    int style = int(m_chosenStyle), size = m_rowSize;
    // A result of 0 means that the root has settings of its own. Without them, the chosen style
    // and the current size go on.
    const bool isStored =
        ofRoot && m_root && VXVextalDelegate::sharedDelegate().getViewSettings(*m_root, &style, &size) == 0;
    const ViewStyle *wanted = findViewStyle(VXViewStyle(style));
    if (!wanted)
        wanted = findViewStyle(m_style);
    // Noted before a list may be forced below. If Columns is chosen and an album is opened, the
    // album appears as a list, but the next folder without settings gets columns again.
    m_chosenStyle = wanted->style;
    if (!wanted->suits(m_root.get()) || opensAsList(m_root.get()))
        wanted = findViewStyle(VXViewStyle::List);
    if (wanted->style != m_style)
        loadView(wanted->style);
    // Comes after loadView(), because the size is limited to what the view in use allows.
    if (isStored)
        setRowSize(size);
}

void ItemWindowController::storeViewSettings()
{
    if (m_root)
        VXVextalDelegate::sharedDelegate().storeViewSettings(*m_root, int(m_style), m_rowSize);
}

void ItemWindowController::setCurrentViewStyle(VXViewStyle style)
{
    const ViewStyle *wanted = findViewStyle(style);
    if (style == m_style || !wanted || !wanted->suits(m_root.get()))
        return;
    // The selection, top item and last column are read now, because loadView() gives up the view
    // that knows them.
    const ItemList selection = contentSelection();
    const ItemRef topItem = m_view->tavrolindItemAtIndex(indexOfFirstVisibleItem());
    const ItemRef folder = m_view->lastColumnRootItem();
    // In columns people may have opened folders below the root. The last of them becomes the new
    // root, so that the next view shows what they were looking at.
    const bool isDeeper = leavesColumnsForLastFolder() && folder && !folder->sameItem(*m_root);
    if (isDeeper) {
        m_history->newRootItem(folder, m_root, selection, indexOfFirstVisibleItem());
        takeRoot(folder);
    }
    if (!opensAsList(m_root.get()))
        m_chosenStyle = style;
    loadView(style);
    // Stored for the root that is current now, which is the deeper folder if takeRoot() was
    // called, and with the size that loadView() has adjusted.
    storeViewSettings();
    m_view->reloadData();
    if (isDeeper)
        selectSourceItemFor(m_root, false);
    m_view->selectItems(selection);
    m_view->scrollItemAtIndexToTop(m_view->indexOfTavrolindItem(topItem));
    showStatus();
}

void ItemWindowController::loadView(VXViewStyle style)
{
    // Focus in the inspector counts too; in both cases the new view gets it.
    const bool hadFocus = m_view && (m_view->isFirstResponder() || m_inspector->hasFocus());
    if (hadFocus)
        m_content->setFocus(); // otherwise the focus would move to another control, as if people had moved it
    if (m_view) {
        m_view->unloadVXView();
        m_view->deleteLater(); // a double-click in it may have started this
    }
    // The style must be in the table, as the entry is used unchecked. All callers make sure of
    // that.
    const ViewStyle *entry = findViewStyle(style);
    m_style = style;
    m_view = entry->make();
    m_view->setParent(this);
    m_view->loadVXViewIntoView(m_content->viewContainer(), this);
    m_content->viewContainer()->layout()->activate(); // the view is scrolled next, so it must know its size
    if (hadFocus)
        m_view->makeFirstResponder();
    orderTabStops();

    // Stores the chosen style and not the shown one, so that a forced list doesn't become the
    // style that windows start with.
    m_prefs.viewStyle.set(m_chosenStyle);
    // The distance from the start of the table is the segment's index, for example 2 for Columns.
    m_toolbar->viewStyles->segment(int(entry - viewStyles().data()))->setChecked(true);
    m_navBar->showSortPopup(m_view->showSortOrderMenu());
    setRowSize(m_rowSize);
    m_inspector->refreshDisplay();
    VXViewSettings::showViewSettingsForStyle(style, this);
}

// Limits the size twice: if the setting allows 16 to 256 and the view 32 to 128, then 300 becomes
// 256 and finally 128. In a view with fixed cells only the first limit applies, and the setting
// and the slider stay as they are.
void ItemWindowController::setRowSize(int size)
{
    const Pref<int>::Range limits = m_prefs.cellSize.range();
    m_rowSize = std::clamp(size, limits.least, limits.most);
    if (!m_view->canChangeCellSize())
        return;
    m_rowSize = std::clamp(m_rowSize, m_view->minCellSize(), m_view->maxCellSize());
    m_view->setCellSize(m_rowSize);
    m_prefs.cellSize.set(m_rowSize);
    m_bottomBar->cellSize->showCellSize(m_rowSize, m_view->minCellSize(), m_view->maxCellSize());
}

// The size is stored for the root after setRowSize(), so the limited value is what it remembers.
void ItemWindowController::cellSizeWasChanged(int size)
{
    setRowSize(size);
    storeViewSettings();
}
