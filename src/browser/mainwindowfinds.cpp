// Searches and their results, which become the root of the main window.
#include "browser/browser.texts.h"
#include "browser/itemwindow/itemwindow.texts.h"
#include "browser/itemwindow/windowbars.h"
#include "browser/mainwindowcontroller.h"
#include "browser/navigation/navigationbar.h"
#include "browser/quickfindfield.h"
#include "browser/sourcelist/sourceviewcontroller.h"
#include "browser/views/itemviewcontroller.h"
#include "catalog/items/vextalitem.h"
#include "cataloging/cataloging.texts.h"
#include "cataloging/windows/windows.texts.h"
#include "controls/commands/commands.h"
#include "controls/lists/inlineeditor.h"
#include "controls/look/announcement.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/text/countedtext.h"
#include "core/text/textformats.h"
#include "inspector/commands/commands.texts.h"
#include "inspector/inspector.h"
#include "search/findengine.h"
#include "search/findsource.h"
#include "search/found/founditems.h"
#include "search/matchers/conditions.h"
#include "search/query/findqueryxml.h"
#include "search/query/searchselection.h"

static EmptyState refusalOf(const findQueryRecord &query)
{
    const QRegularExpression invalid = findInvalidExpression(query);
    if (invalid.isValid())
        return {};
    return {"magnifying-glass", Text::InvalidExpression(invalid.pattern()),
        Text::MistakeInExpression(invalid.patternErrorOffset(), invalid.errorString())};
}

static std::vector<quint32> catalogsOfSelection()
{
    return findBuildListOfCatalogs(FindSource::CurrentSelection, ask<SearchSelection>()->selection());
}

std::vector<pmrToken> VXMainWindowController::LibrarySelection::selection()
{
    std::vector<pmrToken> tokens;
    for (const ItemRef &item : source.copySelectedCatalogAndCatFolders())
        tokens.push_back(item->token());
    return tokens;
}

void VXMainWindowController::setupQuickFind()
{
    m_searchSelection.emplace(*m_source);

    m_quickFind = new QuickFindField([] { return int(catalogsOfSelection().size()); });
    m_quickFind->setMaximumWidth(340);
    toolbar()->addAtEnd(m_quickFind);
    connect(m_quickFind, &QuickFindField::searchWanted, this,
        [this](bool isFinal) { quickFind(m_quickFind->text(), true, !isFinal); });
    // Works while another window is in front, too.
    Commands::offer(new QObject(this), "activateQuickFind", [this] {
        showWindow();
        m_quickFind->setFocus(Qt::ShortcutFocusReason);
        m_quickFind->selectAll();
    });
    Commands::offer(
        this, "searchAgain", [this] { runFind(findQueryRecord(*m_lastQuery), false, false); },
        [this] { return m_lastQuery.has_value(); });

    Notifications &center = Notifications::center();
    center.observe(Notify::SearchStarted, this, [this] {
        const bool isOwn = std::exchange(m_awaitsOwnFind, false);
        if (!isOwn) {
            m_refusal = {};
            noteSearchedWords({});
            m_lastQuery.reset();
            m_hitsAreOfSmartFolder = false;
            navigationBarController()->beginResults();
        }
        m_hitsAreOld = false;
        m_findState = FindState::Searching;
        switchToFoundItems(!isOwn);
    });
    center.observe(Notify::NewFounds, this, [this] { appendFoundItems(false); });
    center.observe(Notify::SearchDone, this, [this] { searchDone(); });
    center.observe(Notify::ClearedFounds, this, [this] {
        m_hitsAreOld = true;
        reloadFoundItems();
    });
}

void VXMainWindowController::mainWindowSearchForString(
    const QString &text, bool canParse, bool setQuickFindField, bool useQuickFindOptions, int findType)
{
    const findQueryRecord query = quickFindQuery(text, canParse, QuickFindKind(findType));
    if (query.rows.empty())
        return;
    showWindow();
    m_quickFind->forgetTyping();
    if (setQuickFindField)
        m_quickFind->setText(text);
    if (useQuickFindOptions)
        quickFind(text, canParse, false);
    else
        startFind(query, text, false);
}

void VXMainWindowController::quickFind(const QString &text, bool canParse, bool whileTyping)
{
    findQueryRecord query = quickFindQuery(text, canParse, m_quickFind->kind());
    if (query.rows.empty())
        return;
    if (m_quickFind->searchesSelectedCatalogs()) {
        query.source = FindSource::CurrentSelection;
        findAddCatIDListToQuery(query, catalogsOfSelection());
        if (query.catIDList.empty()) {
            m_findState = FindState::NoCatalogsSelected;
            m_searchedWords.clear();
            dbFoundItemsDeleteAll();
            switchToFoundItems(true);
            return;
        }
    }
    startFind(query, text, whileTyping);
}

void VXMainWindowController::runQuery(const findQueryRecord &query)
{
    startFind(query, {}, false);
}

void VXMainWindowController::runQueryOfScript(const findQueryRecord &query)
{
    m_interruptsTyping = isActiveWindow() && isTypingAboutItem(*this);
    runQuery(query);
}

void VXMainWindowController::runQueryString(const QString &xml)
{
    if (const auto query = findNewQueryFromXMLString(xml))
        runQueryOfScript(*query);
}

void VXMainWindowController::startFind(const findQueryRecord &query, const QString &words, bool whileTyping)
{
    setFindEditorVisibility(false);
    noteSearchedWords(words);
    runFind(query, whileTyping, true);
}

// The search field must not show the words of an earlier search. What people are typing there stays.
void VXMainWindowController::noteSearchedWords(const QString &words)
{
    m_searchedWords = words.simplified();
    if (m_quickFind->text().simplified() != m_searchedWords && !m_quickFind->isBeingTyped())
        m_quickFind->clear();
    if (m_searchedWords.size() > 2 && m_searchedWords.startsWith('"') && m_searchedWords.endsWith('"'))
        // The text that shows it adds its own quotes.
        m_searchedWords = m_searchedWords.mid(1, m_searchedWords.size() - 2);
}

void VXMainWindowController::runFind(const findQueryRecord &query, bool whileTyping, bool newRoot)
{
    m_findsWhileTyping = whileTyping;
    m_refusal = refusalOf(query);
    const bool canRun = m_refusal.title.isEmpty();
    m_findState = canRun ? FindState::Idle : FindState::Searched;
    m_hasNewConditions = false;
    dbFoundItemsDeleteAll();
    m_awaitsOwnFind = canRun;
    m_lastQuery = query;
    navigationBarController()->beginResults();
    switchToFoundItems(newRoot);
    if (whileTyping)
        m_interruptsTyping = false; // people have moved on to the search field
    else if (m_interruptsTyping)
        setFocus();
    m_hitsAreOfSmartFolder = showsSmartFolder();
    findByQuery(query, !whileTyping); // a progress window would take the focus from the field
}

bool VXMainWindowController::showsFoundItems() const
{
    return rootItem() && rootItem()->isFoundSet();
}

void VXMainWindowController::switchToFoundItems(bool newRoot)
{
    if (showsFoundItems() && !(newRoot && rootItem()->isSmartFolder()))
        reloadFoundItems();
    else
        setNewRootItem(VextalItem::itemWithFoundSet(0));
}

void VXMainWindowController::reloadFoundItems()
{
    if (!showsFoundItems())
        return;
    rootItem()->removeSubNodes();
    itemView()->reloadData();
    showStatus();
}

// An update removes the results. People can still finish what they are typing about one of them.
void VXMainWindowController::inspectSelection()
{
    if (!(m_hitsAreOld && showsFoundItems() && activeInspector()->isEditingExistingItems()))
        ItemWindowController::inspectSelection();
}

void VXMainWindowController::appendFoundItems(bool resort)
{
    if (!showsFoundItems())
        return;
    // Later results follow at the end of the search, all at once. Nobody reads that many meanwhile.
    constexpr quint64 mostWhileSearching = 100'000;
    if (resort || dbFoundItemsGetAmount() <= mostWhileSearching) {
        rootItem()->appendNewSubNodes();
        itemView()->appendItems(resort);
    }
    showStatus();
}

void VXMainWindowController::searchDone()
{
    const bool leavesFocus = std::exchange(m_interruptsTyping, false) || isTypingAboutItem(*this);
    m_findState = FindState::Searched;
    appendFoundItems(true);
    if (!showsFoundItems())
        return;
    const bool hasHits = itemView()->numItemsInView() > 0;
    // Later, because moving the focus to the first result would interrupt the announcement.
    RunLoop::after(0, this,
        [this, hits = hasHits ? itemCountText() : emptyState().title] { tellScreenReaders(*this, hits); });
    if (!hasHits)
        return;
    if (showsSmartFolder() && m_source->isFirstResponder()) // so that Delete still acts on the smart folder
        return;
    if (leavesFocus) // otherwise the rest of what people type would run commands on the results
        return;
    if (itemView()->numSelected() == 0) { // otherwise people have already selected some of the first results
        itemView()->selectItemAtIndex(0);
        itemView()->scrollItemAtIndexToTop(0);
    }
    const bool isTypingOn =
        m_findsWhileTyping || m_quickFind->isBeingTyped(); // otherwise digits would rate the first result
    if (!isTypingOn || focusWidget() != m_quickFind)
        itemView()->makeFirstResponder();
}

QString VXMainWindowController::heading() const
{
    const QString name = ItemWindowController::heading();
    return showsFoundItems() && !m_searchedWords.isEmpty() ? Text::HeadingWithWords(name, m_searchedWords)
                                                           : name;
}

// Null if the search has read all catalogs.
static QString unreadCatalogsText()
{
    const size_t unread = findUnreadCatalogs();
    return unread > 0 ? CountedText{Text::UnreadCatalog, Text::UnreadCatalogs}(qsizetype(unread)) : QString();
}

QString VXMainWindowController::itemCountText() const
{
    if (m_duplicatesSoFar)
        return Text::Searching() + "  " + PMRStringMakeGroupedNumberString(*m_duplicatesSoFar);
    QString count = ItemWindowController::itemCountText();
    if (!showsFoundItems())
        return count;
    QStringList notes;
    if (m_findState == FindState::Searching) {
        notes << Text::Searching();
        if (const quint64 found = dbFoundItemsGetAmount(); found > quint64(itemView()->numUnfilteredItems()))
            count = CountedText{Text::CountOfOneItem, Text::CountOfItems}(qsizetype(found));
    } else if (const QString unread = unreadCatalogsText(); !unread.isNull())
        notes << unread;
    if (dbFoundItemsLacksSome())
        notes << Text::MoreResults();
    return (notes << count).join("  ");
}

static bool asksForTextInFiles(const findQueryRecord &query)
{
    return std::ranges::any_of(
        query.rows, [](const findQueryRow &row) { return row.kind == FindKind::Content; });
}

EmptyState VXMainWindowController::emptyStateOfFoundItems() const
{
    const auto state = [](const QString &title, const QString &advice) {
        return EmptyState{"magnifying-glass", title, advice};
    };
    if (m_findState == FindState::Searching)
        return state(Text::Searching(), {});
    if (m_findState == FindState::NoCatalogsSelected)
        return state(Text::NoCatalogsSelected(), Text::SelectCatalogsAdvice());
    if (m_findState == FindState::NotYetSearched)
        return state(Text::BuildASearch(), Text::BuildASearchAdvice());
    if (!m_refusal.title.isEmpty())
        return m_refusal;
    if (m_hitsAreOld) {
        EmptyState old = state(Text::CatalogWasUpdated(), Text::SearchForFilesAgain());
        if (m_lastQuery)
            old.buttons.append({Text::SearchAgain(), "searchAgain"});
        return old;
    }
    if (const QString unread = unreadCatalogsText(); !unread.isNull())
        return state(Text::NothingFound(), unread);
    if (m_findState == FindState::NoConditions && !storedQuery())
        return {"caution", Text::SmartFolderUnreadable(),
            Text::CatalogFileOutOfReach(rootItem()->currentPath(false))};
    if (m_findState == FindState::Searched && m_lastQuery && asksForTextInFiles(*m_lastQuery)
        && findLacksStoredText())
        return state(Text::NothingFound(), Text::NoTextInCatalogs(Text::OptionTexts()));
    if (findEditorVisible())
        return state(Text::NothingFound(), Text::ChangeConditions());
    if (showsSmartFolder())
        return state(m_findState == FindState::NoConditions ? Text::NoConditions() : Text::NothingFound(),
            Text::HowToEditSmartFolder());
    if (m_searchedWords.isEmpty()) // the search wasn't for text
        return state(Text::NothingFound(), {});
    const bool isNarrowed =
        m_quickFind->kind() != QuickFindKind::Everything || m_quickFind->searchesSelectedCatalogs();
    return state(
        Text::NothingFoundFor(m_searchedWords), isNarrowed ? Text::SearchIsLimited() : Text::TryFewerWords());
}
