#pragma once

#include "browser/itemwindow/placeinview.h"
#include "browser/itemwindow/windowpanes.h"
#include "catalog/changes/remembereditems.h"
#include "catalog/storage/token.h"
#include "controls/commands/windowcontrollerprotocol.h"
#include "controls/widgets/emptystate.h"

#include <QMainWindow>

class ContentPane;
class InspectorColumn;
class ItemViewController;
class VXInspector;
class VXMapViewController;
class WindowStatusBar;
class WindowToolbar;
struct ItemWindowCalls;

// Settings that all windows of a kind share and start with. If a root has its own view style and cell size,
// those are used instead.
struct ItemWindowPrefs {
    Pref<VXViewStyle> viewStyle;
    Pref<int> cellSize;
    Pref<bool> showsInspector;
    SidePane::Width inspectorWidth;
    Pref<bool> showsMap; // whether a map is shown below the inspector
    Pref<int> mapHeight;
};

// A window that shows the children of a root item in one of the view styles. It has a history of its roots, a
// navigation bar, an inspector and a map. It updates when the database changes, and offers the commands that
// act on items (controls/commands/commands.h). A window with a library adds it as its source list.
class ItemWindowController : public QMainWindow, public VextalWindowControllerProtocol {
public:
    ~ItemWindowController() override;

    void showWindow(); // shows the window and brings it to the front
    void enlargeWindowForScreen();

    VextalViewControllerProtocol *theViewController() const override;
    VXNavigationBarController *navigationBarController() const override { return m_navBar; }
    KVNavigationButtonController *navButtonController() const override { return m_history; }
    VXInspector *activeInspector() const { return m_inspector; }

    ItemRef rootItem() const override { return m_root; }
    void setNewRootItem(const ItemRef &item) override;
    void setNewRootItem(const ItemRef &item, const ItemList &selection, int firstVisibleItem) override;
    void contentViewItemsDoubleClicked(const ItemList &items) override;
    void showTavQuickLookForContentView(const ItemRef &container) override;
    bool canGoOneLevelUp() const;
    void goOneLevelUp();

    VXViewStyle currentViewStyle() const override { return m_style; }
    void setCurrentViewStyle(VXViewStyle style);
    int rowSize() const override { return m_rowSize; }
    void cellSizeWasChanged(int size) override;
    void updateSortOrder() override;
    void displayFilterValuesChanged() override;

    ItemList activeSelection() const; // the items that commands act on
    ItemList contentSelection() const override;
    int indexOfFirstVisibleItem() const override;
    void selectItems(const ItemList &items) override;
    void selectionHasChanged() override;
    void tabKeyPressed(bool shift) override;
    void startGeotaggingSelectionFromMapView() override;

    void showHideInspector(bool show);
    void showHideMap(bool show);

protected:
    explicit ItemWindowController(const ItemWindowPrefs &prefs); // `prefs` must outlive the window
    void setUp(std::optional<SidePane> library); // call this in the constructor of a subclass
    void offerItemCommands(ItemWindowCalls calls);
    void saveFrame(const Pref<QString> &frame) const;
    void restoreFrame(const Pref<QString> &frame); // makes sure that the window is on a screen
    virtual VextalViewControllerProtocol *activeView() const; // commands act on its selection
    virtual EmptyState emptyState() const; // shown while the view has no items
    virtual void showHeading();
    virtual QString heading() const;
    virtual QString itemCountText() const;
    virtual bool takesViewSettingsOfNewRoot() const { return true; } // called before the root changes
    // When people change the style; if false, the root stays.
    virtual bool leavesColumnsForLastFolder() const { return true; }
    virtual void takeRoot(const ItemRef &item); // sets the root without notifying anybody
    virtual void dropRoot(); // called when the root was or will be deleted

    ItemViewController *itemView() const { return m_view; }
    ContentPane *contentPane() const { return m_content; }
    WindowPanes *panes() const { return m_panes; }
    InspectorColumn *inspectorColumn() const { return m_inspectorColumn; }
    WindowToolbar *toolbar() const { return m_toolbar; }
    WindowStatusBar *bottomBar() const { return m_bottomBar; }
    void showStatus(); // updates the header, the number of items and the empty state
    virtual void inspectSelection();
    void orderTabStops(); // call this after adding controls
    // Returns the item that a search result stands for; other items are returned unchanged.
    static ItemRef itemBehind(const ItemRef &hit);
    void enter(const ItemRef &container); // makes it the root, and selects it in the source list

    bool eventFilter(QObject *watched, QEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void layOut(std::optional<SidePane> library);
    void connectControls();
    bool showsMap() const;
    void updatePaneButtons();
    void takeFocusFrom(const QWidget *pane);

    void notePathToRoot();
    void observeModel();
    void itemWasDeleted(const pmrToken &item);
    void itemWasChanged(const pmrToken &item);
    void albumWasChanged(const pmrToken &album);
    void albumGotItems(const pmrToken &album);
    void catalogWillBeUpdated(const pmrToken &catalog);
    void catalogWasUpdated(const pmrToken &catalog);
    void catalogFileReturned(const pmrToken &catalog);
    bool isOnPathToRoot(const pmrToken &item) const;

    void loadView(VXViewStyle style); // the view is empty until reloadData()
    void applyStartViewSettings();
    void applyViewSettings(bool ofRoot); // if false, changes only what doesn't suit the root
    void setRowSize(int size);
    void storeViewSettings();

    void offerViewCommands();
    void offerColumnCommands();
    void offerNavigationCommands();

    const ItemWindowPrefs &m_prefs;
    WindowToolbar *m_toolbar = nullptr;
    WindowStatusBar *m_bottomBar = nullptr;
    WindowPanes *m_panes = nullptr;
    ContentPane *m_content = nullptr;
    VXNavigationBarController *m_navBar = nullptr;
    KVNavigationButtonController *m_history = nullptr;
    VXInspector *m_inspector = nullptr;
    VXMapViewController *m_map = nullptr;
    InspectorColumn *m_inspectorColumn = nullptr;
    ItemViewController *m_view = nullptr;

    ItemRef m_root;
    // Includes the root; kept because a deleted item can't be asked for its parents.
    QList<pmrToken> m_pathToRoot;
    RememberedItems m_rememberedRoot;
    QHash<quint32, PlaceInView> m_placesDuringUpdates; // by catalog
    VXViewStyle m_style = VXViewStyle::None;
    // The style for folders; other roots may be shown as a list instead.
    VXViewStyle m_chosenStyle = VXViewStyle::None;
    int m_rowSize = 0;
};
