/*
 * Checks the separate windows that show one catalog or folder each, next to a main window that
 * must not change with them. The tests open them through the main window's manager or by command,
 * and find them again by title among the visible top-level widgets. Commands go to whichever
 * window is active, so openInFront() waits for that before a test runs one. Later tests follow the
 * windows through a restart, a change of database, the deletion of their root and an open dialog.
 */
#include "browser/contentwindowcontroller.h"
#include "browser/contentwindowsmanager.h"
#include "browser/itemwindow/windowpanes.h"
#include "catalog/entries/itemedits.h"
#include "controls/commands/commands.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/text/common.texts.h"
#include "mainwindowfixture.h"
#include "support/alertanswers.h"

#include <QDialog>
#include <QScreen>

namespace {
class ContentWindows : public MainWindowFixture {
protected:
    // Finds a window by its title, which is the name of its root. Hidden ones do not count, so a
    // window that was closed but not yet destroyed gives null.
    static VXContentWindowController *open(const QString &title)
    {
        for (QWidget *widget : QApplication::topLevelWidgets()) {
            auto *found = dynamic_cast<VXContentWindowController *>(widget);
            if (found && found->isVisible() && found->windowTitle() == title)
                return found;
        }
        return nullptr;
    }
    VXContentWindowController &openInFront(const ItemRef &root)
    {
        window->contentWindows().openOrShowContentWindowForItem(root);
        VXContentWindowController *opened = open(root->name());
        // The function returns a reference and cannot go on without a window. An exception ends
        // the test here, which an EXPECT would not.
        if (!opened || !QTest::qWaitForWindowActive(opened))
            throw std::runtime_error("no window became active");
        settle();
        return *opened;
    }
    static int count()
    {
        return int(std::ranges::count_if(QApplication::topLevelWidgets(), [](QWidget *widget) {
            return dynamic_cast<VXContentWindowController *>(widget) && widget->isVisible();
        }));
    }
    static std::string shownIn(const VXContentWindowController &window)
    {
        ItemList items;
        for (int index = 0; index < window.theViewController()->numItemsInView(); ++index)
            items << window.theViewController()->tavrolindItemAtIndex(index);
        return names(items);
    }

    // The base fixture is built before these members, so its library is ready for them.
    const ItemRef disk = library->add("Disk", {{"trips/rome/sea.jpg"}, {"trips/hill.jpg"}, {"notes.txt"}});
    const ItemRef other = library->add("Other", {{"a"}, {"b"}, {"c"}});
};
}

TEST_F(ContentWindows, OpenFromTheLibraryOneForEachRoot)
{
    show(disk);
    Commands::run("activateLIBRARY");
    EXPECT_TRUE(Commands::run("openDocument"));
    ASSERT_TRUE(open("Disk"));
    EXPECT_EQ(shownIn(*open("Disk")), "notes.txt trips");
    // The main window comes to the front first, so the last check proves that the open window was
    // brought forward. "disk" must find it despite the small letter, and an unknown name must open
    // nothing.
    window->showWindow();
    window->openInSeparateWindow("disk");
    window->openInSeparateWindow("no such catalog");
    EXPECT_EQ(count(), 1);
    EXPECT_TRUE(QTest::qWaitForWindowActive(open("Disk")));
}

TEST_F(ContentWindows, CommandsActOnTheWindowInFrontAlone)
{
    // Every alert is answered with 1001 while this object lives, so the deletion goes on without
    // waiting for anybody.
    const Installed<AlertAnswers> people([](const Alert &) { return 1001; });
    show(disk);
    // This selection in the main window is the bait: a command that reached the wrong window would
    // act on notes.txt.
    window->selectContentItemByName("notes.txt");
    const VXContentWindowController &inFront = openInFront(other);
    inFront.theViewController()->selectItemByName("b");
    EXPECT_TRUE(Commands::run("delete"));
    settle();
    EXPECT_EQ(shownIn(inFront), "a c");

    // The window in front has nothing to act on. Each command must then report false instead of
    // turning to the selection in the main window.
    openInFront(library->add("Empty", {}));
    for (const char *command : {"delete", "deleteFromCatalogANDDisk", "copy", "renameItem", "openDocument"})
        EXPECT_FALSE(Commands::run(command)) << command;
    EXPECT_EQ(shown() + ": " + selected(), "notes.txt trips: notes.txt");
}

TEST_F(ContentWindows, ExportTheirRootWhileNothingIsSelected)
{
    // Static, because the functions in the table capture nothing and can reach only static
    // variables.
    static ItemList exported;
    static const ItemCommand rows[] = {{"exportWebGallery", Text::Open, MenuPart::Tools,
        [](const ItemRequest &request) { return !request.items.isEmpty(); },
        [](const ItemRequest &request) { exported = request.items; }}};
    const ItemCommandRows tools(rows);
    const VXContentWindowController &opened = openInFront(disk);
    opened.theViewController()->selectItemByName("trips");
    EXPECT_TRUE(Commands::run("exportWebGallery"));
    EXPECT_EQ(names(exported), "trips");
    // Inverting a full selection leaves nothing selected, and the request then carries the root of
    // the window.
    Commands::run("selectAll");
    Commands::run("invertSelection");
    EXPECT_TRUE(Commands::run("exportWebGallery"));
    EXPECT_EQ(names(exported), "Disk");
    // The list outlives the test, and would otherwise keep an item after its library has gone.
    exported.clear();
}

TEST_F(ContentWindows, HaveTheirOwnPlacesAndLeaveTheMainWindowAsItIs)
{
    show(other);
    VXContentWindowController &opened = openInFront(disk);
    opened.theViewController()->selectItemByName("trips");
    // Within a content window this goes into the folder in the same window, so the title changes.
    // Going back must also select the folder that was left.
    Commands::run("openDocument");
    EXPECT_EQ(opened.windowTitle(), "trips");
    Commands::run("goBack");
    EXPECT_EQ(opened.windowTitle(), "Disk");
    EXPECT_EQ(names(opened.contentSelection()), "trips");
    EXPECT_FALSE(window->canGoOneLevelUp());

    const int rowSize = window->rowSize();
    // The changes from here on are made to the content window alone: its row size, its style and
    // its inspector.
    opened.cellSizeWasChanged(rowSize + 60);
    opened.setCurrentViewStyle(VXViewStyle::Columns);
    opened.setCurrentViewStyle(VXViewStyle::List); // the column with the content of "trips" goes away
    EXPECT_EQ(opened.windowTitle() + ": " + namesOf(opened.contentSelection()).join(' '), "Disk: trips");
    opened.showHideInspector(false);
    EXPECT_EQ(window->rootItem()->name(), "Other");
    // The main window is checked after it has been opened again, so that settings which the
    // content window had stored in its place would show.
    openWindow();
    EXPECT_EQ(window->currentViewStyle(), VXViewStyle::Icons);
    EXPECT_EQ(window->rowSize(), rowSize);
    EXPECT_TRUE(find<WindowPanes>()->isShown(WindowPanes::Inspector));

    // The next window looks like the last one did.
    EXPECT_EQ(openInFront(other).currentViewStyle(), VXViewStyle::List);
}

TEST_F(ContentWindows, FitTheScreenWhenTheyFirstOpen)
{
    const QSize screen = window->screen()->availableSize();
    const QSize opened = openInFront(disk).size();
    // boundedTo takes the smaller width and the smaller height, so the sizes are equal only if the
    // window fits in both directions.
    EXPECT_EQ(opened.boundedTo(screen), opened);
}

TEST_F(ContentWindows, ComeBackWhereTheyWereAfterARestart)
{
    const QRect screen = window->screen()->availableGeometry();
    const QRect place(30, 40, 600, 400);
    openInFront(disk).setGeometry(place);
    // Places the second window wholly beyond the right side of the screen. The third is closed
    // before quitting and must not come back, which is why two are expected.
    openInFront(itemAt(disk, "trips")).move(screen.right() + 500, 20);
    openInFront(other).close();
    // Announced while the windows still exist, so that they can be noted before the main window
    // and the library go.
    Notifications::center().post(Notify::Quitting);
    window.reset();
    library->quit();

    openWindow();
    library->open();
    ASSERT_TRUE(eventually([] { return count() == 2; }));
    EXPECT_EQ(open("Disk")->geometry(), place);
    // The exact place is kept only where it can be seen; this window has to be moved back onto the
    // screen.
    EXPECT_TRUE(screen.contains(open("trips")->geometry()));

    Notifications::center().post(Notify::DatabaseWillLoad);
    EXPECT_EQ(count(), 0);
    // Windows closed for a change of database stay closed, even when the same library is announced
    // as loaded.
    Notifications::center().post(Notify::DatabaseLoaded);
    settle();
    EXPECT_EQ(count(), 0);
}

TEST_F(ContentWindows, CloseWhenTheirRootIsDeleted)
{
    // Both numbers are read while the items exist, because the folder is looked up by path.
    const quint32 catalog = disk->itemID(), trips = itemAt(disk, "trips")->itemSubID();
    openInFront(itemAt(disk, "trips/rome"));
    ASSERT_EQ(dbDeleteCatalogItem(catalog, itemAt(disk, "notes.txt")->itemSubID()), 0);
    EXPECT_EQ(count(), 1);
    // The window shows rome, which lies inside trips, so deleting a folder further up must close
    // it too. There is no settle() here: it has to be gone from view when the call returns.
    ASSERT_EQ(dbDeleteCatalogItem(catalog, trips), 0);
    EXPECT_EQ(count(), 0);

    openInFront(itemAt(library->add("Many", {{"x/y"}}), "x"));
    const ItemRef folder = open("x")->rootItem();
    // The deletion takes place while updates are stopped, so the window has to notice at the end
    // of the bulk change that its root is gone.
    Notifications::center().post(Notify::StopUpdates);
    ASSERT_EQ(dbDeleteCatalogItems(folder->itemID(), {folder->itemSubID()}), 0);
    Notifications::center().post(Notify::BulkChangeDone);
    EXPECT_EQ(count(), 0);
}

TEST_F(ContentWindows, OutliveTheirDialogs)
{
    const QPointer<QWidget> opened = &openInFront(other);
    {
        // The dialog is on the stack and is also a child of the window. If the window were
        // destroyed during exec(), it would delete a dialog that it must not delete.
        QDialog question(opened);
        const auto later = [&](std::function<void()> call) {
            RunLoop::after(0.05, &question, std::move(call), RunLoop::During::Always);
        };
        later([&] {
            Notifications::center().post(Notify::DatabaseWillLoad);
            // Rejecting later leaves the dialog's own event loop running for a while after the
            // window was told to close, which is when an early deletion would happen.
            later([&] { question.reject(); });
        });
        question.exec();
        EXPECT_TRUE(opened);
    }
    // The pointer clears itself when the window is destroyed, which may happen only now that the
    // dialog is gone.
    EXPECT_TRUE(eventually([&] { return !opened; }));
}
