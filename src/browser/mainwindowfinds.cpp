// Searches and their results, which become the root of the main window.
#include "browser/browser.texts.h"
#include "browser/itemwindow/itemwindow.texts.h"
#include "browser/itemwindow/windowbars.h"
#include "browser/mainwindowcontroller.h"
#include "browser/navigation/history.h"
#include "browser/navigation/navigationbar.h"
#include "browser/quickfindfield.h"
#include "browser/sourcelist/sourceviewcontroller.h"
#include "browser/views/itemviewcontroller.h"
#include "catalog/items/itemprefetch.h"
#include "catalog/items/vextalitem.h"
#include "cataloging/cataloging.texts.h"
#include "cataloging/windows/windows.texts.h"
#include "controls/commands/commands.h"
#include "controls/lists/inlineeditor.h"
#include "controls/look/announcement.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/feedback/job.h"
#include "core/text/countedtext.h"
#include "core/text/textformats.h"
#include "inspector/commands/commands.texts.h"
#include "inspector/inspector.h"
#include "search/findengine.h"
#include "search/findsource.h"
#include "search/found/founditem.h"
#include "search/found/founditems.h"
#include "search/matchers/conditions.h"
#include "search/query/findqueryxml.h"
#include "search/query/searchselection.h"
#include "search/windows/findparamview.h"

// Runs searches and shows their results in one shared root or, for a smart folder, in the folder
// itself. Quick searches, scripts, smart folders and the editor all lead to runFind(), which ends
// the search before, records the new one in m_search through beginFind() and passes the query on.
// Notifications then take m_search.state from Waiting to Running and Done, fill the list and
// finally move the focus. m_searches grows whenever m_search is replaced, which tells the history
// whether a search is still the one on show.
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
    // The source list has to exist by now, since it is dereferenced here.
    m_searchSelection.emplace(*m_source);

    m_quickFind = new QuickFindField([] { return int(catalogsOfSelection().size()); });
    m_quickFind->setMaximumWidth(340);
    toolbar()->addAtEnd(m_quickFind);
    // An unfinished text is searched, too; isFinal only decides whether the focus leaves the
    // field.
    connect(m_quickFind, &QuickFindField::searchWanted, this, [this](bool isFinal) {
        quickFind(m_quickFind->text(), true, isFinal ? Focus::MovesToResults : Focus::StaysInField);
    });
    // Works while another window is in front, too.
    Commands::offer(new QObject(this), "activateQuickFind", [this] {
        showWindow();
        m_quickFind->setFocus(Qt::ShortcutFocusReason);
        m_quickFind->selectAll();
    });
    Commands::offer(
        this, "searchAgain", [this] { runFind(m_search); }, [this] { return m_search.query.has_value(); });

    Notifications &center = Notifications::center();
    center.observe(Notify::SearchStarted, this, [this] {
        // Waiting means that runFind() has already recorded this search. Any other was started
        // elsewhere and gets an empty record. The state is set afterwards, because beginFind()
        // replaces it.
        if (m_search.state != State::Waiting)
            beginFind({});
        m_search.state = State::Running;
        switchToFoundItems();
    });
    center.observe(Notify::NewFounds, this, [this] { appendFoundItems(false); });
    center.observe(Notify::AllFound, this, [this] { listManyFoundItems(); });
    center.observe(Notify::SearchDone, this, [this] {
        if (m_search.state != State::Waiting) // otherwise the search before has been stopped for this one
            searchDone();
    });
    center.observe(Notify::ClearedFounds, this, [this] {
        // Only these two states have results that can become outdated. Reasons such as
        // NoConditions or Replaced must stay, because emptyStateOfFoundItems() explains them.
        if (m_search.state == State::Running || m_search.state == State::Done)
            m_search.state = State::Outdated;
        reloadFoundItems();
    });
    // Results stay after an update that still has them, but it may have found more. People who have selected
    // or filtered some are working with these.
    center.observe(Notify::CatalogUpdated, this, [this] {
        const bool hasEnded = m_search.state == State::Done || m_search.state == State::Outdated;
        const bool areInUse = itemView()->numSelected() > 0 || isTypingAboutItem(*this)
            || navigationBarController()->displayFilterActive();
        m_search.mayLackSome = hasEnded;
        showStatus();
        // Nobody has asked for this search, so it runs without a progress window and leaves the
        // focus alone.
        if (hasEnded && !areInUse)
            runSmartFolderSoon(Focus::StaysAnywhere);
    });
}

void VXMainWindowController::mainWindowSearchForString(
    const QString &text, bool canParse, bool setQuickFindField, bool useQuickFindOptions, int findType)
{
    // Checked before the window comes to the front, so a text without conditions changes nothing.
    const findQueryRecord query = quickFindQuery(text, canParse, QuickFindKind(findType));
    if (query.rows.empty())
        return;
    showWindow();
    m_quickFind->forgetTyping();
    if (setQuickFindField)
        m_quickFind->setText(text);
    // With the options of the field, quickFind() builds the query again from the field's own kind
    // and catalogs. findType then matters only for the check above.
    if (useQuickFindOptions)
        quickFind(text, canParse, Focus::MovesToResults);
    else
        startFind(query, text);
}

void VXMainWindowController::quickFind(const QString &text, bool canParse, Focus focus)
{
    findQueryRecord query = quickFindQuery(text, canParse, m_quickFind->kind());
    if (query.rows.empty())
        return;
    if (m_quickFind->searchesSelectedCatalogs()) {
        query.source = FindSource::CurrentSelection;
        findAddCatIDListToQuery(query, catalogsOfSelection());
        // Nothing is searched if no catalog is selected. The record has words but no query, so
        // "searchAgain" is disabled, and the empty list asks people to select catalogs.
        if (query.catIDList.empty()) {
            setFindEditorVisibility(false);
            dbFoundItemsDeleteAll();
            return beginFind({.state = State::NoCatalogs, .words = text.simplified()});
        }
    }
    startFind(query, text, focus);
}

void VXMainWindowController::runQuery(const findQueryRecord &query)
{
    startFind(query);
}

void VXMainWindowController::runQueryOfScript(const findQueryRecord &query)
{
    // If people are typing about an item, runFind() moves the focus to the window itself, and
    // searchDone() doesn't pass it on to the results, where further keys would run commands.
    const bool interrupts = isActiveWindow() && isTypingAboutItem(*this);
    startFind(query, {}, interrupts ? Focus::StaysAway : Focus::MovesToResults);
}

void VXMainWindowController::runQueryString(const QString &xml)
{
    // A text that can't be read as a query is ignored.
    if (const auto query = findNewQueryFromXMLString(xml))
        runQueryOfScript(*query);
}

void VXMainWindowController::startFind(const findQueryRecord &query, const QString &words, Focus focus)
{
    // Stores what people changed in the editor before the root may change. If closing asks for
    // another search of a smart folder, that one gives up when it finds a different root.
    setFindEditorVisibility(false);
    runFind({.query = query, .words = words.simplified(), .focus = focus});
}

// Takes a copy, because "searchAgain" passes m_search itself, which beginFind() replaces. The
// search must have a query, as it is read without a check.
void VXMainWindowController::runFind(WindowSearch search)
{
    constexpr std::chrono::seconds glance(3);
    // For three seconds, another search counts as more typing and leaves no entry in the history.
    // If "ca" is followed by "cat" after one second, "ca" isn't noted; "cat" is, if the next
    // search comes ten seconds later.
    if (search.focus == Focus::StaysInField)
        search.typingMayGoOn.setRemainingTime(glance);
    search.mayLackSome = false;
    const findQueryRecord query = *search.query;
    // A refused search is recorded with its query, so that the empty list can show the mistake in
    // the expression.
    search.state = findInvalidExpression(query).isValid() ? State::Waiting : State::Refused;
    cancelFind(); // otherwise the window would list what the last search finds until this one begins
    dbFoundItemsDeleteAll();
    // Must come before findByQuery(), so that the notification about its start finds a Waiting
    // search rather than replacing this record.
    beginFind(search);
    if (search.focus == Focus::StaysAway)
        setFocus();
    // A progress window would take the focus from the search field.
    findByQuery(query, search.focus != Focus::StaysInField && search.focus != Focus::StaysAnywhere);
}

// All searches show their results in the same root, so the history doesn't notice that they change.
void VXMainWindowController::noteFormerSearch(const WindowSearch &next)
{
    if (!showsFoundItems() || showsSmartFolder() || !m_search.query || !m_search.typingMayGoOn.hasExpired())
        return;
    // Searching again for the same conditions adds no entry.
    if (!next.query || findQueryAsXMLString(*next.query) != findQueryAsXMLString(*m_search.query))
        navButtonController()->newRootItem(rootItem(), rootItem(), {}, 0);
}

void VXMainWindowController::beginFind(const WindowSearch &search)
{
    // The order matters: noteFormerSearch() needs the old m_search, while forgetOtherWords() and
    // switchToFoundItems() need the new one.
    noteFormerSearch(search);
    m_search = search;
    ++m_searches;
    m_editorCloses = EditorCloses::AfterSearch;
    forgetOtherWords();
    navigationBarController()->beginResults();
    switchToFoundItems();
}

void VXMainWindowController::dropFoundItems(State why)
{
    // The state is set before the results are deleted, because the notification about cleared
    // results turns Running and Done into Outdated.
    m_search = {.state = why};
    ++m_searches;
    dbFoundItemsDeleteAll();
}

std::optional<ResultsInHistory> VXMainWindowController::shownResults()
{
    if (!showsFoundItems() || showsSmartFolder()) // smart folders search again by themselves
        return {};
    // The function keeps a copy of the search and its number. Made as number 7, it does nothing
    // while m_searches is still 7, since the results are still those of this search; at 8 or more
    // it searches again.
    return ResultsInHistory{heading(), [this, search = m_search, number = m_searches] {
                                if (number != m_searches)
                                    bringBack(search);
                            }};
}

void VXMainWindowController::bringBack(const WindowSearch &search)
{
    // A search without results of its own keeps its state, so the list explains it as before.
    // Dropping also removes the query from m_search, which keeps noteFormerSearch() from adding an
    // entry.
    const bool hadResults = search.state != State::None && search.state != State::NoCatalogs;
    // The history already knows the search that was shown until now.
    dropFoundItems(hadResults ? State::Replaced : search.state);
    if (!search.query)
        return reloadFoundItems();
    // Put back before the search begins, otherwise forgetOtherWords() would find different words
    // in the field and clear it.
    m_quickFind->setText(search.words);
    startFind(*search.query, search.words);
}

// The search field must not show the words of an earlier search. What people are typing there stays.
void VXMainWindowController::forgetOtherWords()
{
    // m_search.words has been simplified, so the text must be, too. Otherwise two spaces between
    // the same words would count as other words.
    if (m_quickFind->text().simplified() != m_search.words && !m_quickFind->isBeingTyped())
        m_quickFind->clear();
}

bool VXMainWindowController::showsSmartFolder() const
{
    return rootItem() && rootItem()->isSmartFolder();
}

void VXMainWindowController::editSmartFolder(const ItemRef &smartFolder)
{
    // The smart folder has to be the root first, because the editor loads the conditions of the
    // current root.
    enter(smartFolder);
    setFindEditorVisibility(true);
}

// Later, since a search takes a while, and the caller has more to do after changing the root.
void VXMainWindowController::runSmartFolderSoon(Focus focus)
{
    if (!showsSmartFolder())
        return;
    // By the time this runs, people may have chosen something else or opened the editor. With an
    // open editor, the search follows when they ask for it or close it with other conditions.
    RunLoop::after(0, this, [this, focus, chosen = rootItem()] {
        if (rootItem() == chosen && !findEditorVisible())
            runSmartFolderQuery(focus);
    });
}

// Searches in the same way as the editor, which ignores conditions without a text.
void VXMainWindowController::runSmartFolderQuery(Focus focus)
{
    // Unreadable conditions count as none. Since the editor's own reading of the query is what
    // runs, closing an unchanged editor later finds the same text and doesn't search again.
    findQueryRecord query = storedQuery().value_or(findQueryRecord());
    if (!query.rows.empty())
        query = VXFindParamViewController(query).currentQuery();
    if (!query.rows.empty())
        return runFind({.query = query, .focus = focus, .isOfSmartFolder = true});
    dropFoundItems(State::NoConditions);
    reloadFoundItems();
}

bool VXMainWindowController::showsFoundItems() const
{
    return rootItem() && rootItem()->isFoundSet();
}

// A smart folder lists only the results of its own search.
void VXMainWindowController::switchToFoundItems()
{
    // A smart folder is a found set as well, so the second check is needed: the results of any
    // other search move to the shared root.
    if (showsFoundItems() && (!showsSmartFolder() || m_search.isOfSmartFolder))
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
    const bool isOutdated = showsFoundItems() && m_search.state == State::Outdated;
    if (!(isOutdated && activeInspector()->isEditingExistingItems()))
        ItemWindowController::inspectSelection();
}

// Later results follow at the end of the search, all at once. Nobody reads that many meanwhile.
static constexpr quint64 mostWhileSearching = 100'000;

void VXMainWindowController::appendFoundItems(bool resort)
{
    if (!showsFoundItems())
        return;
    // Beyond the limit only the status changes until the search ends. If a batch takes the number
    // from 99,950 to 100,050, the whole batch waits.
    if (resort || dbFoundItemsGetAmount() <= mostWhileSearching) {
        rootItem()->appendNewSubNodes();
        itemView()->appendItems(resort);
    }
    showStatus();
}

// Creating and sorting the items for millions of results takes seconds, so this happens on another thread.
// Meanwhile, people can go on, and the next search waits. If they change the list, searchDone() starts over.
void VXMainWindowController::listManyFoundItems()
{
    const quint64 count = dbFoundItemsGetAmount();
    if (count <= mostWhileSearching || m_search.state != State::Running || !showsFoundItems())
        return;
    // The root, its items, the order and the count are noted here, so that changes made during the
    // job can be detected.
    const ItemRef root = rootItem();
    const ItemList before = root->subNodes();
    const SortDescriptors order = itemView()->sortDescriptors();
    ItemList all, sorted;
    // Works on local variables by reference, so the job must have ended before this method
    // returns.
    const auto makeItems = [&](Progress &progress) {
        all = fdWithNewHits(before, root);
        // Sorting is slow as well, so a cancelled job stops before it.
        if (progress.isCancelled())
            return Result::Cancelled;
        sorted = all;
        sortItems(sorted, order);
        return Result::Ok;
    };
    UnseenProgress progress;
    const auto stopIfUnneeded = [&] {
        if (m_search.state != State::Running)
            progress.cancel();
    };
    std::ignore = runJob(progress, makeItems, {.watch = stopIfUnneeded});
    // The prepared list fits only if the search, the root, its items, the number of results and
    // the order are all as they were. If people have chosen another order meanwhile, for example,
    // the list is discarded.
    if (m_search.state == State::Running && rootItem() == root && root->subNodes().isSharedWith(before)
        && dbFoundItemsGetAmount() == count && itemView()->sortDescriptors() == order) {
        // The root gets the items in the order they were made, and only the view gets the sorted
        // ones.
        root->setSubNodes(std::move(all));
        itemView()->appendSorted(sorted);
        // Tells searchDone() that the results are listed already, so it doesn't append and sort
        // them again.
        m_search.state = State::Done;
        showStatus();
    }
    // Letting go of so many unused items here would hold up the window.
    freeInBackground(std::move(all));
    freeInBackground(std::move(sorted));
}

void VXMainWindowController::searchDone()
{
    // The wish about the focus holds for one run only. If people choose "searchAgain" later, the
    // focus moves to the results.
    const Focus focus = std::exchange(m_search.focus, Focus::MovesToResults);
    const bool leavesFocus =
        focus == Focus::StaysAway || focus == Focus::StaysAnywhere || isTypingAboutItem(*this);
    const bool isListed = m_search.state == State::Done; // by listManyFoundItems()
    // Only a running search becomes Done. A state such as Outdated stays, since the empty list
    // explains it.
    if (m_search.state == State::Running)
        m_search.state = State::Done;
    // Results held back above the limit are added now, and the whole list is sorted.
    if (!isListed)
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
    // Otherwise digits would rate the first result.
    const bool isTypingOn = focus == Focus::StaysInField || m_quickFind->isBeingTyped();
    // The focus stays only if it is still in the search field while typing goes on. If people have
    // left the field meanwhile, the results get it.
    if (!isTypingOn || focusWidget() != m_quickFind)
        itemView()->makeFirstResponder();
}

// The texts that show it add their own quotes.
static QString withoutQuotes(const QString &words)
{
    // A lone pair of quotes stays as it is. With quotes, "red car" has 9 characters, and the 7
    // from position 1 on are returned.
    const bool isQuoted = words.size() > 2 && words.startsWith('"') && words.endsWith('"');
    return isQuoted ? words.mid(1, words.size() - 2) : words;
}

QString VXMainWindowController::heading() const
{
    const QString name = ItemWindowController::heading();
    return showsFoundItems() && !m_search.words.isEmpty()
        ? Text::HeadingWithWords(name, withoutQuotes(m_search.words))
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
    // While this count is set, it replaces everything else in the text.
    if (m_duplicatesSoFar)
        return Text::Searching() + "  " + PMRStringMakeGroupedNumberString(*m_duplicatesSoFar);
    QString count = ItemWindowController::itemCountText();
    if (!showsFoundItems())
        return count;
    QStringList notes;
    if (m_search.state == State::Running) {
        notes << Text::Searching();
        // The list can lag behind the search: with 250,000 found and 100,000 listed, the text says
        // 250,000. The unfiltered number is compared, so a filter alone doesn't bring up the
        // total.
        if (const quint64 found = dbFoundItemsGetAmount(); found > quint64(itemView()->numUnfilteredItems()))
            count = CountedText{Text::CountOfOneItem, Text::CountOfItems}(qsizetype(found));
    } else if (const QString unread = unreadCatalogsText(); !unread.isNull())
        notes << unread;
    // At most one of these notes appears. The one about an update is only for a finished search,
    // since outdated results have advice of their own.
    if (dbFoundItemsLacksSome())
        notes << Text::MoreResults();
    else if (m_search.mayLackSome && m_search.state == State::Done)
        notes << Text::MoreAfterUpdate();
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
    // The first match wins, so the order sets what people are told: an editor without a search
    // comes before the states, and these come before the reasons why a finished search found
    // nothing.
    if (findEditorVisible() && m_editorCloses != EditorCloses::AfterSearch)
        return state(Text::BuildASearch(), Text::BuildASearchAdvice());
    const std::optional<findQueryRecord> &query = m_search.query;
    switch (m_search.state) {
    case State::Running:
        return state(Text::Searching(), {});
    case State::NoCatalogs:
        return state(Text::NoCatalogsSelected(), Text::SelectCatalogsAdvice());
    case State::Refused: {
        // The query can be read without a check, because runFind() records it together with this
        // state.
        const QRegularExpression invalid = findInvalidExpression(*query);
        return state(Text::InvalidExpression(invalid.pattern()),
            Text::MistakeInExpression(invalid.patternErrorOffset(), invalid.errorString()));
    }
    case State::Outdated: {
        EmptyState old = state(Text::CatalogWasUpdated(), Text::SearchForFilesAgain());
        // A search that was started elsewhere has no query here that could run again.
        if (query)
            old.buttons.append({Text::SearchAgain(), "searchAgain"});
        return old;
    }
    case State::Replaced:
        return state(Text::ResultsWereReplaced(), Text::SearchForThemAgain());
    case State::NoConditions:
        // runSmartFolderQuery() sets this state for unreadable conditions, too, so they are read
        // again to tell the two cases apart.
        if (!storedQuery())
            return {"caution", Text::SmartFolderUnreadable(),
                Text::CatalogFileOutOfReach(rootItem()->currentPath(false))};
        return state(Text::NoConditions(), Text::HowToEditSmartFolder());
    default:
        break;
    }
    if (const QString unread = unreadCatalogsText(); !unread.isNull())
        return state(Text::NothingFound(), unread);
    if (query && asksForTextInFiles(*query) && findLacksStoredText())
        return state(Text::NothingFound(), Text::NoTextInCatalogs(Text::OptionTexts()));
    if (findEditorVisible())
        return state(Text::NothingFound(), Text::ChangeConditions());
    if (showsSmartFolder())
        return state(Text::NothingFound(), Text::HowToEditSmartFolder());
    if (m_search.words.isEmpty())
        return state(Text::NothingFound(), {});
    const bool isNarrowed =
        m_quickFind->kind() != QuickFindKind::Everything || m_quickFind->searchesSelectedCatalogs();
    return state(Text::NothingFoundFor(withoutQuotes(m_search.words)),
        isNarrowed ? Text::SearchIsLimited() : Text::TryFewerWords());
}
