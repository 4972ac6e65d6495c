// How the window is built, and what it shows if there are no items.
#include "browser/itemwindow/itemwindowcontroller.h"
#include "browser/itemwindow/itemwindow.texts.h"

#include "browser/itemwindow/contentpane.h"
#include "browser/itemwindow/inspectorcolumn.h"
#include "browser/itemwindow/viewstyles.h"
#include "browser/itemwindow/windowbars.h"
#include "browser/navigation/history.h"
#include "browser/navigation/navigationbar.h"
#include "browser/views/itemviewcontroller.h"
#include "catalog/filetrees/filetree.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/catalognames.h"
#include "catalog/storage/cataloglist.h"
#include "catalog/storage/folderplace.h"
#include "catalog/storage/snapshot.h"
#include "controls/commands/commands.h"
#include "controls/commands/itemwindows.h"
#include "controls/iconview/cellsizeslider.h"
#include "controls/look/itemicons.h"
#include "controls/widgets/colorbutton.h"
#include "controls/widgets/elidedlabel.h"
#include "controls/widgets/segmentedcontrol.h"
#include "core/base/format.h"
#include "core/base/notifications.h"
#include "core/base/results.h"
#include "core/base/runloop.h"
#include "core/text/countedtext.h"
#include "inspector/commands/vextaldelegate.h"
#include "inspector/inspector.h"
#include "online/windows/positions/mapviewcontroller.h"

#include <QApplication>
#include <QBoxLayout>
#include <QMenu>
#include <QScreen>

ItemWindowController::ItemWindowController(const ItemWindowPrefs &prefs)
    : m_prefs(prefs)
{
}

ItemWindowController::~ItemWindowController()
{
    // The widgets are deleted after this part of the window, so they must no longer call it.
    Notifications::center().remove(this);
    m_view->unloadVXView();
    delete std::exchange(m_view, nullptr);
    delete centralWidget();
}

void ItemWindowController::setUp(std::optional<SidePane> library)
{
    KVAppearance::singleton(); // sets the palette
    layOut(std::move(library));
    m_history = new KVNavigationButtonController(m_toolbar->backForward, this);
    connectControls();
    applyStartViewSettings();
    showHideInspector(m_prefs.showsInspector.get());
    m_inspectorColumn->setShowsMap(m_prefs.showsMap.get());
    updatePaneButtons();
    observeModel();
    offerViewCommands();
    offerNavigationCommands();
    showStatus();
}

void ItemWindowController::layOut(std::optional<SidePane> library)
{
    m_toolbar = new WindowToolbar;
    m_navBar = new VXNavigationBarController(this);
    m_content = new ContentPane(m_navBar);
    m_inspector = new VXInspector;
    m_map = new VXMapViewController(*this);
    m_inspectorColumn = new InspectorColumn(m_inspector, m_map, m_prefs.mapHeight);
    m_panes =
        new WindowPanes(std::move(library), m_content, SidePane{m_inspectorColumn, m_prefs.inspectorWidth});
    m_bottomBar = new WindowStatusBar;

    setCentralWidget(new QWidget);
    auto *column = new QVBoxLayout(centralWidget());
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(m_toolbar);
    column->addWidget(KVColorView::horizontalLine());
    column->addWidget(m_panes, 1);
    column->addWidget(KVColorView::horizontalLine());
    column->addWidget(m_bottomBar);
    setMinimumSize(420, 320);
}

void ItemWindowController::connectControls()
{
    for (const ViewStyle &style : viewStyles()) {
        KVColorButton *button = m_toolbar->viewStyles->addSegment(style.imageName, style.text());
        button->setCheckable(true);
        connect(button, &QToolButton::clicked, this, [this, &style] { setCurrentViewStyle(style.style); });
    }
    QMenu *commands = m_toolbar->commands->menu();
    connect(commands, &QMenu::aboutToShow, this, [this, commands] {
        VXVextalDelegate::sharedDelegate().prepareContextMenu(commands, activeSelection(), this);
    });
    for (const auto &[button, command] :
        {std::pair{m_toolbar->quickLook, "quickLookSelection"}, {m_toolbar->viewer, "tavQuickLookSelection"}})
        connect(button, &QToolButton::clicked, this, [command = command] {
            if (!Commands::run(command))
                QApplication::beep();
        });
    connect(m_bottomBar->cellSize, &QSlider::valueChanged, this,
        [this] { cellSizeWasChanged(m_bottomBar->cellSize->cellSize()); });
    connect(
        m_bottomBar->inspectorButton, &QToolButton::clicked, this, &ItemWindowController::showHideInspector);
    connect(m_bottomBar->mapButton, &QToolButton::clicked, this, &ItemWindowController::showHideMap);
    connect(m_panes, &WindowPanes::shownChanged, this, &ItemWindowController::updatePaneButtons);
    connect(m_panes, &WindowPanes::aboutToHide, this, &ItemWindowController::takeFocusFrom);
    m_inspector->setViewStyleSource([this] { return m_style; });
}

void ItemWindowController::showWindow()
{
    setWindowState(windowState() & ~Qt::WindowMinimized);
    show();
    raise();
    activateWindow();
}

void ItemWindowController::enlargeWindowForScreen()
{
    setGeometry(screen()->availableGeometry().adjusted(48, 40, -48, -24)); // leaves room for the title bar
}

void ItemWindowController::saveFrame(const Pref<QString> &frame) const
{
    frame.set(saveGeometry().toHex());
}

void ItemWindowController::restoreFrame(const Pref<QString> &frame)
{
    if (frame.get().isEmpty())
        return;
    // If it was last used on a much larger screen, Qt leaves its size as it is.
    restoreGeometry(QByteArray::fromHex(frame.get().toLatin1()));
    if (windowState() == Qt::WindowNoState && size().boundedTo(screen()->availableVirtualSize()) != size())
        enlargeWindowForScreen();
}

void ItemWindowController::showHideInspector(bool show)
{
    m_prefs.showsInspector.set(show);
    m_panes->setShown(WindowPanes::Inspector, show);
}

bool ItemWindowController::showsMap() const
{
    return m_panes->isShown(WindowPanes::Inspector) && m_inspectorColumn->showsMap();
}

// Otherwise, the focus would move to any other control when the pane disappears.
void ItemWindowController::takeFocusFrom(const QWidget *pane)
{
    if (m_view && pane->isAncestorOf(focusWidget()))
        m_view->makeFirstResponder();
}

void ItemWindowController::showHideMap(bool show)
{
    m_prefs.showsMap.set(show);
    if (!show)
        takeFocusFrom(m_map);
    m_inspectorColumn->setShowsMap(show);
    if (show)
        showHideInspector(true);
    updatePaneButtons();
}

void ItemWindowController::updatePaneButtons()
{
    const bool showsInspector = m_panes->isShown(WindowPanes::Inspector);
    m_bottomBar->inspectorButton->setChecked(showsInspector);
    m_bottomBar->mapButton->setEnabled(showsInspector);
    m_bottomBar->mapButton->setChecked(showsMap());
}

void ItemWindowController::startGeotaggingSelectionFromMapView()
{
    showHideMap(true);
    RunLoop::after(0, m_map, [this] { m_map->startGeotaggingButtonAction(); }); // after it has its position
}

VextalViewControllerProtocol *ItemWindowController::theViewController() const
{
    return m_view;
}

VextalViewControllerProtocol *ItemWindowController::activeView() const
{
    return m_view;
}

ItemList ItemWindowController::activeSelection() const
{
    return activeView()->getSelection();
}

ItemList ItemWindowController::contentSelection() const
{
    return m_view->getSelection();
}

int ItemWindowController::indexOfFirstVisibleItem() const
{
    return m_view->indexOfFirstVisibleItem();
}

void ItemWindowController::selectItems(const ItemList &items)
{
    m_view->selectItems(items);
}

void ItemWindowController::updateSortOrder()
{
    m_view->updateSortOrder();
}

void ItemWindowController::displayFilterValuesChanged()
{
    m_view->displayFilterValuesChanged();
    showStatus();
}

void ItemWindowController::tabKeyPressed(bool shift)
{
    focusNextPrevChild(!shift);
}

void ItemWindowController::selectionHasChanged()
{
    showStatus();
    inspectSelection();
    if (VXVextalDelegate &hub = VXVextalDelegate::sharedDelegate(); hub.quickLookIsOpen())
        hub.toggleQuickLook(activeSelection(), false, activeView()->actualView());
    const int selected = activeView() == m_view ? m_view->numSelected() : 0;
    if (selected <= 1)
        m_navBar->setNewItem(
            selected ? m_view->tavrolindItemAtIndex(m_view->indexOfFirstSelectedItem()) : m_root);
    Notifications::center().post(Notify::SelectionChanged);
}

void ItemWindowController::inspectSelection()
{
    const ItemList items = activeSelection();
    m_inspector->newSelection(items.isEmpty() && m_root ? ItemList{m_root} : items);
    m_map->mapUpdateSelection(activeView() == m_view ? items : ItemList());
}

void ItemWindowController::showHeading()
{
    QString title = heading();
    if (m_root && m_navBar->displayFilterActive())
        title = formatText("%@  (%@)", {title, Text::Filtered()});
    m_content->setHeader(title, m_root ? iconForItem(*m_root) : QIcon());
}

void ItemWindowController::showStatus()
{
    showHeading();
    m_content->setEmptyState(m_view->numItemsInView() ? EmptyState() : emptyState());
    m_navBar->setVisible(bool(m_root));
    m_bottomBar->setOffersCellSize(m_root && m_view->canChangeCellSize());
    m_bottomBar->itemCount->setText(itemCountText());
    m_toolbar->setHasSelection(activeView()->numSelected() > 0);
}

QString ItemWindowController::heading() const
{
    return m_root ? m_root->name() : QString();
}

QString ItemWindowController::itemCountText() const
{
    return m_root ? VXVextalDelegate::itemNumberText(*m_view) : QString();
}

EmptyState ItemWindowController::emptyState() const
{
    if (!m_root)
        return {};
    const qsizetype hidden = m_root->subNodes().size();
    const int unread = hidden == 0 && (m_root->isCatalog() || m_root->isCatalogItem())
        ? CatalogSnapshot(m_root->itemID()).result()
        : 0;
    if (unread == Result::Busy)
        return {"caution", Text::CatalogIsBeingSaved(), Text::ItemsAppearOnceSaved()};
    if (unread != 0) {
        const QString path = lsGetCatalogPath(m_root->itemID());
        const CatalogRef catalog = CatalogList::singleton().find(m_root->itemID());
        // While a share isn't mounted, reloading the database would only empty the lists.
        const bool isGone = unread == Result::FileNotFound && catalog
            && placeOf(catalog->block().mCatFolderID) == FolderPlace::There;
        return {"caution", Text::CatalogUnreadable(),
            isGone ? Text::CatalogFileMissing(path) : Text::CatalogFileOutOfReach(path)};
    }
    FileTree *tree = FileTree::of(m_root->itemClass());
    if (hidden == 0 && tree && tree->isIncomplete(m_root->token()))
        return {"caution", Text::AlbumUnreadable(), Text::CatalogFileOutOfReach(tree->path(m_root->token()))};
    constexpr CountedText missing = {Text::OneAlbumItemIsMissing, Text::AlbumItemsAreMissing};
    if (const quint64 count = hidden == 0 && tree ? tree->missingItems(m_root->token()) : 0)
        return {"Album", Text::AlbumIsWithoutItems(), missing(qsizetype(count))};
    if (hidden == 0 && m_root->isAlbum())
        return {"Album", Text::AlbumIsEmpty(), Text::HowToFillAlbum()};
    if (hidden == 0)
        return {"plainFolder", Text::NothingInHere(), Text::HoldsNoItems(m_root->name())};
    constexpr CountedText found = {Text::FilterHidesFoundItem, Text::FilterHidesFoundItems};
    const QString advice = m_root->isFoundSet() ? found(hidden) : Text::FilterHidesAllItems();
    return {"filter", Text::NothingPassesFilter(), advice, {{Text::ClearFilter(), "clearDisplayFilter"}}};
}

static void addTabStops(QWidget *widget, QWidgetList &stops)
{
    if (widget->focusPolicy() & Qt::TabFocus) {
        stops.append(widget);
        return;
    }
    QWidgetList children = widget->findChildren<QWidget *>(Qt::FindDirectChildrenOnly);
    children.removeIf([](const QWidget *child) { return child->isWindow(); });
    if (const QLayout *layout = widget->layout())
        std::ranges::stable_sort(children, {}, [&](const QWidget *child) { return layout->indexOf(child); });
    for (QWidget *child : children)
        addTabStops(child, stops);
}

// Tab moves in reading order, in whatever order the widgets were created. The inspector orders its own
// fields. After the last one comes the first stop in the map.
void ItemWindowController::orderTabStops()
{
    QWidgetList stops;
    addTabStops(m_map, stops);
    addTabStops(m_bottomBar, stops);
    addTabStops(m_toolbar, stops);
    for (int pane = 0; pane < m_panes->indexOf(m_inspectorColumn); ++pane)
        addTabStops(m_panes->widget(pane), stops);
    stops.append(m_inspector);
    for (qsizetype index = 1; index < stops.size(); ++index)
        setTabOrder(stops[index - 1], stops[index]);
}
