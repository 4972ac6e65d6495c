#pragma once

#include "browser/itemwindow/itemwindowcontroller.h"
#include "browser/quickfindquery.h"
#include "search/query/searchselection.h"

class KVColorButton;
class QuickFindField;
class VXContentWindowsManager;
class VXFindParamViewController;
class VXSourceViewController;

// The one window to live in: the library at the left, the content in the middle, the inspector at the right,
// and a field that finds while one types. Make it before the database loads. It keeps its own size and place,
// saves its state on Notify::Quitting, and answers for the SearchSelection.
class VXMainWindowController : public ItemWindowController {
public:
    VXMainWindowController();
    ~VXMainWindowController() override;

    void showHideLeftSidebar(bool show);
    QString displayFilterSaveName() const override { return "mainWinDFSettings"; }

    VXSourceViewController *sourceList() const { return m_source; }
    ItemRef rootSourceItem() override;
    void sourceSelectionHasChanged(bool forced) override;
    void sourceViewItemDoubleClicked(const ItemRef &item) override;
    void selectSourceItemFor(const ItemRef &item, bool notifyContentView) override;
    ItemList selectedCatalogsAndFolders() const; // of the source list
    ItemList getSelection() const { return contentSelection(); }
    void displayItemAndShowParent(const ItemRef &item);
    void showItemInCatalog(const ItemRef &item);
    void sortLibrary(int command); // 13 to 19

    // With `useQuickFindOptions` the kind and the scope are those of the search field, else `findType` (a
    // QuickFindKind) and all catalogues.
    void mainWindowSearchForString(
        const QString &text, bool canParse, bool setQuickFindField, bool useQuickFindOptions, int findType);
    void runQuery(const findQueryRecord &query);
    void runQueryOfScript(const findQueryRecord &query); // takes no keys from people who are typing
    void runQueryString(const QString &xml); // the same

    // The editor for searches of several conditions, above the found items.
    void ShowFindEditor(); // or hides it
    void setFindEditorVisibility(bool visible);
    bool findEditorVisible() const { return m_findEditor; }
    void searchTheseItems(const ItemList &items); // opens it for these catalogues and catalogue folders
    // Shows its search in the editor, without running it. What people change there is kept when they leave.
    void editSmartFolder(const ItemRef &smartFolder);

    using ItemWindowController::setNewRootItem;
    void setNewRootItem(const ItemRef &item) override;

    VXContentWindowsManager &contentWindows() const { return *m_contentWindows; }

    // For those who drive the window from outside.
    void selectSourceItemByName(const QString &name);
    void selectContentItemByName(const QString &name);
    void selectAllContent();
    void openInSeparateWindow(const QString &catalogName);
    void selectViewStyle(int segment); // of the toolbar, from 0

protected:
    VextalViewControllerProtocol *activeView() const override;
    EmptyState emptyState() const override;
    QString heading() const override;
    QString itemCountText() const override;

    void closeEvent(QCloseEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    // What there is to say about the found items, beside their number.
    enum class FindState { Idle, Searching, Searched, NoCatalogsSelected, NotYetSearched, NoConditions };

    struct LibrarySelection : SearchSelection {
        explicit LibrarySelection(VXSourceViewController &source)
            : source(source)
        {
        }
        std::vector<pmrToken> selection() override;
        VXSourceViewController &source;
    };

    void loadSourceList(QWidget *pane);
    void addLibraryControls();
    void observeProgram();
    void offerLibraryCommands();
    void focusHasMoved();
    void showSourceSelection();
    void showInFolder(const ItemRef &item, const ItemRef &folder);
    void saveState();
    void saveSelection();
    void restoreSelection();

    void followFileChecks();

    void followDuplicates();
    bool showsDuplicates() const;
    EmptyState emptyStateOfDuplicates() const;

    void setupSharing();

    void setupQuickFind();
    void quickFind(const QString &text, bool canParse, bool whileTyping);
    void startFind(const findQueryRecord &query, const QString &words, bool whileTyping);
    void runFind(const findQueryRecord &query, bool whileTyping, bool newRoot);
    void noteSearchedWords(const QString &words);

    void setupFindEditor();
    void updateFindEditorButtons();
    void toggleEditorOfRoot();
    void openFindEditorOfFoundItems();
    void saveCurrentQuery();
    void showRestoredConditions();
    void buttonHitFind();
    void buttonHitSave();

    bool showsSmartFolder() const;
    std::optional<findQueryRecord> storedQuery() const; // of the root
    void runSmartFolderSoon();
    void runSmartFolderQuery();

    void switchToFoundItems(bool newRoot); // else a smart folder stays the root, for its own hits
    bool showsFoundItems() const;
    void reloadFoundItems();
    void appendFoundItems(bool resort);
    void searchDone();
    EmptyState emptyStateOfFoundItems() const;

    VXSourceViewController *m_source;
    std::unique_ptr<VXContentWindowsManager> m_contentWindows;
    std::optional<Installed<LibrarySelection>> m_searchSelection;
    QuickFindField *m_quickFind = nullptr;
    VXFindParamViewController *m_findEditor = nullptr; // while it is shown
    KVColorButton *m_contentHeaderButton = nullptr;
    KVColorButton *m_findEditorButton = nullptr;
    ItemRef m_rootSourceItem;
    ItemList m_sourceSelection; // at its last report
    bool m_sourceHadFocusLast = false; // of the two lists
    bool m_sourceWasActive = false; // when the focus moved last
    FindState m_findState = FindState::Idle;
    bool m_hasNewConditions = false; // since the smart folder was searched
    EmptyState m_refusal; // of the last search, which could not run; without a title it could
    QString m_searchedWords; // null after a search that was not for words
    std::optional<findQueryRecord> m_lastQuery; // of the found items; others than this window search too
    bool m_hitsAreOld = false; // they were dropped, since their catalog was updated
    bool m_awaitsOwnFind = false; // scripts start finds too
    bool m_findsWhileTyping = false;
    bool m_interruptsTyping = false; // the search of a script
    std::optional<quint64> m_duplicatesSoFar; // while they are searched
    bool m_duplicatesAreOld = false; // they were dropped, since a catalogue has changed
    bool m_hitsAreOfSmartFolder = false; // also after people have left it
};
