// How the main window is built, and what it remembers after a restart.
#include "browser/mainwindowcontroller.h"
#include "browser/browser.texts.h"
#include "inspector/commands/commands.texts.h"

#include "browser/contentwindowsmanager.h"
#include "browser/itemwindow/windowbars.h"
#include "browser/navigation/browserprefs.h"
#include "browser/quickfindfield.h"
#include "browser/sourcelist/sourceviewcontroller.h"
#include "browser/views/itemviewcontroller.h"
#include "catalog/database/database.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/cataloglookups.h"
#include "controls/commands/commands.h"
#include "controls/iconview/iconview.h"
#include "controls/widgets/colorbutton.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/feedback/multiprogress.h"
#include "inspector/commands/vextaldelegate.h"
#include "organize/windows/windows.texts.h"

#include <QApplication>
#include <QBoxLayout>
#include <QDropEvent>
#include <QMenu>
#include <QMimeData>

static const Pref<QString> mainWindowFrame{"mainWindowFrame"};
static const Pref<QVariantList> lastContentSelection{"contentSelection"};
static const SidePane::Width libraryWidth = {Pref<int>{"mWSourceWidth", 220}, 100, 800};
static const ItemWindowPrefs mainWindowPrefs = {
    .viewStyle = Pref<VXViewStyle>{"kMWVS1"},
    .cellSize = Pref<int>{"kMWRS", 140, // four in a row on a small screen
        {QSRIconView::minimumCellWidth, QSRIconView::maximumCellWidth}},
    .showsInspector = Pref<bool>{"mainWindowInspectorState", true},
    .inspectorWidth = {Pref<int>{"mWInspWidth", 320}, 200, 900},
    .showsMap = Pref<bool>{"mainWindowMapState", true},
    .mapHeight = Pref<int>{"mWMapHeight", 300, {160, 1400}},
};

VXMainWindowController::VXMainWindowController()
    : ItemWindowController(mainWindowPrefs)
    , m_source(new VXSourceViewController)
{
    setWindowTitle("Tavrolind " TAVROLIND_VERSION);
    setAcceptDrops(true);
    resize(1280, 800);
    restoreFrame(mainWindowFrame);

    auto *libraryPane = new QWidget;
    (new QVBoxLayout(libraryPane))->setContentsMargins(0, 6, 0, 0);
    loadSourceList(libraryPane);
    setUp(SidePane{libraryPane, libraryWidth});
    addLibraryControls();
    setupSharing();
    setupFindEditor();
    followDuplicates();
    setupQuickFind();
    observeProgram();
    followFileChecks();
    offerLibraryCommands();
    orderTabStops();
    m_quickFind->setFocus();
}

VXMainWindowController::~VXMainWindowController()
{
    disconnect(qApp, nullptr, this, nullptr);
    m_searchSelection.reset();
    m_source->unloadVXView();
    delete m_source;
}

void VXMainWindowController::addLibraryControls()
{
    auto *sidebar = new KVColorButton("ToolbarButtonLeftSidebar", Text::ShowOrHideLibrary());
    sidebar->setCheckable(true);
    sidebar->setChecked(true);
    connect(sidebar, &QToolButton::clicked, this, &VXMainWindowController::showHideLeftSidebar);
    connect(panes(), &WindowPanes::shownChanged, sidebar,
        [this, sidebar] { sidebar->setChecked(panes()->isShown(WindowPanes::Library)); });
    bottomBar()->addAtStart(sidebar);

    auto *plus = new VXPopupButton("ToolbarButtonPlus", Text::AddToLibrary());
    Commands::addTo(plus->menu(), Text::MenuNewCatalogFromFolder(), "newCatalogFromFolderAction");
    Commands::addTo(plus->menu(), Text::MenuNewCatalogFromDisk(), "newCatalogFromDiskAction");
    plus->menu()->addSeparator();
    Commands::addTo(plus->menu(), Text::MenuNewCatalogFolder(), "newFolderAction");
    plus->menu()->addSeparator();
    Commands::addTo(plus->menu(), Text::MenuNewSmartFolder(), "newSmartFolderAction");
    Commands::addTo(plus->menu(), Text::MenuNewSmartFolderGroup(), "newSmartFolderGroupAction");
    plus->menu()->addSeparator();
    Commands::addTo(plus->menu(), Text::MenuNewAlbum(), "newAlbumAction");
    Commands::addTo(plus->menu(), Text::MenuNewAlbumGroup(), "newAlbumGroupAction");
    bottomBar()->addAtStart(plus);
}

void VXMainWindowController::observeProgram()
{
    Notifications &center = Notifications::center();
    center.observe(Notify::Quitting, this, [this] { saveState(); });
    center.observe(Notify::SourceSelectionRestored, this, [this] { restoreSelection(); });
    center.observe(Notify::DatabaseWillLoad, this, [this] {
        setFindEditorVisibility(false);
        if (rootItem()) // otherwise the program is starting with its last selection
            saveSelection();
    });
    center.observe(Notify::DatabaseLoaded, this, [this] {
        panes()->showWhenItFits(WindowPanes::Library);
        RunLoop::after(0, m_contentWindows.get(), [this] { m_contentWindows->reloadOpenWindows(); });
    });
    center.observe(Notify::ItemAdded, this, [this](const pmrToken &item) {
        if (item.theClass != ItemClass::Item)
            panes()->showWhenItFits(WindowPanes::Library);
    });
    center.observe(Notify::ProgressChanged, this, [this] {
        if (!rootItem())
            showStatus();
    });
    connect(qApp, &QApplication::focusChanged, this, &VXMainWindowController::focusHasMoved);
}

void VXMainWindowController::closeEvent(QCloseEvent *event)
{
    saveState();
    ItemWindowController::closeEvent(event);
}

void VXMainWindowController::saveState()
{
    saveFrame(mainWindowFrame);
    saveCurrentQuery();
    saveSelection();
}

void VXMainWindowController::saveSelection()
{
    if (!Prefs::rememberSelection.get())
        return;
    constexpr int mostItems = 10'000; // storing a larger selection would slow down every start
    QVariantList ids;
    for (const ItemRef &item : itemView()->numSelected() <= mostItems ? contentSelection() : ItemList()) {
        if (const QString id = item->persistentID(); !id.isEmpty())
            ids.append(id);
    }
    lastContentSelection.set(ids);
}

void VXMainWindowController::restoreSelection()
{
    if (!Prefs::rememberSelection.get())
        return;
    showSourceSelection(); // the list may not have reported its selection yet
    ItemList items;
    for (const QVariant &id : lastContentSelection.get()) {
        if (const ItemRef item = VextalItem::itemWithPersistentID(id.toString()))
            items.append(item);
    }
    selectItems(items);
    itemView()->scrollItemAtIndexToVisible(itemView()->indexOfFirstSelectedItem());
}

EmptyState VXMainWindowController::emptyState() const
{
    const VXCoreDatabase *database = VXCoreDatabase::instance();
    if (!database || !database->doneLoading())
        return {"ToolbarButtonLeftSidebar", Text::OpeningLibrary()};
    const ItemRef root = rootItem();
    if (showsFoundItems() && root->subNodes().isEmpty())
        return emptyStateOfFoundItems();
    if (showsDuplicates() && root->subNodes().isEmpty())
        return emptyStateOfDuplicates();
    const bool isCataloging = catalogingProcessCount() > 0 && multiProgressGetProcessCount() > 0;
    if (!root && database->numCatalogs() == 0 && isCataloging)
        return {"DiskIconHardDisk", Text::FirstCatalogOnItsWay(), Text::OpensWhenReady()};
    const bool isEmptyGroup = root && root->isCatalogFolder() && root->subNodes().isEmpty();
    if (isEmptyGroup || (!root && database->numCatalogs() == 0)) {
        return {"DiskIconHardDisk",
            database->numCatalogs() ? Text::NoCatalogsInHere() : Text::YourLibraryIsEmpty(),
            Text::WhatACatalogIs(),
            {{Text::CatalogAFolder(), "newCatalogFromFolderAction"},
                {Text::CatalogADisk(), "newCatalogFromDiskAction"}}};
    }
    if (!root)
        return {"ToolbarButtonLeftSidebar", Text::ChooseCatalog(), Text::ChooseCatalogAdvice()};
    if (root->isSmartFolderGroup() && root->subNodes().isEmpty())
        return {"SmartFolderGroup", Text::NoSmartFoldersInHere(), Text::WhatASmartFolderIs(),
            {{Text::AddSmartFolder(), "newSmartFolderAction"}}};
    if (root->isAlbumGroup() && root->subNodes().isEmpty())
        return {"AlbumGroupFolder", Text::NoAlbumsInHere(), Text::WhatAnAlbumIs(),
            {{Text::AddAlbum(), "newAlbumAction"}}};
    return ItemWindowController::emptyState();
}

// Never accepts a move, because the other program would then delete its files.
static void acceptAsCopy(QDropEvent *event)
{
    event->setDropAction(Qt::CopyAction);
    event->accept();
}

// The window adds what people drop on something that doesn't take it, such as a photo. Items dragged from a
// catalog have paths, too, but they aren't new.
void VXMainWindowController::dragEnterEvent(QDragEnterEvent *event)
{
    if (!event->source() && hub().validateDrop(*event->mimeData(), shownLibraryFolder()) != Qt::IgnoreAction)
        acceptAsCopy(event);
}

void VXMainWindowController::dropEvent(QDropEvent *event)
{
    hub().acceptDrop(*event->mimeData(), shownLibraryFolder());
    acceptAsCopy(event);
}

// Null means the top of the library.
ItemRef VXMainWindowController::shownLibraryFolder() const
{
    const ItemRef root = rootItem();
    return root && root->isCatalogFolder() ? root : nullptr;
}

bool VXMainWindowController::selectContentItemByName(const QString &name)
{
    showWindow();
    itemView()->makeFirstResponder();
    return itemView()->selectItemByName(name);
}

void VXMainWindowController::selectAllContent()
{
    itemView()->makeFirstResponder();
    itemView()->selectAll();
}

bool VXMainWindowController::openInSeparateWindow(const QString &catalogName)
{
    const quint32 catalog = dbGetCatalogIDFromName(catalogName);
    if (catalog != noID)
        m_contentWindows->openOrShowContentWindowForItem(VextalItem::itemWithCatalog(catalog));
    return catalog != noID;
}

bool VXMainWindowController::selectViewStyle(int segment)
{
    const auto style = VXViewStyle(segment + 1);
    setCurrentViewStyle(style);
    return currentViewStyle() == style;
}
