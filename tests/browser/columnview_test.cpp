/*
 * Works a column browser in a real, active window with mouse, keyboard and drop events, and reads
 * the result back as a path such as "a>b>two.txt". The fixture's select() and click() end with
 * settle(), because the columns catch up through the event loop; tests that change the catalog
 * directly must call it themselves. Selection, focus and the open columns depend on each other, so
 * many checks compare the path with what the view controller reports for the column in use.
 */
#include "browser/navigation/navigationbar.h"
#include "browser/views/browserviewcontroller.h"
#include "catalog/entries/itemedits.h"
#include "catalog/fixtures/samplelibrary.h"
#include "controls/commands/itemmimedata.h"
#include "controls/lists/columnbrowser.h"
#include "controls/lists/inlineeditor.h"
#include "controls/lists/tableview.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/undo.h"
#include "core/preferences/preferences.h"
#include "standinwindow.h"

#include <QApplication>
#include <QDropEvent>
#include <QTest>
#include <gtest/gtest.h>

namespace {

struct ColumnView : testing::Test {
    // The root and the navigation bar are in place before the view is loaded. The window must be
    // active before the view takes the focus, or key events and hasFocus() would tell nothing.
    ColumnView()
    {
        window.root = disk;
        window.navBar = new VXNavigationBarController(&window, &window);
        window.navBar->hide();
        window.load(view);
        window.show();
        window.activateWindow();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&window));
        view.makeFirstResponder();
        settle();
    }
    // The view is declared after the window and so is destroyed before it. Unloading it and
    // clearing the pointer keeps the window from holding a view that is gone.
    ~ColumnView() override
    {
        view.unloadVXView();
        window.view = nullptr;
    }

    // One turn may queue work for the next, so the event loop gets several short turns instead of
    // a single one.
    static void settle()
    {
        for (int turn = 0; turn < 4; ++turn)
            QTest::qWait(2);
    }
    KVBrowserView &browser() const { return *static_cast<KVBrowserView *>(view.actualView()); }
    ItemRef item(const QString &path) const { return itemAt(disk, path); }
    void select(const QString &path)
    {
        view.selectItems({item(path)});
        settle();
    }
    // "a>b>file.txt": the selected items in each column. Ends with ">" if nothing is selected in the last
    // one.
    std::string path() const
    {
        // A column without a selection adds an empty step. Columns for a and b with nothing
        // selected in the second therefore read "a>".
        QStringList steps;
        for (const KVTableView *column : browser().columns())
            steps << namesOf(column->selectedItems()).join('+');
        return steps.join('>').toStdString();
    }
    // The name is a path from the disk, not only the text in the row. An empty one clicks 4 pixels
    // above the bottom of the column, which works only while the rows do not reach that far.
    void click(int level, const QString &name, Qt::KeyboardModifiers keys = {})
    {
        KVTableView &column = *browser().column(level);
        const int row = name.isEmpty() ? -1 : column.rowForVextalItem(*item(name));
        const QPoint ground(10, column.viewport()->height() - 4);
        QTest::mouseClick(column.viewport(), Qt::LeftButton, keys,
            row < 0 ? ground : column.visualRect(column.indexAtRow(row)).center());
        settle();
    }

    SampleLibrary library;
    const ItemRef disk = library.add(
        "Disk", {{"a/b/one.txt"}, {"a/b/two.txt"}, {"a/other.txt"}, {"c/three.txt"}, {"top.txt"}});
    StandInWindow window;
    VXBrowserViewController view;
};

TEST_F(ColumnView, AKeyRightAfterAClickOnTheSelectedFolderRenamesNothing)
{
    // The second click hits a row that is already selected, which could start a rename once it is
    // clear that no double click follows. The key comes before that, and the wait is longer than
    // the double-click time so that a late editor would be seen.
    click(0, "a");
    click(0, "a");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Right);
    QTest::qWait(QApplication::doubleClickInterval() + 100);
    for (const KVTableView *column : browser().columns())
        EXPECT_FALSE(column->editor());
    EXPECT_TRUE(browser().column(1)->hasFocus());
}

TEST_F(ColumnView, ActsForTheColumnInWhichPeopleSelect)
{
    EXPECT_EQ(path(), "");
    select("a/b/two.txt");
    EXPECT_EQ(path(), "a>b>two.txt");
    // The count and the index belong to the column of b, which holds one.txt and two.txt.
    EXPECT_EQ(view.numItemsInView(), 2);
    EXPECT_EQ(view.indexOfFirstSelectedItem(), 1);
    EXPECT_EQ(view.lastColumnRootItem()->name(), "b");

    click(1, "a/b"); // already selected, but not in the current column
    // The column of b stays open but has lost its selection, hence the ">" at the end.
    EXPECT_EQ(path(), "a>b>");
    EXPECT_EQ(namesOf(view.getSelection()), QStringList{"b"});
    select("a/b/two.txt");
    // Only the focus moves; the selected rows stay as they are. getSelection() must follow the
    // focus.
    browser().column(0)->setFocus(); // as at the start of a drag
    EXPECT_EQ(namesOf(view.getSelection()), QStringList{"a"})
        << "Delete must affect only what looks selected";
    select("a/b");
    click(1, "a/other.txt", Qt::ControlModifier);
    // With two items selected there is no single folder to show, so no further column is open and
    // the path has no ">" at the end.
    EXPECT_EQ(path(), "a>b+other.txt");
    click(1, {}); // a click beside the rows selects the folder that the column shows
    EXPECT_EQ(path(), "a>");
    EXPECT_EQ(namesOf(view.getSelection()), QStringList{"a"});

    view.revealAndSelectItem(item("top.txt"));
    EXPECT_EQ(path(), "top.txt");
    view.revealAndSelectItem(item("a/b/one.txt"));
    EXPECT_EQ(path(), "a>b>one.txt");
    // The root has no row in any column, so revealing it must leave the path alone.
    view.revealAndSelectItem(disk);
    EXPECT_EQ(path(), "a>b>one.txt");
    // Earlier steps are dropped so that the one undo below can only take back what follows. It
    // must bring back both selected files and the focus in their column.
    UndoManager::singleton().removeAllActions(&view);
    view.selectItems({item("a/b/one.txt"), item("a/b/two.txt")});
    settle();
    click(0, "c");
    UndoManager::singleton().undo();
    settle();
    EXPECT_EQ(path(), "a>b>one.txt+two.txt");
    EXPECT_TRUE(browser().column(2)->hasFocus());
}

TEST_F(ColumnView, IsAsWideAsPeopleDragIt)
{
    select("a/b/one.txt");
    const int before = browser().column(1)->width();
    QWidget *ground = browser().widget();
    const auto dragEdge = [&](int level, int distance) {
        // topRight() is the last pixel inside the column, so one more to the right lands on the
        // edge that can be dragged. For a column from 0 to 199, that is 200.
        const QPoint line = browser().column(level)->geometry().topRight() + QPoint(1, 50);
        QWidget *edge = ground->childAt(line);
        const QPoint place = edge->mapFrom(ground, line);
        QTest::mousePress(edge, Qt::LeftButton, {}, place);
        QTest::mouseMove(edge, place + QPoint(distance, 0));
        QTest::mouseRelease(edge, Qt::LeftButton, {}, place + QPoint(distance, 0));
        settle();
    };
    dragEdge(1, 90);
    EXPECT_EQ(browser().column(1)->width(), before + 90);
    EXPECT_EQ(browser().column(0)->width(), before);
    // The column for c takes the place of the one for a, so the width must belong to the level and
    // not to the folder.
    select("c/three.txt"); // in a new column
    EXPECT_EQ(browser().column(1)->width(), before + 90);
    // Dragging far past the left side must stop at a width that can still be used.
    dragEdge(1, -2000);
    EXPECT_GE(browser().column(1)->width(), 100);
}

TEST_F(ColumnView, FollowsTheCatalogWithItsColumnsOpen)
{
    select("a/b/two.txt");
    ASSERT_EQ(item("a")->renameTo("z", false), 0);
    settle();
    EXPECT_EQ(path(), "z>b>two.txt");
    // The rows are sorted by name: c, top.txt, z. The renamed folder moves from row 0 to row 2 and
    // takes the selection and the open columns with it.
    EXPECT_EQ(browser().column(0)->selectedRows().first(), 2);
    // A bulk change does not say which item changed, so the columns have to find their way back to
    // the same path.
    Notifications::center().post(Notify::BulkChangeDone);
    settle();
    EXPECT_EQ(path(), "z>b>two.txt");

    // A failed ASSERT leaves only this lambda, not the test, so the checks after a call still run.
    const auto remove = [&](const QString &gone) {
        ASSERT_EQ(dbDeleteCatalogItem(disk->itemID(), item(gone)->itemSubID()), 0);
        settle();
    };
    remove("z/b/two.txt");
    EXPECT_EQ(path(), "z>b>");
    EXPECT_EQ(view.numSelected(), 0) << "otherwise, a second Delete would affect the folder";
    view.selectItemAtIndex(0);
    EXPECT_EQ(path(), "z>b>one.txt");
    remove("z/b/one.txt");
    // The folder b is empty now, and the view counts the column before it, where z holds b and
    // other.txt.
    EXPECT_EQ(view.numItemsInView(), 2) << "otherwise, the whole window would count as empty";

    view.selectItems({item("c"), item("z")});
    // There is no settle() after this deletion, so the next selection arrives while the column
    // still has news of the lost row to deliver. That late news must not undo the new selection.
    ASSERT_EQ(dbDeleteCatalogItem(disk->itemID(), item("c")->itemSubID()), 0);
    view.selectItems({item("z/other.txt")}); // before the column has reported the lost row
    settle();
    EXPECT_EQ(path(), "z>other.txt");
    remove("z");
    EXPECT_EQ(path(), "");
}

TEST_F(ColumnView, RenamingKeepsAHiddenExtension)
{
    VXPrefsManager::singleton().prefSetBOOL(false, "showFilenameSuffix");
    select("a/other.txt");
    KVTableView &column = *browser().column(1);
    // Row 0 is the folder b and row 1 is other.txt, shown without its suffix.
    EXPECT_EQ(column.indexAtRow(1).data(), "other");
    column.setFocus();
    QTest::keyClick(&column, Qt::Key_Return);
    ASSERT_TRUE(column.editor());
    // The typed text replaces "other" alone. The first Return opened the editor and the next one
    // stores the name, with ".txt" still at its end.
    QTest::keyClicks(column.editor(), "new");
    QTest::keyClick(column.editor(), Qt::Key_Return);
    EXPECT_TRUE(item("a/new.txt"));
}

TEST_F(ColumnView, ADropBesideTheRowsGoesToTheFolderOfTheColumn)
{
    const ItemRef shelf = library.addFolder("Shelf"), other = library.add("Other", {{"x"}}, shelf);
    // The root is now the top of the library, so column 0 lists catalogs and folders, and column 1
    // shows what is in Shelf.
    window.setNewRootItem(VextalItem::itemWithCatalogFolder(0));
    view.selectItems({other});
    settle();
    ASSERT_EQ(path(), "Shelf>Other>");
    QWidget *column = browser().column(1)->viewport();
    const ItemMimeData data({disk});
    const QPoint ground(10, column->height() - 4);
    // A drop is preceded by an enter event in a real drag, so both are sent. The data is owned by
    // the test and must outlive the two events, which hold only a pointer to it.
    QDragEnterEvent enter(ground, Qt::MoveAction | Qt::CopyAction, &data, Qt::LeftButton, {});
    QDropEvent drop(ground, Qt::MoveAction | Qt::CopyAction, &data, Qt::LeftButton, {});
    QApplication::sendEvent(column, &enter);
    QApplication::sendEvent(column, &drop);
    // The move need not be finished when sendEvent returns, so the test waits until the disk has
    // Shelf as its parent.
    EXPECT_TRUE(QTest::qWaitFor([&] { return sameToken(disk->parentToken(), shelf->token()); }));
    settle();
    EXPECT_EQ(path(), "Shelf>Other>");
    EXPECT_EQ(browser().column(1)->numberOfRows(), 2);
}

}
