/*
 * Checks what the window lists after searches and what becomes of those results later. The fixture
 * adds two catalogs with overlapping file names, shows the first, and offers helpers that search
 * by words, by a query or for duplicates. These helpers let the window settle before they return,
 * so a test can compare the listed names at once. Several tests leave the results for a folder and
 * come back through the window's history, or let a catalog be updated while results are shown.
 */
#include "browser/itemwindow/windowbars.h"
#include "catalog/fixtures/standins.h"
#include "controls/commands/commands.h"
#include "controls/editors/textfield.h"
#include "controls/widgets/elidedlabel.h"
#include "controls/widgets/searchfield.h"
#include "core/base/notifications.h"
#include "inspector/inspector.h"
#include "mainwindowfixture.h"
#include "organize/filecheck/filecheckresults.h"
#include "search/duplicates/duplicatesearch.h"
#include "search/findduplicates.h"
#include "search/findengine.h"
#include "search/found/founditems.h"
#include "search/query/findvocabulary.h"

namespace {
// People search from a folder and later return to it.
class SearchResults : public MainWindowFixture {
protected:
    // The members are initialized before this body runs, so disk already exists here although it
    // is declared further down.
    SearchResults() { show(disk); }

    void search(const QString &words)
    {
        window->mainWindowSearchForString(words, true, true, true, 0);
        settle();
    }
    // Runs a query record with a single condition on the name instead of typed words. Such a
    // search leaves the search field empty, which some tests rely on.
    void searchForName(const char *name, quint16 comparison = FindText::Contains)
    {
        findQueryRecord query = findPrepareFindQuery(FindSource::All, false, false, true);
        findAddStringParamToQuery(query, FindKind::Name, comparison, name);
        window->runQuery(query);
        settle();
    }
    void findDuplicates()
    {
        dupSearchParamBlock what;
        what.catalogs = {disk->itemID(), copy->itemID()};
        findDuplicatesSearch(what);
        settle();
    }
    void filter(const QString &text)
    {
        // The field is looked up on each call because some tests replace the window, and its
        // fields with it.
        find<SearchField>("Filter the items shown")->setText(text);
        settle();
    }
    std::string searchField() const { return find<QuickFindField>()->text().toStdString(); }

    // The names overlap so that each search has its own answer: "sea" finds four files, "jpg"
    // three and "hill" one, while hill.jpg has no duplicate in the other catalog.
    const ItemRef disk = library->add("Disk", {{"sea.jpg"}, {"sea.txt"}, {"hill.jpg"}});
    const ItemRef copy = library->add("Copy", {{"sea.jpg"}, {"sea.txt"}});
};
}

TEST_F(SearchResults, StartWithoutAFilterAndThenRestoreTheFoldersFilter)
{
    filter("hill");
    ASSERT_EQ(shown(), "hill.jpg");
    search("sea");
    EXPECT_EQ(shown(), "sea.jpg sea.jpg sea.txt sea.txt");
    filter("txt");
    EXPECT_EQ(shown(), "sea.txt sea.txt");
    // If "txt" were still the filter, none of the three names with "jpg" would pass it.
    searchForName("jpg");
    EXPECT_EQ(shown(), "hill.jpg sea.jpg sea.jpg") << "another search starts without a filter";
    filter("sea");
    // The parenthesis is never closed, so this is no valid regular expression.
    searchForName("(jpg", FindText::Regex);
    EXPECT_EQ(title(), "Found items") << "even one that is refused";
    filter("sea");
    findDuplicates();
    EXPECT_EQ(shown(), "sea.jpg sea.txt");
    EXPECT_EQ(title(), "Duplicates");

    // The results have had the filters "txt" and "sea" since, but the folder must come back with
    // its own, "hill".
    show(disk);
    EXPECT_EQ(title() + ": " + shown(), "Disk  (filtered): hill.jpg");
    search("sea");
    // The window goes away while results are shown, so the folder's filter can only come from what
    // was stored.
    window.reset();
    openWindow();
    show(disk);
    EXPECT_EQ(shown(), "hill.jpg") << "after a restart";
}

TEST_F(SearchResults, DoNotChangeWhichFieldFiltersTheFolder)
{
    const Pref<int> storedField{"kDisplayFilterNameTypePrefsKey", 0};
    filter("hill");
    search("sea");
    QMenu *menu = find<SearchField>("Filter the items shown")->searchMenu();
    // The menu is never opened here, so the signal is sent by hand before its actions are read.
    Q_EMIT menu->aboutToShow();
    const QList<QAction *> choices = menu->actions();
    const auto comment = std::ranges::find(choices, "Comment", &QAction::text);
    ASSERT_NE(comment, choices.end());
    (*comment)->trigger();
    filter("no comment");
    EXPECT_EQ(shown(), "");
    window.reset();
    openWindow();
    show(disk);
    // The sample files are given no comments, so "hill" would match nothing if the folder were now
    // filtered by comment.
    EXPECT_EQ(shown(), "hill.jpg");
    storedField.reset();
}

TEST_F(SearchResults, DuplicatesAreListedAndChangeNoOtherView)
{
    Commands::run("viewAsIcons");
    for (const char *chosenThere : {"viewAsList", "viewAsDetails"}) {
        findDuplicates();
        EXPECT_EQ(window->currentViewStyle(), VXViewStyle::List);
        Commands::run(chosenThere);
        const VXViewStyle chosen = window->currentViewStyle();
        findDuplicates();
        EXPECT_EQ(window->currentViewStyle(), chosen) << "another search doesn't change it";
        show(copy);
        EXPECT_EQ(window->currentViewStyle(), VXViewStyle::Icons);
        // A chosen style lasts over further duplicate searches but ends when people leave: in the
        // second pass viewAsDetails was run, yet coming back shows a list.
        Commands::run("goBack");
        EXPECT_EQ(window->currentViewStyle(), VXViewStyle::List);
    }
}

TEST_F(SearchResults, OfAFileCheckTakeTheFocusFromTheLibrary)
{
    const QTemporaryDir volume; // without the file
    const Installed<MediumAt> medium(volume.path());
    // Only sea.jpg gets a checksum, and only it is listed in the end, although the volume lacks
    // the other files too.
    storeField(itemAt(disk, "sea.jpg"), ItemField::Checksum, QByteArray(16, 'x'));
    Commands::run("activateLIBRARY");
    VXFileCheckResultManager::singleton().runFileCheckVerificationForCatalog(disk);
    settle();
    EXPECT_EQ(shown(), "sea.jpg");
    EXPECT_TRUE(find<ContentPane>()->isAncestorOf(window->focusWidget()));
}

TEST_F(SearchResults, BelongToTheTextInTheSearchField)
{
    search("sea");
    EXPECT_EQ(searchField(), "sea");
    searchForName("jpg");
    EXPECT_EQ(searchField(), "");
    search("sea");
    // The search for "sea" has just filled the field again, so there is text that the duplicate
    // search has to clear.
    findDuplicates();
    EXPECT_EQ(searchField(), "");
}

TEST_F(SearchResults, ComeBackAfterOtherSearchesReplacedThem)
{
    // Takes all steps before it settles, so with two steps the stop in between gets no time to
    // finish its own search.
    const auto go = [&](const char *command, int steps) {
        for (; steps > 0; --steps)
            Commands::run(command);
        settle();
        return shown();
    };
    search("sea jpg");
    show(disk);
    searchForName("hill");
    show(copy);
    // The history is now "sea jpg", Disk, the query for "hill", Copy. One step back from Copy
    // gives hill.jpg, and two more pass over Disk to the first search.
    EXPECT_EQ(go("goBack", 1), "hill.jpg");
    EXPECT_EQ(go("goBack", 2), "sea.jpg sea.jpg");
    EXPECT_EQ(searchField(), "sea jpg");
    EXPECT_EQ(go("goForward", 2), "hill.jpg");
    EXPECT_EQ(searchField(), "");

    for (const char *words : {"sea txt", "hill", "hill", "copy"})
        search(words);
    // Searching twice in a row for "hill" makes one stop: a step back from "copy" reaches it, and
    // the next one already reaches "sea txt".
    EXPECT_EQ(go("goBack", 1), "hill.jpg");
    EXPECT_EQ(go("goBack", 1), "sea.txt sea.txt");
    EXPECT_EQ(go("goForward", 1), "hill.jpg");
    EXPECT_EQ(searchField(), "hill");

    // These calls fill the found items directly, so no words or query exist from which the window
    // could repeat them.
    dbFoundItemsDeleteAll(); // as a tool does that finds similar photos
    dbFoundItemsSearchStarted();
    fdAddOneCatalog(copy->itemID());
    dbFoundItemsSearchDone();
    show(disk);
    EXPECT_EQ(go("goBack", 1), "Copy");
    show(disk);
    search("hill");
    // Two steps back pass over Disk to the items added by hand. The search for "hill" has replaced
    // them and they cannot be searched again, so a message takes their place.
    EXPECT_EQ(go("goBack", 2), "");
    EXPECT_EQ(emptyState(), "Another search has replaced these results");
}

// Creating the items for so many takes a moment. What people do meanwhile counts.
TEST_F(SearchResults, AreSortedHoweverManyThereAreAndFollowWhatPeopleDoMeanwhile)
{
    constexpr int count = 100'002;
    std::vector<SampleFile> files;
    // The numbers run downwards, so the files are not added in the order expected later.
    for (int number = count; number > 0; --number)
        files.push_back({"wave " + QString::number(number)});
    const ItemRef large = library->add("Large", files);
    std::function<void()> meanwhile = [] {};
    const QObject people;
    // The exchange takes the action out, so it runs only once, and a search started by the action
    // itself finds an empty one. The timer delays it to a later turn of the event loop, after all
    // observers have been told.
    Notifications::center().observe(
        Notify::AllFound, &people, [&] { QTimer::singleShot(0, &people, std::exchange(meanwhile, [] {})); });
    openWindow(); // now it's told later than the test

    search("wave");
    ASSERT_EQ(view().numItemsInView(), count);
    // Numbers count as numbers: compared as plain text, "wave 10" would come second instead of
    // "wave 2".
    EXPECT_EQ(names({view().tavrolindItemAtIndex(1), view().tavrolindItemAtIndex(count - 1)}),
        "wave 2 wave 100002");

    // Only the notification is sent. The list has to drop the item by its token, after which "wave
    // 8" moves up to index 6.
    meanwhile = [&] { Notifications::center().post(Notify::ItemDeleted, itemAt(large, "wave 7")->token()); };
    search("wave");
    EXPECT_EQ(view().numItemsInView(), count - 1);
    EXPECT_EQ(names({view().tavrolindItemAtIndex(6)}), "wave 8");

    meanwhile = [&] { search("hill"); };
    search("wave");
    EXPECT_TRUE(eventually([&] { return view().numItemsInView() == 1; }));
    EXPECT_EQ(shown(), "hill.jpg");
}

TEST_F(SearchResults, SayThatTheirCatalogWasUpdatedAndOfferToSearchAgain)
{
    const ItemData items = sampleItems({{"sea.jpg"}, {"sea.txt"}, {"hill.jpg"}});
    // Both kinds of search are tried, because searchAgain has to repeat typed words as well as a
    // query.
    for (const auto &run : {std::function([&] { search("hill"); }), {[&] { searchForName("hill"); }}}) {
        run();
        ASSERT_EQ(shown(), "hill.jpg");
        // The same three names come back, yet the results are emptied. The next test passes true
        // as the last argument, and there they stay.
        updateElsewhere(disk, items);
        settle();
        EXPECT_EQ(shown(), "");
        EXPECT_EQ(emptyState(), "The catalog was updated");
        EXPECT_TRUE(Commands::run("searchAgain"));
        settle();
        EXPECT_EQ(shown(), "hill.jpg");
    }
    updateElsewhere(disk, items);
    // A search made after the update must give its own reason for an empty list, not the message
    // about the update.
    search("unicorn");
    EXPECT_EQ(emptyState(), "Nothing was found for “unicorn”.");
}

TEST_F(SearchResults, StayIfAnUpdateStillHasAllOfThem)
{
    search("sea");
    const std::string found = shown();
    // hill.jpg is missing now, but it was no hit. All four hits still exist, so only the status
    // bar hints that new files may match.
    updateElsewhere(disk, sampleItems({{"sea.jpg"}, {"sea.txt"}, {"shore.jpg"}, {"new.jpg"}}), true);
    settle();
    EXPECT_EQ(shown(), found);
    const auto saysMore = [&] {
        return find<WindowStatusBar>()->itemCount->text().contains("there may be more results");
    };
    EXPECT_TRUE(saysMore());
    EXPECT_TRUE(Commands::run("searchAgain"));
    settle();
    EXPECT_FALSE(saysMore());
    // Now sea.txt is gone from Disk. One lost hit empties the whole list, even though the files in
    // Copy are unchanged.
    updateElsewhere(disk, sampleItems({{"sea.jpg"}}), true);
    settle();
    EXPECT_EQ(shown(), "");
}

TEST_F(SearchResults, PeopleCanFinishTypingAboutOneWhenAnotherComputerUpdatesItsCatalog)
{
    search("hill");
    const auto commentField = [&] { return find<KVTextField>("Comment"); };
    commentField()->setFocus();
    type("High");
    updateElsewhere(disk, sampleItems({{"a.jpg"}, {"b.jpg"}, {"hill.jpg"}, {"sea.jpg"}}));
    settle();
    EXPECT_EQ(emptyState(), "The catalog was updated");
    // The results are gone, but the field must keep the focus, or "er" would not follow "High" in
    // the same comment.
    ASSERT_EQ(window->focusWidget(), commentField());
    type("er");
    press(Qt::Key_Tab);
    EXPECT_TRUE(eventually([&] { return itemAt(disk, "hill.jpg")->comment() == "Higher"; }));
}

TEST_F(SearchResults, TheInspectorShowsNoOtherPhotoWhenAnUpdateHasRemovedThem)
{
    // Expects an edit under way in the list or the inspector. Once Tab has ended it, the inspector
    // must show the found items as a whole and no single photo.
    const auto expectNone = [&](const std::vector<SampleFile> &now) {
        type("new");
        updateElsewhere(disk, sampleItems(now));
        settle();
        press(Qt::Key_Tab);
        EXPECT_EQ(names(window->activeInspector()->shownItems()), "Found items");
    };
    search("hill");
    find<KVTextField>("Comment")->setFocus();
    expectNone({{"0.jpg", 5}, {"1.jpg", 6}, {"2.jpg", 7}, {"3.jpg", 8}});
    search("3.jpg");
    press(Qt::Key_Return); // renames it in the list
    // 3.jpg still exists this time, but 2b.jpg now stands in its former fourth place and must not
    // be shown in its stead.
    expectNone({{"0.jpg", 5}, {"1.jpg", 6}, {"2.jpg", 7}, {"2b.jpg", 9}, {"3.jpg", 8}});
}
