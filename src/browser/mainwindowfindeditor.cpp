// The main window's editor for searches with several conditions, and the search it stores.
#include "browser/browser.texts.h"
#include "browser/itemwindow/contentpane.h"
#include "browser/itemwindow/windowbars.h"
#include "browser/mainwindowcontroller.h"
#include "browser/navigation/history.h"
#include "browser/views/itemviewcontroller.h"
#include "catalog/items/vextalitem.h"
#include "controls/commands/commands.h"
#include "controls/dialogs/namedialog.h"
#include "controls/widgets/colorbutton.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "core/feedback/alerts.h"
#include "core/preferences/pref.h"
#include "search/findengine.h"
#include "search/found/founditems.h"
#include "search/query/findqueryxml.h"
#include "search/smartfolders/smartfolders.texts.h"
#include "search/smartfolders/smartfoldersmanager.h"
#include "search/windows/findparamview.h"

// Opens and closes the editor for searches with several conditions, and keeps these either in a
// preference or, if a smart folder is the root, in that folder. Opening fills the editor from
// storedQuery(); searching, closing and moving the focus away store changes through
// saveCurrentQuery(). setFindEditorVisibility() builds and drops the editor and notes in
// m_editorCloses where closing should lead. A new root closes the editor while the old root is
// still in place, so that the conditions are stored where they belong.
static const Pref<QString> mainWindowQuery{"mainWindowQuery"};
static const Pref<bool> opensFindEditorAtStart{"showFindEditor", false};

void VXMainWindowController::setupFindEditor()
{
    // Both buttons close an open editor. To open it, the one in the content header keeps the
    // current root, while the one in the toolbar switches to the found items first.
    const auto makeButton = [this](void (VXMainWindowController::*act)()) {
        auto *button = new KVColorButton("ToolbarButtonFind", Text::FindEditor());
        button->setCheckable(true);
        connect(button, &QToolButton::clicked, this, act);
        return button;
    };
    contentPane()->addToHeader(
        m_contentHeaderButton = makeButton(&VXMainWindowController::toggleEditorOfRoot));
    toolbar()->addAtEnd(m_findEditorButton = makeButton(&VXMainWindowController::ShowFindEditor));
    updateFindEditorButtons();
    Commands::offer(
        new QObject(this), "ShowFindEditor", // works while another window is in front, too
        [this](int) {
            showWindow();
            ShowFindEditor();
        },
        [this](int) { return CommandState{.checked = findEditorVisible()}; });
    Notifications::center().observe(Notify::Launched, this, [this] {
        if (opensFindEditorAtStart.get())
            ShowFindEditor();
    });
    Notifications::center().observe(Notify::ItemDeleted, this, [this] {
        if (!rootItem()) // the smart folder that is being edited was deleted
            setFindEditorVisibility(false);
    });
    Notifications::center().observe(Notify::SmartFolderRestored, this, [this](const pmrToken &smartFolder) {
        if (rootItem() && rootItem()->token() == smartFolder)
            // Later, because the editor may be running this command.
            RunLoop::after(0, this, [this] { showRestoredConditions(); });
    });
}

void VXMainWindowController::updateFindEditorButtons()
{
    m_contentHeaderButton->setVisible(showsFoundItems());
    // A click has already toggled the clicked button by itself, so both are set again from the
    // real state of the editor.
    for (KVColorButton *button : {m_contentHeaderButton, m_findEditorButton})
        button->setChecked(findEditorVisible());
}

void VXMainWindowController::openFindEditorOfFoundItems()
{
    // Dropping the search also clears its isOfSmartFolder. With that still set,
    // switchToFoundItems() would only reload the smart folder instead of leaving it.
    if (m_search.isOfSmartFolder)
        dropFoundItems();
    const ItemRef before = rootItem();
    switchToFoundItems();
    setFindEditorVisibility(true);
    // Has to follow setFindEditorVisibility(), which sets m_editorCloses. If people come from an
    // album and there are no results yet, closing returns to the album; if the found items were
    // already the root, closing just removes the editor.
    if (rootItem() != before && m_editorCloses == EditorCloses::WithoutSearch)
        m_editorCloses = EditorCloses::ToFormerItems;
}

void VXMainWindowController::closeFindEditor()
{
    const bool returns = m_editorCloses == EditorCloses::ToFormerItems;
    setFindEditorVisibility(false);
    // With nothing to go back to in the history, the window ends up without a root.
    if (returns && navButtonController()->canGoBack())
        navButtonController()->doNagivation(true);
    else if (returns)
        setNewRootItem(nullptr);
}

void VXMainWindowController::ShowFindEditor()
{
    if (findEditorVisible())
        return closeFindEditor();
    openFindEditorOfFoundItems();
}

void VXMainWindowController::toggleEditorOfRoot()
{
    if (findEditorVisible())
        return closeFindEditor();
    setFindEditorVisibility(true);
}

void VXMainWindowController::setFindEditorVisibility(bool visible)
{
    // Opening twice would replace an editor whose conditions people may still be changing.
    if (visible == findEditorVisible())
        return;
    if (visible) {
        // Decided from the state before opening. After a search, closing leaves the root alone;
        // without one, the empty list gives advice on building a search until beginFind() sets
        // AfterSearch.
        const bool hasResults = dbFoundItemsGetAmount() > 0 || m_search.state == State::Running;
        const bool hasRun = showsSmartFolder() && m_search.query;
        m_editorCloses = hasResults || hasRun ? EditorCloses::AfterSearch : EditorCloses::WithoutSearch;
        const findQueryRecord query = storedQuery().value_or(findDefaultQuery());
        // Kept so that the next save can hand over the conditions the editor started from along
        // with the new ones.
        m_conditionsInEditor = findQueryAsXMLString(query);
        m_findEditor = new VXFindParamViewController(query);
        m_findEditor->buttonHitFind = [this] { buttonHitFind(); };
        m_findEditor->buttonHitSave = [this] { buttonHitSave(); };
        // Changes of smart folders are saved automatically.
        m_findEditor->enableSaveButton(!showsSmartFolder());
        m_findEditor->controlsChanged = [this] { orderTabStops(); };
        // Changed conditions of a smart folder are the last step to undo. Those of a search can't be undone,
        // but people are thinking of them, not of an earlier edit of a photo.
        Commands::offer(
            m_findEditor, "undo",
            [this](int) {
                {
                    // The braces end this scope before undo() runs, so the conditions just saved
                    // are already a step of their own.
                    const UndoScope ownStep;
                    saveCurrentQuery();
                }
                UndoManager::singleton().undo();
            },
            [this](int) {
                return m_findEditor->hasChanged() ? CommandState{showsSmartFolder()}
                                                  : Commands::stateOfUndo();
            });
        Commands::offer(
            m_findEditor, "redo", [](int) { UndoManager::singleton().redo(); },
            [this](
                int) { return m_findEditor->hasChanged() ? CommandState{false} : Commands::stateOfRedo(); });
    } else {
        // Must come before m_findEditor is cleared, since the conditions are read from it.
        saveCurrentQuery();
        const QString shown = findQueryAsXMLString(m_findEditor->currentQuery());
        // Compared as XML, so an unchanged smart folder isn't searched again. For other roots
        // runSmartFolderSoon() does nothing.
        if (!m_search.query || findQueryAsXMLString(*m_search.query) != shown)
            runSmartFolderSoon();
        // Only a focus inside the editor would get lost with it; anywhere else it stays where it
        // is.
        if (m_findEditor->isAncestorOf(focusWidget()))
            itemView()->makeFirstResponder();
        m_findEditor = nullptr;
    }
    contentPane()->setFindEditor(m_findEditor);
    if (visible) {
        orderTabStops();
        m_findEditor->makeFirstResponder();
    }
    updateFindEditorButtons();
    showStatus();
}

void VXMainWindowController::saveCurrentQuery()
{
    // Callers needn't check whether there is something to save, so this can run at each move of
    // the focus.
    if (!findEditorVisible() || !showsFoundItems() || !m_findEditor->hasChanged())
        return;
    const findQueryRecord query = m_findEditor->currentQuery();
    if (query.rows.empty()) // keep the last search rather than none
        return;
    m_findEditor->noteSaved(); // even if saving failed, so that people are told only once
    const QString text = findQueryAsXMLString(query);
    if (!showsSmartFolder())
        return mainWindowQuery.set(text);
    // The manager gets the new text and the one the editor started from. If what is stored
    // afterwards differs from the new text, the editor is out of date and gets loaded again.
    const QString shown = std::exchange(m_conditionsInEditor, text);
    if (const Result error =
            VXSmartFoldersManager::sharedManager()->saveSmartFolder(rootItem()->token(), text, shown))
        ioErrorNameRef(Text::ToSaveSmartFolder, error, rootItem()->name());
    else if (const auto saved = storedQuery(); saved && findQueryAsXMLString(*saved) != text)
        RunLoop::after(0, this, [this] { showRestoredConditions(); }); // others have changed them, too
}

void VXMainWindowController::showRestoredConditions()
{
    // This runs from the run loop, so the root may have changed since it was asked for.
    if (!showsSmartFolder())
        return;
    if (findEditorVisible()) {
        // Without this, closing would save the shown conditions over the restored ones.
        m_findEditor->noteSaved(); // the shown changes were undone
        setFindEditorVisibility(false);
        setFindEditorVisibility(true);
    }
    // Needed although closing may have asked for a search: that one runs later and gives up,
    // because the editor is open again by then.
    runSmartFolderQuery();
}

std::optional<findQueryRecord> VXMainWindowController::storedQuery() const
{
    // Empty if the text can't be read as a query. The editor then starts with the default query.
    return findNewQueryFromXMLString(showsSmartFolder()
            ? VXSmartFoldersManager::sharedManager()->query(rootItem()->token())
            : mainWindowQuery.get());
}

void VXMainWindowController::buttonHitSave()
{
    const findQueryRecord query = m_findEditor->currentQuery();
    if (query.rows.empty())
        return errorHandler(Text::NothingToSearchFor, false);
    saveCurrentQuery();
    VXSmartFoldersManager *manager = VXSmartFoldersManager::sharedManager();
    NameDialog dialog(Text::SaveAsSmartFolder(), Text::SmartFolderPrompt(), {});
    if (!manager || dialog.exec() != QDialog::Accepted)
        return;
    pmrToken added;
    // A name such as ".Trips" is refused without asking the manager. The token is used only if
    // there was no error.
    const Result error = dialog.name().startsWith('.')
        ? Result(Result::HiddenName)
        : manager->addSmartFolder(dialog.name(), findQueryAsXMLString(query), 0, &added);
    if (error)
        ioErrorNameRef(Text::ToSaveSmartFolder, error, dialog.name());
    else
        selectSourceItemFor(VextalItem::itemWithPMRToken(added), true);
}

void VXMainWindowController::buttonHitFind()
{
    const findQueryRecord query = m_findEditor->currentQuery();
    if (query.rows.empty())
        return errorHandler(Text::NothingToSearchFor, false);
    saveCurrentQuery();
    // The flag lets switchToFoundItems() keep the smart folder as the root.
    runFind({.query = query, .isOfSmartFolder = showsSmartFolder()});
}

void VXMainWindowController::searchTheseItems(const ItemList &items)
{
    ItemList catalogs;
    // Resolved before the editor opens, because opening it may delete the found items that these
    // hits belong to.
    for (const ItemRef &item : items)
        catalogs << itemBehind(item);
    openFindEditorOfFoundItems();
    m_findEditor->searchTheseItems(catalogs);
}

void VXMainWindowController::setNewRootItem(const ItemRef &item)
{
    // Two items are compared by what they stand for, so another object for the same item doesn't
    // reset the window. If either is null, they match only if both are.
    if (item && rootItem() ? item->sameItem(*rootItem()) : item == rootItem())
        return;
    setFindEditorVisibility(false);
    if (showsSmartFolder())
        stopFinds(); // its results are no longer needed
    ItemWindowController::setNewRootItem(item);
    if (showsFoundItems() && !showsSmartFolder())
        unselectAlbums();
    updateFindEditorButtons();
    runSmartFolderSoon();
}

void VXMainWindowController::takeRoot(const ItemRef &item)
{
    // Otherwise the smart folder would list the results of an earlier search until its own begins.
    // Dropping them also empties m_search.words, so forgetOtherWords() clears the search field
    // unless people are typing there.
    if (item && item->isSmartFolder()) {
        dropFoundItems();
        forgetOtherWords();
    }
    ItemWindowController::takeRoot(item);
}
