/*
 * Drives a whole main window the way people do, with commands, keys, clicks and drops, and
 * compares what it then shows with short texts. Most tests fill a library, show an item as the
 * root and read back the title, the names shown and the selection, often joined as "title:
 * selection" so that one comparison covers both. Work that the window puts off is awaited with
 * settle(), and searches with eventually(). Tests of saved state or damaged files close the window
 * and the library and open both again, in an order that matters.
 */
#include "browser/itemwindow/viewstyles.h"
#include "browser/itemwindow/windowpanes.h"
#include "browser/navigation/navigationbar.h"
#include "catalog/database/catalogupdate.h"
#include "catalog/entries/itemedits.h"
#include "catalog/library/catalognames.h"
#include "catalog/storage/announce.h"
#include "controls/commands/commands.h"
#include "controls/editors/textfield.h"
#include "controls/iconview/cellsizeslider.h"
#include "core/base/notifications.h"
#include "core/feedback/alerts.h"
#include "inspector/commands/vextaldelegate.h"
#include "mainwindowfixture.h"
#include "support/alertanswers.h"

#include <QAccessible>
#include <QClipboard>
#include <QDir>
#include <QLineEdit>
#include <QMenu>
#include <QMenuBar>
#include <QScreen>
#include <QSlider>

namespace {
class MainWindow : public MainWindowFixture {
protected:
    // At its top, the catalog shows notes.txt, sea.txt and the folder trips, in this order. "sea"
    // is in the name of one file there and of one inside trips, so a search has to look into
    // folders to find both.
    ItemRef addDisk() const
    {
        return library->add("Disk", {{"trips/sea.jpg"}, {"trips/hill.jpg"}, {"notes.txt"}, {"sea.txt"}});
    }
};
}

TEST_F(MainWindow, SaysWhyThereIsNothingToSee)
{
    EXPECT_EQ(emptyState(), "Your library is empty");
    const ItemRef disk = addDisk();
    show(disk);
    EXPECT_EQ(emptyState(), "");

    quint32 folder = 0;
    // The new folder's ID is written to the last argument and is needed to show it, so the test
    // stops here if adding fails.
    ASSERT_EQ(dbCatItemAddItem(disk->itemID(), 0, {"empty", true}, &folder), 0);
    show(VextalItem::itemWithCatItem(disk->itemID(), folder));
    EXPECT_EQ(emptyState(), "Nothing here");

    window->mainWindowSearchForString("unicorn", true, true, true, 0);
    ASSERT_TRUE(eventually([&] { return emptyState() == "Nothing was found for “unicorn”."; }));
    // The quotes that mark a phrase are dropped from the message, which puts its own around the
    // words.
    window->mainWindowSearchForString("\"a unicorn\"", true, true, true, 0);
    ASSERT_TRUE(eventually([&] { return emptyState() == "Nothing was found for “a unicorn”."; }));

    // From here on, it's the filter that hides the items and not a search, which has a message of
    // its own and marks the title.
    show(disk);
    Commands::run("activateDisplayFilter");
    type("unicorn");
    ASSERT_TRUE(eventually([&] { return emptyState() == "No items match the filter"; }));
    EXPECT_EQ(title(), "Disk  (filtered)");
    EXPECT_TRUE(Commands::run("clearDisplayFilter"));
    settle();
    EXPECT_EQ(shown(), "empty notes.txt sea.txt trips");
    // One comparison for two facts: the title has lost its "(filtered)" and there is no message
    // any more.
    EXPECT_EQ(title() + emptyState(), "Disk");
}

TEST_F(MainWindow, DoesNotCallAnUnreadableCatalogEmpty)
{
    const QString file = lsGetCatalogPath(addDisk()->itemID());
    // The window and the library are closed before the file is cut to 10 bytes, and a new window
    // is opened after it, so that the catalog has to be read from the damaged file.
    window.reset();
    library->quit();
    library->open();
    ASSERT_TRUE(QFile::resize(file, 10));
    openWindow();
    window->selectSourceItemByName("Disk");
    EXPECT_EQ(emptyState(), "This catalog cannot be read");
}

TEST_F(MainWindow, TellsPeopleHowToFindACatalogThatAnotherComputerHasRenamed)
{
    const QString file = lsGetCatalogPath(addDisk()->itemID());
    window.reset();
    library->quit();
    library->open();
    openWindow();
    ASSERT_TRUE(QFile::rename(file, QFileInfo(file).dir().filePath("Renamed.tavrolind7")));
    window->selectSourceItemByName("Disk");
    // Selects the catalog anew at each call, so that the advice is worked out from the files as
    // they are at that moment.
    const auto advisesToReload = [&] {
        window->selectSourceItemByName("Disk");
        return find<ContentPane>()->emptyState().advice.contains("File > Reload Database");
    };
    EXPECT_TRUE(advisesToReload());
    const QString folder = QFileInfo(file).path(), away = folder + " away";
    // Now the whole folder is gone and not just one file in it. The message stays the same, but
    // the advice to reload must not appear.
    ASSERT_TRUE(QFile::rename(folder, away));
    openWindow();
    EXPECT_FALSE(advisesToReload()) << "its share may only be unmounted, and the lists would be empty";
    EXPECT_EQ(emptyState(), "This catalog cannot be read");
    ASSERT_TRUE(QFile::rename(away, folder));
}

TEST_F(MainWindow, ComesForwardWhenPeopleGoToAPartOfIt)
{
    show(addDisk());
    for (const char *command : {"activateLIBRARY", "activateContentView", "activateInspector", "editKeywords",
             "activateDisplayFilter"}) {
        // Minimized anew for each command, or else only the first one would be put to the test.
        window->showMinimized();
        EXPECT_TRUE(Commands::run(command));
        EXPECT_FALSE(window->isMinimized()) << command;
    }
}

TEST_F(MainWindow, KeysGoToTheItemsWhenThePaneWithTheFocusIsHidden)
{
    show(addDisk());
    // Each pair first moves the focus into a pane and then hides that pane. If the focus stayed
    // behind in it, keys would go to something that nobody can see.
    for (const auto &[goThere, hide] : {std::pair{"activateLIBRARY", "showHideLeftSidebarMenuAction"},
             {"activateInspector", "inspectorMenuAction"}}) {
        Commands::run(goThere);
        EXPECT_FALSE(view().isFirstResponder());
        Commands::run(hide);
        EXPECT_TRUE(view().isFirstResponder()) << hide;
    }
}

TEST_F(MainWindow, FocusDecidesWhatCommandsActOn)
{
    window->menuBar()->addMenu("Edit");
    show(addDisk());
    // What lands on the clipboard tells which of the two lists the command has acted on.
    const auto copied = [] {
        EXPECT_TRUE(Commands::run("copy"));
        return QGuiApplication::clipboard()->text().toStdString();
    };
    // The test itself selects nothing in the content view. It expects notes.txt, the first item
    // there, once that view has been activated.
    const struct {
        const char *command, *selection;
    } lists[] = {{"activateLIBRARY", "Disk"}, {"activateContentView", "notes.txt"}};
    for (const auto &[command, selection] : lists) {
        Commands::run(command);
        EXPECT_EQ(copied(), selection);
        for (const char *button : {"Show as list", "Show as icons", "Show or hide the inspector"}) {
            clickButton(button);
            EXPECT_EQ(copied(), selection) << "after a click on " << button;
            // A click must not leave the focus on the button, since the focus decides which list
            // the next command is for.
            EXPECT_FALSE(qobject_cast<QAbstractButton *>(window->focusWidget()));
        }
        for (QWidget *control :
            QWidgetList{find<KVColorButton>("Show as icons"), find<CellSizeSlider>(), window->menuBar()}) {
            // Unlike a click, Tab does move the focus to these controls. Commands must then still
            // act on the list that had the focus before.
            control->setFocus(Qt::TabFocusReason);
            EXPECT_EQ(copied(), selection) << control->metaObject()->className();
        }
    }
}

TEST_F(MainWindow, TabReachesEveryControlAndEachHasAName)
{
    show(addDisk());
    clickButton("Show as list");
    // Icons come last, as the list hides the size slider, and the loop below skips what is hidden.
    clickButton("Show as icons");
    Commands::run("activateContentView");
    const auto nameOf = [](QWidget *widget) {
        return QAccessible::queryAccessibleInterface(widget)->text(QAccessible::Name);
    };
    QStringList reached;
    // The name is noted before Tab is pressed, so the first one is the content view's and the last
    // one belongs to the control from which Tab leads back to it. The limit of 200 ends the loop
    // if the focus never gets back there.
    do {
        reached << nameOf(window->focusWidget());
        press(Qt::Key_Tab);
    } while (!view().isFirstResponder() && reached.size() < 200);
    EXPECT_EQ(reached.last(), "Library");

    for (QWidget *widget : window->findChildren<QWidget *>()) {
        // Hidden and disabled controls can't be reached with Tab, so they need not be among the
        // names.
        if (!(widget->focusPolicy() & Qt::TabFocus) || !widget->isVisible() || !widget->isEnabled())
            continue;
        const QString name = nameOf(widget);
        EXPECT_NE(name, "") << widget->metaObject()->className();
        EXPECT_TRUE(reached.contains(name)) << qPrintable(name);
        if (qobject_cast<QAbstractButton *>(widget) || qobject_cast<QSlider *>(widget)) {
            // Buttons and sliders take the focus from Tab but not from a click, so using them with
            // the mouse leaves the focus in its list.
            EXPECT_EQ(widget->focusPolicy(), Qt::TabFocus) << qPrintable(name);
        }
    }
}

TEST_F(MainWindow, OpensFoldersAndFindsTheWayBack)
{
    show(addDisk());
    EXPECT_FALSE(Commands::state("goOneLevelUp").enabled);
    window->selectContentItemByName("trips");
    EXPECT_TRUE(Commands::run("openDocument"));
    settle();
    EXPECT_EQ(shown(), "hill.jpg sea.jpg");
    // The source list has to follow when a folder is opened in the content view.
    EXPECT_EQ(names(window->selectedCatalogsAndFolders()), "trips");

    window->selectContentItemByName("sea.jpg");
    // Going up selects the folder that was just left, so that opening it again leads back.
    EXPECT_TRUE(Commands::run("goOneLevelUp"));
    settle();
    EXPECT_EQ(title() + ": " + selected(), "Disk: trips");
    // The history keeps the selection along with each place: back gives sea.jpg in trips, and
    // forward gives trips in Disk again.
    QTest::mouseClick(window->windowHandle(), Qt::BackButton);
    settle();
    EXPECT_EQ(title() + ": " + selected(), "trips: sea.jpg");
    clickButton("Forward");
    EXPECT_EQ(title() + ": " + selected(), "Disk: trips");
}

TEST_F(MainWindow, EachRootKeepsItsViewSettings)
{
    const ItemRef disk = addDisk(), other = library->add("Other", {{"a"}});
    show(disk);
    window->selectContentItemByName("sea.txt");
    Commands::run("viewAsList");
    EXPECT_EQ(selected(), "sea.txt");
    EXPECT_TRUE(view().isFirstResponder());
    EXPECT_FALSE(find<CellSizeSlider>()->isVisible());

    show(other);
    // Other has not been shown before and starts with the style that was used last.
    EXPECT_EQ(window->currentViewStyle(), VXViewStyle::List);
    Commands::run("viewAsIcons");
    // Changes both the style and the size for Other while Disk stays a list. Going to Disk and
    // back then shows that neither root has taken over the settings of the other.
    find<CellSizeSlider>()->setValue(find<CellSizeSlider>()->maximum() / 2);
    show(disk);
    EXPECT_TRUE(Commands::state("viewAsList").checked);
    show(other);
    EXPECT_EQ(window->currentViewStyle(), VXViewStyle::Icons);
    EXPECT_EQ(window->rowSize(), 166);
}

TEST_F(MainWindow, SelectionAndFilterSurviveEveryChangeOfStyle)
{
    const ItemRef disk = addDisk();
    show(disk);
    window->selectContentItemByName("sea.txt");
    window->navigationBarController()->findChild<QLineEdit *>()->insert("s");
    settle();
    // The expected names are taken from the window once the filter works, so the loops below check
    // only that a change of style leaves them alone.
    const std::string filtered = shown();
    // Goes through every ordered pair, including a style followed by itself, because what gets
    // lost can depend on the style that is left as well as on the new one.
    for (const ViewStyle &from : viewStyles()) {
        for (const ViewStyle &to : viewStyles()) {
            window->setCurrentViewStyle(from.style);
            settle();
            window->setCurrentViewStyle(to.style);
            settle();
            EXPECT_EQ(shown() + ": " + selected(), filtered + ": sea.txt") << from.command << to.command;
        }
    }
}

TEST_F(MainWindow, LeavesColumnsForTheLastFolderOnlyWhenPeopleChangeTheStyle)
{
    const ItemRef disk = addDisk(), other = library->add("Other", {{"a"}});
    show(other);
    Commands::run("viewAsList");
    show(disk);
    // In columns, selecting a folder shows its content in the next column while Disk remains the
    // root.
    Commands::run("viewAsColumns");
    window->selectContentItemByName("trips");
    settle();
    // Going to another root leaves the columns too, but must not turn trips into a root on the
    // way. Otherwise, going back would lead to trips and not to Disk with trips selected.
    show(other);
    EXPECT_EQ(title() + ": " + shown(), "Other: a");
    EXPECT_EQ(window->currentViewStyle(), VXViewStyle::List);

    Commands::run("goBack");
    settle();
    EXPECT_EQ(title() + ": " + selected(), "Disk: trips");
    // Here people change the style themselves. Icons show one folder only, so the last one, trips,
    // becomes the root, and this counts as a step in the history.
    Commands::run("viewAsIcons");
    settle();
    EXPECT_EQ(title() + ": " + shown(), "trips: hill.jpg sea.jpg");
    EXPECT_EQ(names(window->selectedCatalogsAndFolders()), "trips");
    Commands::run("goBack");
    settle();
    EXPECT_EQ(title() + ": " + selected(), "Disk: trips");
}

TEST_F(MainWindow, ShowsFoundItemsInAListInPlaceOfColumns)
{
    show(addDisk());
    Commands::run("viewAsColumns");
    Commands::run("activateQuickFind");
    type("sea");
    ASSERT_TRUE(eventually([&] { return shown() == "sea.jpg sea.txt"; }));
    // The list only stands in for the columns while found items are shown. The preference keeps
    // the chosen style, and the next ordinary root gets its columns back.
    EXPECT_EQ(window->currentViewStyle(), VXViewStyle::List);
    EXPECT_FALSE(Commands::state("viewAsColumns").enabled);
    EXPECT_EQ(Pref<VXViewStyle>("kMWVS1").get(), VXViewStyle::Columns) << "for the next start";
    show(library->add("Other", {{"a"}}));
    EXPECT_EQ(window->currentViewStyle(), VXViewStyle::Columns);
}

TEST_F(MainWindow, ASearchThatEndsDoesNotInterruptTyping)
{
    show(addDisk());
    Commands::run("activateQuickFind");
    type("sea");
    press(Qt::Key_Return);
    ASSERT_TRUE(eventually([&] { return shown() == "sea.jpg sea.txt"; }));
    // Return has moved the focus to the items, so the field has to be activated again before more
    // is typed.
    Commands::run("activateQuickFind");
    type("2");
    // Posted by hand, to have a search end at the very moment when people are typing. The end of a
    // search may move the focus to the items, but not away from a field in use.
    Notifications::center().post(Notify::SearchDone);
    EXPECT_EQ(window->focusWidget(), find<QuickFindField>());

    auto *field = find<KVTextField>(); // in the inspector, for the first hit
    ASSERT_TRUE(field);
    field->setFocus();
    Notifications::center().post(Notify::SearchDone);
    EXPECT_EQ(window->focusWidget(), field);
}

TEST_F(MainWindow, FollowsWhatHappensToItsRoot)
{
    const ItemRef disk = library->add("Disk", {{"a/b/c.txt"}, {"d.txt"}});
    show(itemAt(disk, "a/b"));
    ASSERT_EQ(itemAt(disk, "a/b")->renameTo("e", false), 0);
    // Read without settle(), so the title has to follow the new name at once.
    EXPECT_EQ(title(), "e");

    // Only the end of an update is announced, with no CatalogWillUpdate before it. The window then
    // goes from the folder to the top of its catalog.
    announce(Notify::CatalogUpdated, disk->token());
    settle();
    EXPECT_EQ(title() + ": " + shown(), "Disk: a d.txt");

    show(itemAt(disk, "a/e"));
    window->selectContentItemByName("c.txt");
    view().makeFirstResponder();
    // Return opens the selected name for editing. While that lasts, the same announcement must not
    // take the folder away.
    press(Qt::Key_Return);
    announce(Notify::CatalogUpdated, disk->token());
    settle();
    EXPECT_EQ(title() + ": " + shown(), "e: c.txt") << "while people type a name there";
    press(Qt::Key_Escape);

    // Deletes the folder above the root and not the root itself. The window has to notice that its
    // root is gone as well, and become empty.
    ASSERT_EQ(dbDeleteCatalogItem(disk->itemID(), itemAt(disk, "a")->itemSubID()), 0);
    EXPECT_EQ(title() + shown(), "");

    show(disk);
    Notifications::center().post(Notify::DatabaseCleared);
    EXPECT_EQ(title() + shown(), "");
}

TEST_F(MainWindow, KeepsTheSelectionWhenAnotherComputerUpdatesACatalog)
{
    const ItemRef disk = library->add("Disk", {{"b.txt", 1}, {"c.txt", 2}, {"in/d.txt", 3}, {"in/e.txt", 4}});
    // Updates the catalog with content in which other items stand before the selected one. For
    // e.txt in the folder "in", there is a new ae.txt at the top and a second in/e.txt, with the
    // number 8 where the old one has 4. The selection must still be a single e.txt.
    const auto expectSame = [&](const ItemRef &root, const QString &item, const char *expected) {
        show(root);
        window->selectContentItemByName(item);
        settle();
        updateElsewhere(disk,
            sampleItems({{"a" + item, 9}, {"b.txt", 1}, {"c.txt", 2}, {"in/" + item, 8}, {"in/d.txt", 3},
                {"in/e.txt", 4}}));
        settle();
        EXPECT_EQ(title() + ": " + selected(), expected);
    };
    expectSame(VextalItem::itemWithCatalogFolder(0), "Disk", "Catalogs: Disk");
    expectSame(disk, "c.txt", "Disk: c.txt");
    // The folder is looked up only now, after two updates, so that it's taken from the current
    // content of the catalog.
    expectSame(itemAt(disk, "in"), "e.txt", "in: e.txt");
}

TEST_F(MainWindow, AnUpdateClosesNoFoldersInTheList)
{
    const ItemRef disk = library->add("Disk", {{"a/1.txt"}, {"b/c/2.txt"}, {"d/3.txt"}});
    window->setCurrentViewStyle(VXViewStyle::List);
    // The Right key opens the selected folder in the list. It needs the focus in the view, which
    // selecting an item by name may not give.
    const auto open = [this](const char *folder) {
        window->selectContentItemByName(folder);
        view().makeFirstResponder();
        press(Qt::Key_Right);
    };
    show(disk);
    open("b");
    open("c");
    window->selectContentItemByName("2.txt");
    // The new folder 0 comes before all others and shifts them. The names shown afterwards prove
    // that b and c are still open, since 2.txt is among them, and that a, d and 0 are closed.
    updateElsewhere(disk, sampleItems({{"0/0.txt"}, {"a/1.txt"}, {"b/c/2.txt"}, {"d/3.txt"}}));
    settle();
    EXPECT_EQ(shown() + ": " + selected(), "0 a b c 2.txt d: 2.txt");

    // The same again one level higher, where the catalog itself is one of the open folders. This
    // update takes the folder 0 away again.
    show(VextalItem::itemWithCatalogFolder(0));
    for (const char *folder : {"Disk", "b", "c"})
        open(folder);
    window->selectContentItemByName("2.txt");
    updateElsewhere(disk, sampleItems({{"a/1.txt"}, {"b/c/2.txt"}, {"d/3.txt"}}));
    settle();
    EXPECT_EQ(shown() + ": " + selected(), "Disk a b c 2.txt d: 2.txt");
}

TEST_F(MainWindow, StaysInItsFolderWhenTwoCatalogsAreUpdatedAtOnce)
{
    const ItemRef disk = library->add("Disk", {{"a.txt"}, {"in/b.txt"}});
    const ItemRef other = library->add("Other", {{"c.txt"}});
    show(itemAt(disk, "in"));
    window->selectContentItemByName("b.txt");
    settle();
    find<KVTextField>("Comment")->setFocus();
    // The update of Disk begins here but ends only after Other has been through a complete one.
    // What the window remembers about its place in Disk has to outlast the events of the other
    // catalog.
    announce(Notify::CatalogWillUpdate, disk->token());
    updateElsewhere(other, sampleItems({{"0.txt"}, {"c.txt"}}));
    settle();
    NewCatalog fresh;
    // With 0.txt added in front, the content isn't the same as before, so the folder and its file
    // have to be found again.
    fresh.data = sampleItems({{"0.txt"}, {"a.txt"}, {"in/b.txt"}});
    fresh.block.mNumberOfFolders = 1;
    ASSERT_EQ(lsDoAnUpdate(std::move(fresh), disk->itemID()), 0);
    announce(Notify::CatalogUpdated, disk->token());
    settle();
    EXPECT_EQ(title() + ": " + selected(), "in: b.txt");
}

TEST_F(MainWindow, TakesACatalogFileThatPeopleDropOnAPhoto)
{
    const ItemRef disk = addDisk();
    const QTemporaryDir elsewhere;
    const QString copy = elsewhere.filePath("Disk.tavrolind7"); // the library has it, so it's only shown
    ASSERT_TRUE(QFile::copy(lsGetCatalogPath(disk->itemID()), copy));
    QMimeData file;
    file.setUrls({QUrl::fromLocalFile(copy)});
    // Sends the events straight to the widget in the middle of the window, with the position
    // converted to that widget's coordinates. The drag offers both copying and moving, so the
    // window has a choice to make.
    const auto dropOnItem = [&] {
        const QPoint center = window->rect().center();
        QWidget *target = window->childAt(center);
        const QPoint place = target->mapFrom(window.get(), center);
        QDragEnterEvent enter(place, Qt::CopyAction | Qt::MoveAction, &file, Qt::LeftButton, {});
        QApplication::sendEvent(target, &enter);
        QDropEvent drop(place, Qt::CopyAction | Qt::MoveAction, &file, Qt::LeftButton, {});
        QApplication::sendEvent(target, &drop);
        EXPECT_EQ(drop.dropAction(), Qt::CopyAction); // or else the other program would delete its file
        return eventually([&] { return title() == "Disk"; });
    };
    show(itemAt(disk, "trips"));
    EXPECT_TRUE(dropOnItem());
    // Found items are shown in place of a folder's, and a drop has to work on these too.
    window->mainWindowSearchForString("sea", true, true, true, 0);
    ASSERT_TRUE(eventually([&] { return shown() == "sea.jpg sea.txt"; }));
    EXPECT_TRUE(dropOnItem());
}

TEST_F(MainWindow, OnlyFilesAreSentByMail)
{
    const ItemRef shelf = library->addFolder("Shelf");
    library->addFolder("Box", shelf);
    show(shelf);
    window->selectContentItemByName("Box");
    // Makes sure that something is selected, or else the command could be disabled just for want
    // of a selection.
    EXPECT_EQ(selected(), "Box");
    EXPECT_FALSE(Commands::state("sharingServiceCalled").enabled);
}

TEST_F(MainWindow, DeletingKeepsThePlace)
{
    show(library->add("Disk", {{"a"}, {"b"}, {"c"}, {"d"}}));
    bool agrees = false;
    // Stands in for the person who answers the alert: 1001 agrees to the deletion and 1000
    // refuses. It refers to the variable, so setting agrees later changes the answers from then
    // on.
    const Installed<AlertAnswers> answers([&](const Alert &) { return agrees ? 1001 : 1000; });
    window->selectContentItemByName("b");
    EXPECT_TRUE(Commands::run("delete"));
    EXPECT_EQ(shown() + ": " + selected(), "a b c d: b");
    agrees = true;
    EXPECT_TRUE(Commands::run("delete"));
    // The item after the deleted one is selected, so people can go on from the same place: b gives
    // way to c, and later c to d.
    EXPECT_EQ(shown() + ": " + selected(), "a c d: c");
    QMenu menu;
    // The context menu and the Delete key may finish later than the command does, so their results
    // are awaited.
    hub().prepareContextMenu(&menu, window->contentSelection(), window.get());
    menu.findChild<QAction *>("delete")->trigger();
    EXPECT_TRUE(eventually([&] { return shown() + ": " + selected() == "a d: d"; }));
    window->selectContentItemByName("a");
    press(Qt::Key_Delete);
    EXPECT_TRUE(eventually([&] { return shown() + ": " + selected() == "d: d"; }));
}

TEST_F(MainWindow, ComesBackAsItWasLeft)
{
    show(addDisk());
    Commands::run("viewAsList");
    window->selectContentItemByName("sea.txt");
    window->setGeometry(40, 50, 700, 500); // too narrow for the library
    settle();
    EXPECT_FALSE(find<WindowPanes>()->isShown(WindowPanes::Library));
    window->resize(500, 500); // and now too narrow for the inspector
    settle();
    EXPECT_FALSE(find<WindowPanes>()->isShown(WindowPanes::Inspector));
    // The inspector is hidden for want of room and not because people asked for it, so the
    // preference still has to say that it's shown.
    EXPECT_TRUE(VXPrefsManager::singleton().prefGetBOOL("mainWindowInspectorState"));
    window->resize(700, 500);
    // This time it is a choice, made while there is room for the inspector, and the next window
    // has to respect it.
    window->showHideInspector(false);
    Notifications::center().post(Notify::Quitting);
    window.reset();
    library->quit();

    // The window opens before the library does, so there is nothing to select yet. It has to
    // remember the selection until the catalogs are there.
    openWindow();
    library->open();
    ASSERT_TRUE(eventually([&] { return selected() == "sea.txt"; }));
    EXPECT_EQ(window->size(), QSize(700, 500));
    EXPECT_EQ(window->currentViewStyle(), VXViewStyle::List);
    EXPECT_FALSE(find<WindowPanes>()->isShown(WindowPanes::Inspector));
}

TEST_F(MainWindow, SelectsAgainWhatWasSelectedInADeeperColumn)
{
    const ItemRef disk = addDisk();
    show(disk);
    window->setCurrentViewStyle(VXViewStyle::Columns);
    // The file is one level below the root, so its column has to be opened again before it can be
    // selected.
    window->selectItems({itemAt(disk, "trips/sea.jpg")});
    ASSERT_EQ(selected(), "sea.jpg");
    Notifications::center().post(Notify::Quitting);
    window.reset();
    library->quit();

    openWindow();
    library->open();
    EXPECT_TRUE(eventually([&] { return selected() == "sea.jpg"; }));
}

TEST_F(MainWindow, FitsAScreenThatIsSmallerThanTheLast)
{
    const QRect screen = window->screen()->availableGeometry();
    // Taller than the screen by 80, so the frame that closing the window saves can't be used as it
    // is.
    window->resize(screen.width() - 50, screen.height() + 80);
    window->close();
    EXPECT_TRUE(screen.contains(VXMainWindowController().geometry()));

    // Now as if that screen had been 1920 pixels wide, which stands in byte 46.
    const Pref<QString> frame{"mainWindowFrame"};
    // The text has two hexadecimal digits for each byte, so byte 46 starts at character 92, and
    // eight digits cover four bytes. 780 in hexadecimal is 7 × 256 + 128 = 1920.
    frame.set(frame.get().replace(2 * 46, 8, "00000780"));
    EXPECT_TRUE(screen.contains(VXMainWindowController().geometry()));
}

TEST_F(MainWindow, FindsAsPeopleTypeAndKeepsTheFocusInTheField)
{
    show(addDisk());
    Commands::run("activateQuickFind");
    type("sea");
    ASSERT_TRUE(eventually([&] { return shown() == "sea.jpg sea.txt"; }));
    // The text is now "sea jpg". An item has to match both words, so sea.txt drops out.
    type(" jpg");
    ASSERT_TRUE(eventually([&] { return shown() == "sea.jpg"; }));
    EXPECT_TRUE(find<QuickFindField>()->hasFocus());

    // Return ends the typing: the focus goes to the items and the first one gets selected.
    press(Qt::Key_Return);
    ASSERT_TRUE(eventually([&] { return view().isFirstResponder(); }));
    EXPECT_EQ(selected(), "sea.jpg");
    EXPECT_TRUE(Commands::run("showItemInCatalog"));
    settle();
    EXPECT_EQ(title() + ": " + selected(), "trips: sea.jpg");

    // The first step leads from trips to the found items and the second to Disk. It would take
    // more steps if each search had its own place.
    Commands::run("goBack");
    Commands::run("goBack");
    EXPECT_EQ(title(), "Disk") << "three searches are one place in the history";
}

TEST_F(MainWindow, SearchesTheChosenKindInTheChosenCatalogs)
{
    const ItemRef other = library->add("Other", {{"seaside.jpg"}, {"seaside.mp3"}});
    show(addDisk());
    // With useOptions, the kind and the catalogs come from the preferences and the kind passed
    // here has no effect. Without it, the passed kind counts and all catalogs are searched.
    const auto found = [&](bool useOptions, QuickFindKind kind = QuickFindKind::Everything) {
        window->mainWindowSearchForString("sea", true, true, useOptions, int(kind));
        EXPECT_TRUE(eventually([] { return !findIsRunning(); }));
        return shown();
    };
    VXPrefsManager::singleton().prefSetNumber(int(QuickFindKind::Photos), "qfFindType");
    // Both catalogs are searched, but sea.txt and seaside.mp3 are no photos.
    EXPECT_EQ(found(true), "sea.jpg seaside.jpg");
    VXPrefsManager::singleton().prefSetNumber(13101, "qfCatSel");
    EXPECT_EQ(found(true), "sea.jpg");
    // Finds a song in Other, although the preferences still ask for photos and leave Other out.
    EXPECT_EQ(found(false, QuickFindKind::Songs), "seaside.mp3");

    // The search with options depends on what is selected in the source list. With nothing
    // selected there, it finds nothing, and the message gives that as the reason.
    window->sourceList()->selectNone();
    EXPECT_EQ(found(true), "");
    EXPECT_EQ(emptyState(), "No catalogs are selected.");
}
