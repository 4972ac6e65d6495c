// The find editor of the main window, and the search that it keeps.
#include "browser/browser.texts.h"
#include "browser/itemwindow/contentpane.h"
#include "browser/itemwindow/windowbars.h"
#include "browser/mainwindowcontroller.h"
#include "browser/views/itemviewcontroller.h"
#include "catalog/items/vextalitem.h"
#include "controls/commands/commands.h"
#include "controls/widgets/colorbutton.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/feedback/alerts.h"
#include "core/preferences/pref.h"
#include "search/found/founditems.h"
#include "search/query/findqueryxml.h"
#include "search/windows/findparamview.h"

static const Pref<QString> mainWindowQuery{"mainWindowQuery"};
static const Pref<bool> opensFindEditorAtStart{"showFindEditor", false};

void VXMainWindowController::setupFindEditor()
{
    const auto makeButton = [this] {
        auto *button = new KVColorButton("ToolbarButtonFind", Text::FindEditor());
        button->setCheckable(true);
        connect(button, &QToolButton::clicked, this, &VXMainWindowController::ShowFindEditor);
        return button;
    };
    contentPane()->addToHeader(m_contentHeaderButton = makeButton());
    toolbar()->addAtEnd(m_findEditorButton = makeButton());
    updateFindEditorButtons();
    Commands::offer(
        this, "ShowFindEditor",
        [this](int) {
            showWindow();
            ShowFindEditor();
        },
        [this](int) { return CommandState{.checked = findEditorVisible()}; });
    Notifications::center().observe(Notify::Launched, this, [this](const std::any &) {
        if (opensFindEditorAtStart.get())
            ShowFindEditor();
    });
}

void VXMainWindowController::updateFindEditorButtons()
{
    m_contentHeaderButton->setVisible(showsFoundItems());
    for (KVColorButton *button : {m_contentHeaderButton, m_findEditorButton})
        button->setChecked(findEditorVisible());
}

void VXMainWindowController::ShowFindEditor()
{
    if (findEditorVisible())
        return setFindEditorVisibility(false);
    switchToFoundItems(true);
    setFindEditorVisibility(true);
}

void VXMainWindowController::setFindEditorVisibility(bool visible)
{
    if (visible == findEditorVisible())
        return;
    if (visible) {
        if (dbFoundItemsGetAmount() == 0 && m_findState == FindState::Idle)
            m_findState = FindState::NotYetSearched;
        m_findEditor = new VXFindParamViewController(
            findNewQueryFromXMLString(mainWindowQuery.get()).value_or(findDefaultQuery()));
        m_findEditor->buttonHitFind = [this] { buttonHitFind(); };
        m_findEditor->controlsChanged = [this] { orderTabStops(); };
    } else {
        saveCurrentQuery();
        if (m_findState == FindState::NotYetSearched)
            m_findState = FindState::Idle;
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
    if (!findEditorVisible() || !m_findEditor->hasChanged())
        return;
    const findQueryRecord query = m_findEditor->currentQuery();
    if (query.rows.empty()) // better the last search than none
        return;
    mainWindowQuery.set(findQueryAsXMLString(query));
    m_findEditor->noteSaved();
}

void VXMainWindowController::buttonHitFind()
{
    const findQueryRecord query = m_findEditor->currentQuery();
    if (query.rows.empty())
        return errorHandler(Text::NothingToSearchFor, false);
    saveCurrentQuery();
    m_searchedWords.clear();
    runFind(query, false, false);
}

void VXMainWindowController::searchTheseItems(const ItemList &items)
{
    ItemList catalogs;
    for (const ItemRef &item : items)
        catalogs << itemBehind(item);
    switchToFoundItems(true);
    setFindEditorVisibility(true);
    m_findEditor->searchTheseItems(catalogs);
}

void VXMainWindowController::setNewRootItem(const ItemRef &item)
{
    if (!item || !item->isFoundSet())
        setFindEditorVisibility(false);
    ItemWindowController::setNewRootItem(item);
    updateFindEditorButtons();
}
