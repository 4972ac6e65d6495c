// The source list, and how it and the item view share the root and the focus.
#include "browser/browser.texts.h"
#include "browser/contentwindowsmanager.h"
#include "browser/itemwindow/inspectorcolumn.h"
#include "browser/mainwindowcontroller.h"
#include "browser/sourcelist/sourceviewcontroller.h"
#include "browser/views/itemviewcontroller.h"
#include "catalog/filetrees/filetree.h"
#include "catalog/items/vextalitem.h"
#include "controls/commands/commands.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "inspector/commands/inspectorprefs.h"
#include "inspector/commands/vextaldelegate.h"
#include "inspector/inspector.h"
#include "search/windows/findparamview.h"

#include <QAbstractButton>
#include <QAbstractScrollArea>
#include <QAbstractSlider>
#include <QComboBox>
#include <QMenuBar>

// Ties the source list to the item view: what people select in the list becomes the root, and
// other parts can show, select or rename items there. m_sourceSelection holds the last known
// selection, so that sourceSelectionHasChanged() can tell news from mere repetition.
// focusHasMoved() notes which of the two lists had the focus last, and activeView() derives from
// it whose selection commands act on. The orders of the library come from one table, which serves
// both the sorting and the state of its command.
static constexpr int orderByName = 14;
static const Pref<int> librarySort{"srtLIBRARY", orderByName};

// The command is what the preference keeps, and the sort code is what the source list gets.
// Command 16, for example, sorts with code 3.
static const struct LibraryOrder {
    int command; // stored in the preferences, so don't change it
    int sortCode;
    TextID text;
} libraryOrders[] = {{13, 65, Text::OrderByVolumeSize}, {orderByName, 0, Text::OrderByName},
    {15, 64, Text::OrderByFreeSpace}, {16, 3, Text::OrderByModificationDate},
    {17, 66, Text::OrderByVolumeDate}, {18, 8, Text::OrderByLabel}, {19, 67, Text::OrderBySerialNumber}};

static const LibraryOrder *libraryOrder(int command)
{
    const auto order = std::ranges::find(libraryOrders, command, &LibraryOrder::command);
    // Null for a number that isn't in the table. sortLibrary() then keeps the order and the
    // preference, and stateOfLibraryOrder() disables the command.
    return order != std::end(libraryOrders) ? order : nullptr;
}

static CommandState stateOfLibraryOrder(int command)
{
    const LibraryOrder *order = libraryOrder(command);
    if (!order)
        return {.enabled = false};
    return {.checked = command == librarySort.get(), .title = order->text()};
}

void VXMainWindowController::loadSourceList(QWidget *pane)
{
    const auto applyFoldersPreference = [this] {
        m_source->setShowFoldersInCatalogs(Prefs::showFoldersInCatalogs.get());
    };
    m_source->setCanEdit(true);
    m_source->setHasContextMenus(true);
    m_source->setShowFileTrees(true);
    applyFoldersPreference();
    m_source->loadVXViewIntoView(pane, this);
    // Asked for only after the view has been loaded. The cast isn't checked, so the view must stay
    // a scroll area.
    static_cast<QAbstractScrollArea *>(m_source->actualView())
        ->viewport()
        ->setBackgroundRole(QPalette::Window);
    sortLibrary(librarySort.get());
    Prefs::showFoldersInCatalogs.observe(this, applyFoldersPreference);
}

void VXMainWindowController::sortLibrary(int command)
{
    if (const LibraryOrder *order = libraryOrder(command)) {
        librarySort.set(command);
        m_source->setupNewSortOrder(order->sortCode);
    }
}

void VXMainWindowController::offerLibraryCommands()
{
    // The separate windows use these, too, since they have no library.
    const ItemWindowCalls calls = {
        .showItemInCatalog =
            [this](const ItemRef &hit) {
                showWindow();
                showItemInCatalog(hit);
            },
        .searchTheseItems =
            [this](const ItemList &items) {
                showWindow();
                searchTheseItems(items);
            },
        .openInSeparateWindow =
            [this](const ItemRef &item) { m_contentWindows->openOrShowContentWindowForItem(item); },
        .selectInLibrary = [this](const ItemRef &item) { selectSourceItemFor(item, true); },
        .renameInLibrary = [this](const ItemRef &item) { renameInLibrary(item); },
    };
    Notifications::center().observe(Notify::RenameInLibrary, this,
        [this](const pmrToken &item) { renameInLibrary(VextalItem::itemWithPMRToken(item)); });
    // The calls hold a pointer to this window, so they must not be used after it is gone.
    m_contentWindows = std::make_unique<VXContentWindowsManager>(calls);
    offerItemCommands(calls);
    const auto isShown = [this] { return panes()->isShown(WindowPanes::Library); };
    Commands::offer(
        this, "showHideLeftSidebarMenuAction", [this, isShown](int) { showHideLeftSidebar(!isShown()); },
        [isShown](int) { return CommandState{.checked = isShown()}; });
    Commands::offer(this, "activateLIBRARY", [this] {
        showWindow();
        // The pane has to be visible before its list can take the focus.
        showHideLeftSidebar(true);
        m_source->makeFirstResponder();
    });
    Commands::offer(this, "showHideLIBRARY", [this] {
        showHideLeftSidebar(true);
        m_source->showHideLIBRARY();
    });
    Commands::offer(
        this, "sortLibrary", [this](int command) { sortLibrary(command); }, stateOfLibraryOrder);
}

void VXMainWindowController::renameInLibrary(const ItemRef &item)
{
    showWindow();
    showHideLeftSidebar(true);
    m_source->nameNewItem(item);
}

void VXMainWindowController::showHideLeftSidebar(bool show)
{
    panes()->setShown(WindowPanes::Library, show);
}

// True for controls whose commands act on what people selected before they moved the focus there.
static bool onlyPassesOnCommands(const QWidget *widget)
{
    // No focus at all counts, too, so commands keep acting on the list that was used last.
    return !widget || qobject_cast<const QAbstractButton *>(widget) || qobject_cast<const QComboBox *>(widget)
        || qobject_cast<const QAbstractSlider *>(widget) || qobject_cast<const QMenuBar *>(widget);
}

VextalViewControllerProtocol *VXMainWindowController::activeView() const
{
    const QWidget *focus = focusWidget();
    // If people select a catalog and then click into the inspector, commands still act on the
    // catalog. A hidden library is never the active view, even if it had the focus last.
    const bool lastListCounts = onlyPassesOnCommands(focus) || inspectorColumn()->isAncestorOf(focus);
    const bool isSource = lastListCounts ? m_sourceHadFocusLast : m_source->isFirstResponder();
    if (isSource && panes()->isShown(WindowPanes::Library))
        return m_source;
    return itemView();
}

void VXMainWindowController::focusHasMoved()
{
    if (findEditorVisible() && focusWidget() && !m_findEditor->isAncestorOf(focusWidget()))
        saveCurrentQuery(); // its own step, which people can undo
    // A focus anywhere else keeps the former answer, which activeView() needs for buttons and the
    // inspector.
    if (m_source->isFirstResponder() || itemView()->isFirstResponder())
        m_sourceHadFocusLast = m_source->isFirstResponder();
    // Has to follow the update above, as activeView() reads it. The selection is reported only if
    // the active list has switched, not at each move of the focus.
    const bool isSourceActive = activeView() == m_source;
    if (std::exchange(m_sourceWasActive, isSourceActive) != isSourceActive)
        selectionHasChanged(); // the inspector shows the items that commands act on
}

ItemRef VXMainWindowController::rootSourceItem()
{
    // Made at the first call and kept, so later calls get the same item.
    if (!m_rootSourceItem)
        m_rootSourceItem = VextalItem::itemCreateMetaItem(ItemClass::SourceListRoot);
    return m_rootSourceItem;
}

ItemList VXMainWindowController::selectedCatalogsAndFolders() const
{
    return m_source->getSelection();
}

void VXMainWindowController::sourceSelectionHasChanged(bool forced)
{
    // The list also reports a change if only its rows have changed, or if the window itself has selected
    // something there. In both cases, people must keep what they are looking at.
    const ItemList selection = m_source->getSelection();
    // The new selection is stored in any case. It is compared item by item, so the same items in
    // another order count as news.
    const bool isNews = !std::ranges::equal(std::exchange(m_sourceSelection, selection), selection,
        [](const ItemRef &a, const ItemRef &b) { return a->sameItem(*b); });
    const ItemRef before = rootItem();
    // While the item view has the focus, a change in the list doesn't replace its content unless
    // forced. Without a root there is nothing to keep, so news is shown.
    if (forced || (isNews && (!rootItem() || !itemView()->isFirstResponder())))
        showSourceSelection();
    // If the root has changed, setNewRootItem() has already asked for the search.
    if (forced && !isNews && rootItem() == before)
        runSmartFolderSoon(); // a click on it searches again
    selectionHasChanged();
}

void VXMainWindowController::showSourceSelection()
{
    // With none or several selected, the root stays as it is.
    if (m_source->numSelected() == 1)
        setNewRootItem(m_source->getSelection().first());
}

// While search results are shown, the catalogs selected in the source list are those that people can search.
// A selected album or smart folder would only look as if it contained the results.
void VXMainWindowController::unselectAlbums()
{
    for (const ItemRef &item : m_source->getSelection()) {
        if (FileTree::of(item->itemClass()))
            m_source->unselectItem(item);
    }
    // Noted at once, so that a report of this change which comes later isn't news and doesn't
    // replace the results with a catalog that is still selected.
    m_sourceSelection = m_source->getSelection();
}

void VXMainWindowController::sourceViewItemDoubleClicked(const ItemRef &item)
{
    hub().runCommand("openInSeparateWindow", {item}, this);
}

void VXMainWindowController::selectSourceItemFor(const ItemRef &item, bool notifyContentView)
{
    m_source->showAsSelected(item);
    // Same reason as in unselectAlbums(): a later report of this selection must not count as a
    // choice by people. The root changes only if the caller wants it to.
    m_sourceSelection = m_source->getSelection();
    if (notifyContentView)
        setNewRootItem(item);
}

bool VXMainWindowController::selectSourceItemByName(const QString &name)
{
    showWindow();
    showHideLeftSidebar(true); // commands act on the library only if it is visible
    m_source->makeFirstResponder();
    const bool isFound = m_source->revealAndSelectItemByName(name);
    // Shown directly rather than left to the report of the list, which does nothing if the
    // selection was the same before.
    if (isFound)
        showSourceSelection();
    else
        dropRoot(); // so that no command changes what was shown before
    return isFound;
}

void VXMainWindowController::displayItemAndShowParent(const ItemRef &item)
{
    const ItemRef real = itemBehind(item);
    // A file is shown within its folder. A folder, or an item outside the catalogs, is entered
    // itself.
    showInFolder(real, real->isCatalogItem() && !real->isFolder() ? real->parentInScope() : real);
}

void VXMainWindowController::showItemInCatalog(const ItemRef &item)
{
    const ItemRef real = itemBehind(item);
    // Other items have no place in a catalog, so nothing happens. Unlike above, a folder is shown
    // within its parent.
    if (real->isCatalogItem())
        showInFolder(real, real->parentInScope());
}

void VXMainWindowController::showInFolder(const ItemRef &item, const ItemRef &folder)
{
    // Without a folder to enter, the window stays as it is.
    if (!folder)
        return;
    // The folder must be the root before the item can be revealed in it. The focus then makes
    // commands act on this item.
    enter(folder);
    itemView()->revealAndSelectItem(item);
    itemView()->makeFirstResponder();
}
