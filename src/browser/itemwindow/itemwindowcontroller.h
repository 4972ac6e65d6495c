#pragma once

#include "browser/itemwindow/placeinview.h"
#include "browser/itemwindow/windowpanes.h"
#include "catalog/items/remembereditems.h"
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

// What all windows of a kind remember together, and begin with. Of a root that has its own, the style and
// size of its cells are taken instead.
struct ItemWindowPrefs {
    Pref<VXViewStyle> viewStyle;
    Pref<int> cellSize;
    Pref<bool> showsInspector;
    SidePane::Width inspectorWidth;
    Pref<bool> showsMap; // below the inspector
    Pref<int> mapHeight;
};

// A window that shows the children of one root item in one of the view styles, with a history of its roots,
// a navigation bar, an inspector and a map. It follows the database, and offers the commands that act on
// items (controls/commands/commands.h). A window with a library adds that as its source list.
class ItemWindowController : public QMainWindow, public VextalWindowControllerProtocol {
public:
    ~ItemWindowController() override;

    void showWindow(); // shows it and brings it to the front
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

    ItemList activeSelection() const; // what commands act on
    ItemList contentSelection() const override;
    int indexOfFirstVisibleItem() const override;
    void selectItems(const ItemList &items) override;
    void selectionHasChanged() override;
    void tabKeyPressed(bool shift) override;
    void startGeotaggingSelectionFromMapView() override;

    void showHideInspector(bool show);
    void showHideMap(bool show);

protected:
    explicit ItemWindowController(const ItemWindowPrefs &prefs); // they outlive it
    void setUp(std::optional<SidePane> library); // for the constructor of a subclass
    void offerItemCommands(ItemWindowCalls calls);
    void saveFrame(const Pref<QString> &frame) const;
    void restoreFrame(const Pref<QString> &frame); // on a screen that is there now
    virtual VextalViewControllerProtocol *activeView() const; // whose selection commands act on
    virtual EmptyState emptyState() const; // while the view has no items
    virtual void showHeading();
    virtual QString heading() const;
    virtual QString itemCountText() const;
    virtual bool takesViewSettingsOfNewRoot() const { return true; } // asked before it changes
    virtual bool leavesColumnsForLastFolder() const { return true; } // for another style; else the root stays
    virtual void dropRoot(); // it is gone, or about to be

    ItemViewController *itemView() const { return m_view; }
    ContentPane *contentPane() const { return m_content; }
    WindowPanes *panes() const { return m_panes; }
    InspectorColumn *inspectorColumn() const { return m_inspectorColumn; }
    WindowToolbar *toolbar() const { return m_toolbar; }
    WindowStatusBar *bottomBar() const { return m_bottomBar; }
    void showStatus(); // header, number of items, empty state
    void inspectSelection();
    void orderTabStops(); // after adding controls
    static ItemRef itemBehind(const ItemRef &hit); // any other item answers itself
    void enter(const ItemRef &container); // as the root, and in the source list

    bool eventFilter(QObject *watched, QEvent *event) override;
    void showEvent(QShowEvent *event) override;

private:
    void layOut(std::optional<SidePane> library);
    void connectControls();
    bool showsMap() const;
    void updatePaneButtons();

    void takeRoot(const ItemRef &item); // nobody is told
    void notePathToRoot();
    void observeModel();
    void itemWasDeleted(const pmrToken &item);
    void itemWasChanged(const pmrToken &item);
    void albumWasChanged(const pmrToken &album);
    void albumGotItems(const pmrToken &album);
    void catalogWillBeUpdated(const pmrToken &catalog);
    void catalogWasUpdated(const pmrToken &catalog);
    bool isOnPathToRoot(const pmrToken &item) const;

    void loadView(VXViewStyle style); // it is empty until reloadData()
    void applyStartViewSettings();
    void applyViewSettings(bool ofRoot); // else only what the root cannot be shown in changes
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
    QList<pmrToken> m_pathToRoot; // with the root; what is deleted can no longer be asked for its children
    RememberedItems m_rememberedRoot;
    PlaceInView m_placeDuringUpdate;
    VXViewStyle m_style = VXViewStyle::None;
    VXViewStyle m_chosenStyle = VXViewStyle::None; // of folders; elsewhere the list may stand in for it
    int m_rowSize = 0;
};
