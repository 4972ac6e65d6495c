/*
 * Opens the search editor of the main window, edits conditions with keys and button clicks, and
 * compares what the window then shows with literal strings. The fixture gives each test two new
 * catalogs, and its helpers open or close the editor and read back the values of the current
 * query. Some tests pass a query or a search string straight to the window instead, to see how the
 * editor and the results take turns. Results arrive after the call that starts a search, so they
 * are awaited with eventually before anything else is checked.
 */
#include "controls/commands/commands.h"
#include "core/base/undo.h"
#include "mainwindowfixture.h"
#include "search/windows/findparamview.h"
#include "support/alertanswers.h"

#include <QComboBox>

namespace {
class FindEditor : public MainWindowFixture {
protected:
    // One command both opens and closes the editor, so a second call takes back the first.
    void toggle()
    {
        Commands::run("ShowFindEditor");
        settle();
    }
    // Joins the values of the rows with blanks. A row without text still adds its empty value, so
    // the rows "", "sea" and "doc" give " sea doc" with a blank in front.
    std::string conditions() const
    {
        QStringList values;
        for (const findQueryRow &row : find<VXFindParamViewController>()->currentQuery().rows)
            values << row.value;
        return values.join(' ').toStdString();
    }

    // "sea" occurs in both catalogs and "hill" just on the disk, so the names found tell which
    // catalogs a search covered.
    const ItemRef disk = library->add("Disk", {{"sea.txt"}, {"hill.txt"}}),
                  tape = library->add("Tape", {{"sea.doc"}});
};
}

TEST_F(FindEditor, BuildsAndRunsASearchFromTheKeyboard)
{
    show(disk);
    toggle();
    EXPECT_EQ(emptyState(), "Build a search");
    type("sea"); // the cursor is already in the text field
    press(Qt::Key_Tab);
    press(Qt::Key_Tab); // past the button that removes the row
    press(Qt::Key_Return); // on the button that adds a row
    type("doc");
    // The blank at the start comes from the first row, which has no text; "sea" and "doc" are the
    // second and third.
    EXPECT_EQ(conditions(), " sea doc");
    press(Qt::Key_Return);
    ASSERT_TRUE(eventually([&] { return emptyState() == "Nothing was found."; })); // no photo has this name

    // Closing and reopening must bring back the same rows, not a new search.
    toggle();
    EXPECT_FALSE(window->findEditorVisible());
    toggle();
    EXPECT_EQ(conditions(), " sea doc");
    // Walks the focus backwards until the accessible name matches; the limit of sixty steps ends
    // the loop if no widget has that name.
    for (int stop = 0; stop < 60 && window->focusWidget()->accessibleName() != "What to compare"; ++stop)
        press(Qt::Key_Backtab);
    // Each step changes what the row compares. The check after the loop asks for the same
    // accessible name again, since the box must not lose the focus through this.
    while (dynamic_cast<QComboBox *>(window->focusWidget())->currentText() != "Name")
        press(Qt::Key_Down);
    EXPECT_EQ(window->focusWidget()->accessibleName(), "What to compare");
}

TEST_F(FindEditor, ShowsTheWholeControlWithTheFocusInALowWindow)
{
    show(disk);
    window->resize(600, 360);
    toggle();
    QStringList stops;
    for (int stop = 0; stop < 6; ++stop) {
        const QWidget *focus = window->focusWidget();
        // The visible region leaves out what the parents clip, so its bounds equal the widget's
        // own rectangle only if no edge is cut off.
        EXPECT_TRUE(eventually([&] { return focus->visibleRegion().boundingRect() == focus->rect(); }))
            << focus->accessibleName().toStdString();
        stops << focus->accessibleName();
        press(Qt::Key_Backtab);
    }
    // Makes sure that the six stops reached a condition row, and not just buttons.
    EXPECT_TRUE(stops.contains("What to compare"));
}

TEST_F(FindEditor, ShowsAWholeConditionOnASmallScreen)
{
    show(disk);
    window->resize(757, 416); // as on a laptop with large text
    toggle();
    const QWidget *condition = window->focusWidget();
    // Climbs from the focused field to the nearest ancestor with a combo box somewhere inside,
    // which stands for the whole row. The loop relies on there being one, as the topmost widget
    // has no parent.
    while (!condition->findChild<QComboBox *>())
        condition = condition->parentWidget();
    EXPECT_TRUE(eventually([=] { return condition->visibleRegion().boundingRect() == condition->rect(); }));
}

TEST_F(FindEditor, FindsInTheChosenCatalogs)
{
    show(disk);
    // Opens the editor by itself, so no toggle comes before it.
    window->searchTheseItems({tape});
    settle();
    EXPECT_EQ(title(), "Found items");
    clickButton("Remove this condition (Ctrl and -)"); // removes the condition for the kind
    // The limit to the tape is kept in the query beside its rows, so it must outlast the removal
    // of a row.
    EXPECT_EQ(find<VXFindParamViewController>()->currentQuery().catIDList, std::vector{tape->itemID()});
    type("sea");
    press(Qt::Key_Return);
    // sea.txt on the disk contains the word too; that it is missing here proves the limit.
    ASSERT_TRUE(eventually([&] { return shown() == "sea.doc"; }));
    EXPECT_TRUE(window->findEditorVisible());
}

TEST_F(FindEditor, LeavesWithTheFoundItemsAndKeepsItsSearch)
{
    toggle();
    type("hill");
    // Showing a catalog closes the editor, yet the rows have to be there again when it is next
    // opened.
    show(tape);
    EXPECT_FALSE(window->findEditorVisible());
    toggle();
    EXPECT_EQ(conditions(), " hill");

    // A search started from outside closes the editor as well. It covers both catalogs, hence the
    // two names.
    window->mainWindowSearchForString("sea", true, true, false, 0);
    ASSERT_TRUE(eventually([&] { return shown() == "sea.doc sea.txt"; }));
    EXPECT_FALSE(window->findEditorVisible());
}

TEST_F(FindEditor, ReturnsToTheItemsOrResultsIfNothingWasSearched)
{
    toggle();
    toggle();
    EXPECT_EQ(emptyState(), "Choose a catalog");
    show(disk);
    toggle();
    EXPECT_EQ(title(), "Found items");
    toggle();
    EXPECT_EQ(shown(), "hill.txt sea.txt");

    window->mainWindowSearchForString("lake", true, true, false, 0);
    // Used twice: awaited after the search, then asked once without waiting, because closing the
    // editor must bring the earlier result straight back.
    const auto hasNoLake = [&] { return emptyState() == "Nothing was found for “lake”."; };
    ASSERT_TRUE(eventually(hasNoLake));
    toggle();
    EXPECT_EQ(emptyState(), "Build a search");
    toggle();
    EXPECT_TRUE(hasNoLake());
}

TEST_F(FindEditor, SaysIfTheCatalogsHoldNoTextFromFiles)
{
    findQueryRecord query = findPrepareFindQuery(FindSource::All, false, false, true);
    findAddStringParamToQuery(query, FindKind::Content, FindContent::Contains, "whale");
    // Runs the same query anew at each call. "whale" is found neither before nor after the change
    // below, so just the advice can differ.
    const auto advises = [&] {
        window->runQuery(query);
        EXPECT_TRUE(eventually([&] { return emptyState() == "Nothing was found."; }));
        return find<ContentPane>()->emptyState().advice.contains("'Text files and documents'");
    };
    EXPECT_TRUE(advises());
    // One item with an excerpt is enough to drop the advice, even though its text does not match.
    storeField(itemAt(tape, "sea.doc"), ItemField::TextExcerpt, "dolphins", ItemFlag::HasTextExcerpt);
    EXPECT_FALSE(advises());
}

TEST_F(FindEditor, UndoesEditsOfItemsOnlyWhileNoConditionHasChanged)
{
    // The step does nothing when undone; the test looks at the title and state of the command and
    // never runs it.
    UndoManager::singleton().registerUndo(window.get(), "Removal of 147 Items", [] {});
    show(disk);
    toggle();
    EXPECT_EQ(Commands::state("undo").title, "Undo Removal of 147 Items");
    for (int stop = 0; stop < 60 && window->focusWidget()->accessibleName() != "What to compare"; ++stop)
        press(Qt::Key_Backtab);
    // Another choice in the box counts as a changed condition, so undo must be off although the
    // step registered above is still waiting.
    press(Qt::Key_Down);
    EXPECT_FALSE(Commands::state("undo").enabled);
}

TEST_F(FindEditor, OpensFromAnyOtherWindow)
{
    for (const char *command : {"ShowFindEditor", "activateQuickFind"}) {
        // A new window takes the activation in each round, so the command has to bring the main
        // window back to the front.
        QWidget other;
        other.show();
        other.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&other));
        EXPECT_TRUE(Commands::run(command));
        EXPECT_TRUE(QTest::qWaitForWindowActive(window.get())) << command;
    }
    // The quick find command ran last and moved the focus, but must not have closed the editor
    // that the first one opened.
    EXPECT_TRUE(window->findEditorVisible());
    EXPECT_TRUE(find<QuickFindField>()->hasFocus());
}

TEST_F(FindEditor, RefusesToSearchForNothing)
{
    std::string told;
    // Stands in for the user: keeps the message for the check below and presses the first button.
    const Installed<AlertAnswers> alerts([&](const Alert &alert) {
        told = alert.message.toStdString();
        return AlertAnswer::FirstButton;
    });
    toggle();
    clickButton("Remove this condition (Ctrl and -)"); // the other condition has no text
    press(Qt::Key_Return);
    EXPECT_EQ(told, "There is nothing to search for. Please enter at least one criterion.");
}

TEST_F(FindEditor, ShowsTheMistakeInARegularExpression)
{
    const auto search = [&](const QString &expression) {
        findQueryRecord query = findPrepareFindQuery(FindSource::All, false, false, false);
        findAddStringParamToQuery(query, FindKind::Name, FindText::Contains, "hill");
        findAddStringParamToQuery(query, FindKind::Path, FindPath::Regex, expression);
        window->runQuery(query);
    };
    // The bracket is never closed, so the expression cannot be compiled. The view must quote it
    // rather than claim that nothing was found.
    search("(sea");
    ASSERT_TRUE(eventually([&] { return emptyState() == "“(sea” is not a valid regular expression."; }));
    // With the bracket closed the same kind of query gives a hit, and the message of the failed
    // one must be gone.
    search("(sea)");
    ASSERT_TRUE(eventually([&] { return shown() == "hill.txt"; }));
}
