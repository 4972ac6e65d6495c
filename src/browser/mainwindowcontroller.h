#pragma once

#include "browser/itemwindow/itemwindowcontroller.h"
#include "browser/quickfindquery.h"
#include "browser/windowsearch.h"
#include "search/query/searchselection.h"

class KVColorButton;
class QuickFindField;
class VXContentWindowsManager;
class VXFindParamViewController;
class VXSourceViewController;

// The main window: the library on the left, the content in the middle, the inspector on the right, and a
// field that searches while people type. Create it before the database loads. It remembers its size and
// position, saves its state on Notify::Quitting, and answers SearchSelection.
class VXMainWindowController : public ItemWindowController {
public:
    VXMainWindowController();
    ~VXMainWindowController() override;

    void saveState(); // the frame, the search and the selection, for the next start
    void showHideLeftSidebar(bool show);
    QString displayFilterSaveName() const override { return "mainWinDFSettings"; }

    VXSourceViewController *sourceList() const { return m_source; }
    ItemRef rootSourceItem() override;
    void sourceSelectionHasChanged(bool forced) override;
    void sourceViewItemDoubleClicked(const ItemRef &item) override;
    void selectSourceItemFor(const ItemRef &item, bool notifyContentView) override;
    ItemList selectedCatalogsAndFolders() const; // selected in the source list
    ItemList getSelection() const { return contentSelection(); }
    void displayItemAndShowParent(const ItemRef &item);
    void showItemInCatalog(const ItemRef &item);
    void sortLibrary(int command); // `command` is a number from 13 to 19

    // With `useQuickFindOptions`, it uses the kind and scope selected in the search field. Otherwise it
    // searches all catalogs for `findType` (a QuickFindKind).
    void mainWindowSearchForString(
        const QString &text, bool canParse, bool setQuickFindField, bool useQuickFindOptions, int findType);
    void runQuery(const findQueryRecord &query);
    // What people are still typing doesn't run commands on the results.
    void runQueryOfScript(const findQueryRecord &query);
    void runQueryString(const QString &xml); // the same for a query as XML

    // The editor for searches with several conditions, above the search results.
    void ShowFindEditor(); // shows or hides the editor
    void setFindEditorVisibility(bool visible);
    bool findEditorVisible() const { return m_findEditor; }
    // Opens the editor to search these catalogs and catalog folders.
    void searchTheseItems(const ItemList &items);
    // Shows the smart folder's search in the editor without running it. Changes are saved when people leave
    // the smart folder.
    void editSmartFolder(const ItemRef &smartFolder);

    using ItemWindowController::setNewRootItem;
    void setNewRootItem(const ItemRef &item) override;
    std::optional<ResultsInHistory> shownResults() override;

    VXContentWindowsManager &contentWindows() const { return *m_contentWindows; }

    // For tests and scripts that control the window.
    // If there is no such item, these return false, and nothing is selected.
    bool selectSourceItemByName(const QString &name);
    bool selectContentItemByName(const QString &name);
    void selectAllContent();
    bool openInSeparateWindow(const QString &catalogName); // false if there is no such catalog
    // The button in the toolbar, from 0. False if there is none, or it can't show the current items.
    bool selectViewStyle(int segment);

protected:
    VextalViewControllerProtocol *activeView() const override;
    EmptyState emptyState() const override;
    QString heading() const override;
    QString itemCountText() const override;
    void inspectSelection() override;
    void takeRoot(const ItemRef &item) override;

    void closeEvent(QCloseEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    using State = WindowSearch::State;
    using Focus = WindowSearch::Focus;

    // What happens when people close the editor.
    enum class EditorCloses {
        AfterSearch, // the results stay
        WithoutSearch, // the last search counts again
        ToFormerItems, // the same, and people return to the items that they left for the editor
    };

    struct LibrarySelection : SearchSelection {
        explicit LibrarySelection(VXSourceViewController &source)
            : source(source)
        {
        }
        std::vector<pmrToken> selection() override;
        VXSourceViewController &source;
    };

    ItemRef shownLibraryFolder() const;
    void loadSourceList(QWidget *pane);
    void addLibraryControls();
    void observeProgram();
    void offerLibraryCommands();
    void renameInLibrary(const ItemRef &item);
    void focusHasMoved();
    void showSourceSelection();
    void unselectAlbums();
    void showInFolder(const ItemRef &item, const ItemRef &folder);
    void saveSelection();
    void restoreSelection();

    void followFileChecks();

    void followDuplicates();
    bool showsDuplicates() const;
    EmptyState emptyStateOfDuplicates() const;

    void setupSharing();

    void setupQuickFind();
    void quickFind(const QString &text, bool canParse, Focus focus);
    void startFind(const findQueryRecord &query, const QString &words = {}, Focus focus = {});
    void runFind(WindowSearch search);
    void noteFormerSearch(const WindowSearch &next);
    void beginFind(const WindowSearch &search);
    void dropFoundItems(State why = {});
    void forgetOtherWords();
    void bringBack(const WindowSearch &search);

    void setupFindEditor();
    void updateFindEditorButtons();
    void toggleEditorOfRoot();
    void openFindEditorOfFoundItems();
    void closeFindEditor();
    void saveCurrentQuery();
    void showRestoredConditions();
    void buttonHitFind();
    void buttonHitSave();

    bool showsSmartFolder() const;
    std::optional<findQueryRecord> storedQuery() const; // the search stored in the root
    void runSmartFolderSoon(Focus focus = Focus::MovesToResults);
    void runSmartFolderQuery(Focus focus = Focus::MovesToResults);

    void switchToFoundItems();
    bool showsFoundItems() const;
    void reloadFoundItems();
    void appendFoundItems(bool resort);
    void listManyFoundItems();
    void searchDone();
    EmptyState emptyStateOfFoundItems() const;

    VXSourceViewController *m_source;
    std::unique_ptr<VXContentWindowsManager> m_contentWindows;
    std::optional<Installed<LibrarySelection>> m_searchSelection;
    QuickFindField *m_quickFind = nullptr;
    VXFindParamViewController *m_findEditor = nullptr; // null unless it is shown
    KVColorButton *m_contentHeaderButton = nullptr;
    KVColorButton *m_findEditorButton = nullptr;
    ItemRef m_rootSourceItem;
    ItemList m_sourceSelection; // as last reported by the source list
    // Whether the source list had the focus more recently than the item view.
    bool m_sourceHadFocusLast = false;
    bool m_sourceWasActive = false; // whether the source list was active when the focus last moved
    WindowSearch m_search;
    int m_searches = 0; // so far
    EditorCloses m_editorCloses = EditorCloses::AfterSearch;
    QString m_conditionsInEditor; // of the smart folder, as last read or saved
    std::optional<quint64> m_duplicatesSoFar; // set during a search for duplicates
    bool m_duplicatesAreOld = false; // the duplicates were removed because a catalog has changed
};
