/*
 * Tests the outline list and the column browser on a made-up tree, with mouse and key events sent
 * to the widgets. A test changes the tree's entries, tells the model about it or makes it read
 * everything again, and then compares selection, scroll position or finished edits, mostly as
 * names in a string. Rows are found by name each time, so they may move between steps. Some
 * effects arrive in a later turn of the event loop, which is why many checks process events or
 * wait first.
 */
#include "controls/lists/columnbrowser.h"
#include "controls/lists/inlineeditor.h"
#include "controls/lists/tableview.h"
#include "madeuptree.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QLineEdit>
#include <QMenu>
#include <QMimeData>
#include <QScrollBar>
#include <QSignalSpy>
#include <QTest>
#include <gtest/gtest.h>

namespace {

QString namesIn(const ItemList &items)
{
    QStringList names;
    for (const ItemRef &item : items)
        names << item->name();
    return names.join(' ');
}

// a(a1 a2) f0000 ... f0199
struct OutlineView : testing::Test {
    OutlineView()
    {
        // The slash makes it a folder and isn't part of the name: tests look it up as "a".
        const quint32 folder = tree.add("a/");
        tree.add("a1", folder);
        tree.add("a2", folder);
        tree.addNumbered(200);
        tree.show();
        view.resize(400, 300);
        view.show();
        view.activateWindow();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&view));
        QObject::connect(
            &view, &KVOutlineView::edited, [this](const ItemRef &item, int, const QString &text) {
                // The suffix gives away an edit that is reported while the editor is still open. A
                // test that expects just "f0003>new 1" so checks that order as well.
                edits << item->name() + '>' + text + (view.editor() ? " (still editing)" : "");
            });
    }

    int row(const QString &name) { return view.rowForVextalItem(*tree.item(tree.id(name))); }
    QPoint at(const QString &name) { return view.visualRect(tree.indexOf(name)).center(); }
    // Follows the order of the rows and not of the clicks, so "a2 f0105" becomes "f0105 a2" when
    // the sort order is reversed.
    QString selected() { return namesIn(view.selectedItems()); }
    void click(const QString &name, Qt::KeyboardModifiers modifiers = {})
    {
        QTest::mouseClick(view.viewport(), Qt::LeftButton, modifiers, at(name));
    }
    void rename(const QString &name, const QString &newName)
    {
        // The entry has its new name before the model hears of it, so it can only be looked up by
        // newName in the next line.
        tree.entries[tree.id(name)].name = newName;
        tree.model.placeAgain({tree.token(tree.id(newName))});
    }
    void remove(const QString &name)
    {
        // An entry that is its own parent is in no other folder, so reading the tree again doesn't
        // bring it back. It keeps its id, which the next line still needs for the token.
        tree.entries[tree.id(name)].parent = tree.id(name);
        tree.model.removeItem(tree.token(tree.id(name)));
    }

    MadeUpTree tree;
    KVOutlineView view{&tree.model};
    QStringList edits;
};

TEST_F(OutlineView, SelectsWithMouseAndKeysAcrossOpenFolders)
{
    // At x = 8 the click hits the arrow and not the name, so the folder opens and nothing is
    // selected. The rows are then a, its 2 children and 200 others.
    QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, QPoint(8, at("a").y()));
    EXPECT_EQ(view.numberOfRows(), 203);
    EXPECT_EQ(selected(), "");
    click("a2");
    click("f0001", Qt::ShiftModifier);
    EXPECT_EQ(selected(), "a2 f0000 f0001");
    click("f0000", Qt::ControlModifier);
    EXPECT_EQ(selected(), "a2 f0001");
    click("f0001");
    // The click on f0001 is the fixed end of the range. Two steps up with Shift extend it over
    // f0000 to a2, out of the top level and into the folder.
    QTest::keyClick(&view, Qt::Key_Up, Qt::ShiftModifier);
    QTest::keyClick(&view, Qt::Key_Up, Qt::ShiftModifier);
    EXPECT_EQ(selected(), "a2 f0000 f0001");

    const QSignalSpy changes(&view, &KVOutlineView::selectedItemsChanged);
    // Closing the folder hides a2, which must leave the selection. That is reported as one change.
    view.collapse(tree.indexOf("a"));
    EXPECT_EQ(selected(), "f0000 f0001");
    EXPECT_TRUE(QTest::qWaitFor([&] { return changes.size() == 1; }));

    QTest::keyClick(&view, Qt::Key_End);
    EXPECT_EQ(selected(), "f0199");
    EXPECT_TRUE(view.viewport()->rect().contains(at("f0199")));
    // Home goes to a, Right opens it again and Down enters it. That also brings the rows back to
    // 203 for the last check.
    QTest::keyClick(&view, Qt::Key_Home);
    QTest::keyClick(&view, Qt::Key_Right);
    QTest::keyClick(&view, Qt::Key_Down);
    EXPECT_EQ(selected(), "a1");
    QTest::keyClick(&view, Qt::Key_A, Qt::ControlModifier);
    EXPECT_EQ(view.selectedRows().count(), 203);
}

TEST_F(OutlineView, KeepsSelectionAndPlaceWhateverTheModelDoes)
{
    tree.check();
    view.expand(tree.indexOf("a"));
    view.setSelectedItems({tree.item(tree.id("a2")), tree.item(tree.id("f0105"))});
    view.scrollRowToTop(row("f0100"));
    // Five more than the top of f0100 leaves that row partly cut off, so a view that restored only
    // whole rows would fail the comparison with place.
    view.verticalScrollBar()->setValue(view.verticalScrollBar()->value() + 5);
    const QPoint place = at("f0103");
    // The changes build on each other in this order and are never undone, apart from the filter.
    // Hiding "f001" takes away the ten rows f0010 to f0019, all above the visible ones.
    const std::pair<const char *, std::function<void()>> changes[] = {
        {"added above", [&] { tree.model.addItem(*tree.item(tree.add("b"))); }},
        {"added in a folder", [&] { tree.model.addItem(*tree.item(tree.add("a0", tree.id("a")))); }},
        {"added below", [&] { tree.model.addItem(*tree.item(tree.add("f0106b"))); }},
        {"removed above", [&] { remove("f0007"); }},
        {"the top row went to the end", [&] { rename("f0100", "z"); }},
        {"filtered", [&] { tree.hideNamesWith("f001"); }},
        {"unfiltered", [&] { tree.hideNamesWith({}); }},
        {"read again",
            [&] {
                tree.add("c");
                // Emptying the root throws the old nodes away, so selection and place have to be
                // found again by what the items are and not by their pointers.
                tree.model.root()->removeSubNodes();
                tree.model.reload();
            }},
        {"several at once",
            [&] {
                remove("f0001");
                remove("f0002");
                rename("f0003", "y");
            }},
    };
    for (const auto &[what, change] : changes) {
        change();
        // Work that the view has put off runs here, so the last case also shows that three changes
        // in one turn are handled together.
        QApplication::processEvents();
        EXPECT_EQ(selected(), "a2 f0105") << what;
        EXPECT_EQ(at("f0103"), place) << what;
    }

    // Neither the new order nor the loss of the current row may scroll the view, so this value has
    // to hold until after both.
    const int scrolled = view.verticalScrollBar()->value();
    tree.model.setOrder({{"name", false}});
    EXPECT_EQ(selected(), "f0105 a2");
    remove("a2"); // the current row, far from the visible ones
    // The result isn't used. Asking for the position makes the view work out its rows after the
    // removal, as painting would, before the scroll bar is read.
    at("f0103");
    EXPECT_EQ(selected(), "f0105");
    EXPECT_EQ(view.verticalScrollBar()->value(), scrolled);

    // Showing the tree anew is a fresh start, unlike reload(), so selection and scroll position
    // are given up.
    tree.show();
    EXPECT_EQ(selected(), "");
    EXPECT_EQ(view.firstVisibleRow(), 0);
}

TEST_F(OutlineView, ArrowsGoOnFromWhereTheSelectedRowsDisappeared)
{
    // The gap counts as the current place: without f0005, Down goes to f0006 and Up to f0004. Past
    // the last row there is nowhere to go, so Down selects nothing after f0199 disappears. The
    // case that removes a row comes last, because clearing the filter can't bring that row back.
    const struct {
        QString selected;
        std::function<void()> change;
        Qt::Key key;
        QString after;
    } cases[] = {
        {"f0005", [&] { tree.hideNamesWith("f0005"); }, Qt::Key_Down, "f0006"},
        {"f0005", [&] { tree.hideNamesWith("f0005"); }, Qt::Key_Up, "f0004"},
        {"f0005", [&] { tree.hideNamesWith("f0005"); }, Qt::Key_Right, ""},
        {"a", [&] { tree.hideNamesWith("a"); }, Qt::Key_Down, "f0000"},
        {"f0199", [&] { tree.hideNamesWith("f0199"); }, Qt::Key_Down, ""},
        {"f0199", [&] { tree.hideNamesWith("f0199"); }, Qt::Key_Up, "f0198"},
        {"f0007", [&] { remove("f0007"); }, Qt::Key_Down, "f0008"},
    };
    for (const auto &[name, change, key, after] : cases) {
        tree.hideNamesWith({});
        click(name);
        EXPECT_EQ(selected(), name);
        change();
        QApplication::processEvents();
        QTest::keyClick(&view, key);
        EXPECT_EQ(selected(), after) << name.toStdString();
    }
}

TEST_F(OutlineView, TurnsKeysIntoTheCommandsThatAreFilledIn)
{
    QString heard;
    // Keeps the text by value and heard by reference, as the commands run long after this call.
    const auto note = [&](const char *what) { return [&heard, what] { heard = what; }; };
    // Filled in by position, so the order here has to match the order of the fields. The last is
    // changeRating, whose result tells whether the key was used.
    view.keys = {[&](bool shift) { heard = shift ? "back" : "tab"; }, note("look"), note("viewer"),
        note("delete"), note("originals"), note("open"),
        [&](int rating) {
            heard = QString::number(rating);
            return true;
        }};
    // An empty command means that none was called: Down without Control only moves the selection,
    // and 7 isn't offered as a rating although 0 and 5 are.
    const struct {
        Qt::Key key;
        Qt::KeyboardModifiers modifiers;
        const char *command;
    } cases[] = {{Qt::Key_Tab, {}, "tab"}, {Qt::Key_Tab, Qt::ControlModifier, "tab"},
        {Qt::Key_Backtab, Qt::ShiftModifier, "back"}, {Qt::Key_Space, {}, "look"},
        {Qt::Key_Plus, {}, "viewer"}, {Qt::Key_Delete, {}, "delete"}, {Qt::Key_Backspace, {}, "delete"},
        {Qt::Key_Delete, Qt::ShiftModifier, "originals"}, {Qt::Key_Down, Qt::ControlModifier, "open"},
        {Qt::Key_Down, {}, ""}, {Qt::Key_0, {}, "0"}, {Qt::Key_5, {}, "5"}, {Qt::Key_7, {}, ""}};
    for (const auto &[key, modifiers, command] : cases) {
        heard.clear();
        QTest::keyClick(&view, key, modifiers);
        EXPECT_EQ(heard, command) << key;
    }
}

TEST_F(OutlineView, FindsTypedNamesEvenWithDigits)
{
    // Digits alone would be ratings, but after a letter they belong to the name being typed. The
    // capital F also has to find a small one.
    view.keys.changeRating = [](int) {
        ADD_FAILURE();
        return true;
    };
    QTest::keyClicks(&view, "F0152");
    EXPECT_EQ(selected(), "f0152");
}

TEST_F(OutlineView, EditingAffectsTheItemItBeganWith)
{
    click("f0003");
    QTest::keyClick(&view, Qt::Key_Return);
    ASSERT_TRUE(view.editor());
    QTest::keyClicks(view.editor(), "new 1");
    // The new row moves f0003 down, and the reload replaces its node, all while the editor is
    // open. The editor has to follow the row and still report the right item.
    tree.model.addItem(*tree.item(tree.add("b")));
    tree.model.root()->removeSubNodes();
    tree.model.reload();
    const int y = at("f0003").y();
    EXPECT_EQ(view.editor()->geometry().center().y(), y);
    QTest::keyClick(view.editor(), Qt::Key_Return);
    EXPECT_EQ(edits, QStringList{"f0003>new 1"});
    EXPECT_FALSE(view.editor());
    EXPECT_TRUE(view.hasFocus());
}

TEST_F(OutlineView, EditsNothingWhenCancelledOrWhenTheItemGoes)
{
    view.expand(tree.indexOf("a"));
    // Each case closes the editor in another way: Escape, removal, a filter that hides the row, a
    // closed folder and a new root. The new root has to come last, as the other rows are no longer
    // in the view after it.
    const std::pair<const char *, std::function<void()>> endings[] = {
        {"f0001", [&] { QTest::keyClick(view.editor(), Qt::Key_Escape); }},
        {"f0002", [&] { remove("f0002"); }},
        {"f0003", [&] { tree.hideNamesWith("3"); }},
        {"a1", [&] { view.collapse(tree.indexOf("a")); }},
        {"f0004", [&] { tree.model.setRoot(tree.item(tree.id("a"))); }},
    };
    for (const auto &[name, ending] : endings) {
        view.startEditing(row(name));
        ASSERT_TRUE(view.editor()) << name;
        // Differs from the name, so an edit that was carried out by mistake would appear in edits.
        view.editor()->setText("other");
        ending();
        EXPECT_TRUE(QTest::qWaitFor([&] { return !view.editor(); })) << name;
    }
    tree.model.addItem(*tree.item(tree.add("locked")));
    view.startEditing(row("locked"));
    EXPECT_FALSE(view.editor());
    EXPECT_EQ(edits, QStringList());
}

TEST_F(OutlineView, ASlowSecondClickEditsAndADoubleClickOnlyOpens)
{
    int opened = 0;
    view.keys.openItems = [&] { ++opened; };
    click("f0001");
    // A click on the selected row would start editing after a while. The double click that follows
    // has to call that off, and the wait is longer than the interval to prove it.
    click("f0001");
    QTest::mouseEvent(QTest::MouseDClick, view.viewport(), Qt::LeftButton, {}, at("f0001"));
    QTest::mouseRelease(view.viewport(), Qt::LeftButton, {}, at("f0001"));
    QTest::qWait(QApplication::doubleClickInterval() + 100);
    EXPECT_EQ(opened, 1);
    EXPECT_FALSE(view.editor());
    // The row is still selected and no double click follows now, so this one click is enough to
    // edit.
    click("f0001");
    EXPECT_TRUE(QTest::qWaitFor([&] { return view.editor() != nullptr; }));
}

TEST_F(OutlineView, TheFirstClickOnlySelectsAfterTheProgramOrAnotherPane)
{
    QLineEdit otherPane(&view);
    otherPane.show();
    // After each of these the row is selected, but not by a click just before. The next click must
    // not edit yet, and only the one after it does.
    const std::function<void()> before[] = {
        [&] { view.selectRow(row("f0002")); },
        [&] {
            otherPane.setFocus();
            view.setFocus();
        },
        [&] { otherPane.setFocus(); }, // the click brings the focus back
    };
    click("f0001");
    for (const auto &happens : before) {
        happens();
        const QString name = selected();
        click(name);
        // Also keeps the next click from being taken as the second half of a double click.
        QTest::qWait(QApplication::doubleClickInterval() + 100);
        EXPECT_FALSE(view.editor());
        click(name);
        EXPECT_TRUE(QTest::qWaitFor([&] { return view.editor() != nullptr; }));
        view.endEditing(false);
    }
}

TEST_F(OutlineView, OffersMenusAndDropsForTheRowUnderThePointer)
{
    QString asked;
    view.prepareContextMenu = [&](QMenu *, const ItemList &items) { asked = namesIn(items); };
    click("f0001");
    click("f0002", Qt::ShiftModifier);
    // A selected row brings the whole selection into the menu, an unselected one only itself. The
    // selection stays the same, as the last check of the test shows.
    for (const auto &[name, items] : {std::pair("f0002", "f0001 f0002"), std::pair("f0004", "f0004")}) {
        QContextMenuEvent event(QContextMenuEvent::Mouse, at(name), {});
        QApplication::sendEvent(view.viewport(), &event);
        EXPECT_EQ(asked, items);
    }

    view.validateDrop = [](const QMimeData &, const ItemRef &target) {
        return target->canExpand() ? Qt::MoveAction : Qt::IgnoreAction;
    };
    view.acceptDrop = [&](const QMimeData &, const ItemRef &target) { return asked = target->name(), true; };
    const auto dropOn = [&](const QString &name) {
        const QMimeData data;
        // The enter event comes first, as in a real drag, and both events only point to data,
        // which therefore has to live until the drop is done.
        QDragEnterEvent enter(at(name), Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, {});
        QDropEvent drop(at(name), Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, {});
        QApplication::sendEvent(view.viewport(), &enter);
        QApplication::sendEvent(view.viewport(), &drop);
        return drop.isAccepted();
    };
    // f0004 can't expand, so its drop is refused and acceptDrop isn't called: asked keeps the "a"
    // from the round before.
    for (const QString name : {"a", "f0004"}) {
        EXPECT_EQ(dropOn(name), name == "a");
        EXPECT_EQ(asked, "a");
    }
    // A row that takes no drops passes them on to the list as a whole, which the other functions
    // see as a null item.
    view.takesDrop = [](const QMimeData &, const ItemRef &) { return false; };
    view.validateDrop = [](const QMimeData &, const ItemRef &row) {
        return row ? Qt::IgnoreAction : Qt::MoveAction;
    };
    view.acceptDrop = [&](const QMimeData &, const ItemRef &row) {
        return asked = row ? "row" : "ground", true;
    };
    EXPECT_TRUE(dropOn("f0004"));
    EXPECT_EQ(asked, "ground");
    EXPECT_EQ(selected(), "f0001 f0002");
}

TEST(BrowserView, ShowsAColumnForEachSelectedFolder)
{
    MadeUpTree tree;
    const quint32 inner = tree.add("inner/", tree.add("outer/"));
    tree.add("deep", inner);
    tree.add("plain");
    tree.show();
    KVBrowserView view(&tree.model, {});
    view.show();
    view.column(0)->selectRow(0);
    // Right moves into the column of outer and selects inner there, which opens a third column.
    // deep is no folder, so going on to it adds none.
    QTest::keyClick(view.column(0), Qt::Key_Right);
    ASSERT_EQ(view.columnCount(), 3);
    QTest::keyClick(view.column(1), Qt::Key_Right);
    EXPECT_EQ(namesIn(view.currentColumn()->selectedItems()), "deep");
    QTest::keyClick(view.column(2), Qt::Key_Left);
    EXPECT_EQ(namesIn(view.currentColumn()->selectedItems()), "inner");

    // With inner gone its own column closes too. Selecting plain, which is no folder, then leaves
    // only the first.
    tree.model.removeItem(tree.token(inner));
    EXPECT_EQ(view.columnCount(), 2);
    view.column(0)->selectRow(1);
    EXPECT_EQ(view.columnCount(), 1);
}

}
