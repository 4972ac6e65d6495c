#include "browser/navigation/navigationbar.h"
#include "browser/views/iconviewcontroller.h"
#include "browser/views/rowviewcontroller.h"
#include "catalog/changes/itemchange.h"
#include "catalog/entries/itemedits.h"
#include "catalog/fixtures/samplelibrary.h"
#include "catalog/storage/cataloglist.h"
#include "controls/commands/itemmimedata.h"
#include "controls/iconview/iconview.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/formats/jpegdata.h"
#include "core/preferences/preferences.h"
#include "core/values/dates.h"
#include "search/found/founditems.h"
#include "standinwindow.h"

#include <QApplication>
#include <QLineEdit>
#include <QTest>
#include <gtest/gtest.h>

namespace {

// One color fills the whole picture, so a single pixel tells which thumbnail is drawn.
QByteArray plainThumbnail(const QColor &color)
{
    QImage image(90, 60, QImage::Format_RGB32);
    image.fill(color);
    return jpegData(image, 0.5);
}

// "p10.jpg" to "p69.jpg" with green thumbnails, followed by the folder "z.dir"; four in a row.
struct IconView : testing::Test {
    // Root and navigation bar are set before the controller is loaded into the window. Activation
    // is awaited because typed keys and the focus depend on an active window.
    IconView()
    {
        window.root = disk;
        window.navBar = new VXNavigationBarController(&window, &window);
        window.navBar->hide();
        window.load(icons);
        window.show();
        window.activateWindow();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&window));
        icons.makeFirstResponder();
        settle();
    }
    // The controller is declared after the window and so destroyed before it; the window must let
    // go of its pointer first.
    ~IconView() override
    {
        icons.unloadVXView();
        window.view = nullptr;
    }

    // Runs as the initializer of disk, so it may use just library, which is declared earlier, and
    // none of the members that follow.
    ItemRef makeDisk() const
    {
        std::vector<SampleFile> files = {{"z.dir/inside.txt"}};
        for (int number = 10; number < 70; ++number)
            files.push_back({QString("p%1.jpg").arg(number)});
        const ItemRef made = library.add("Disk", files, {}, [&](NewCatalog &catalog) {
            catalog.blocks = BLOBWriterRef::dbBlockStoreOpen(library.path(), true);
            for (quint32 id = 3; id <= catalog.data.count(); ++id)
                catalog.blocks->dbBlockStoreAddBlock(id, BlockType::Thumbnail, plainThumbnail(Qt::green));
        });
        // Starts at 1 because the first entry is the text file in the folder; the flag is set on
        // the sixty photos.
        for (size_t photo = 1; photo < files.size(); ++photo)
            storeFlags(itemAt(made, files[photo].path), ItemFlag::HasBlocks);
        return made;
    }
    // Handling one event can queue another, so a single turn might leave work undone.
    static void settle()
    {
        for (int turn = 0; turn < 3; ++turn)
            QApplication::processEvents();
    }

    QSRIconView &grid() const { return *static_cast<QSRIconView *>(icons.actualView()); }
    // Stores the key before the new navigation bar is built, so that the bar can start with it.
    // The exchange puts the new bar in place before the old one is deleted, so window.navBar never
    // points to a deleted bar.
    void sortBy(int key)
    {
        UserDefaults::standard().set("sortPopupidx", key);
        delete std::exchange(window.navBar, new VXNavigationBarController(&window, &window));
        window.navBar->hide();
        icons.updateSortOrder();
    }
    // Empty if no item has this name any more, which the tests use to check renaming.
    ItemRef item(const QString &name) const { return itemAt(disk, name); }
    int indexOf(const QString &name) const { return icons.indexOfTavrolindItem(item(name)); }
    // Measured on the screen, with scrolling taken into account: it stays equal just if the item
    // does not move before the user's eyes, whatever its index becomes.
    int topOf(const QString &name) const { return grid().rectForItemAtIndex(indexOf(name)).y(); }
    std::string selected() const { return namesOf(icons.getSelection()).join(' ').toStdString(); }
    void addFile(const QString &name) const { ASSERT_EQ(dbCatItemAddItem(disk->itemID(), 0, {name}), 0); }
    // Reads the pixel in the middle of the picture from what is really drawn, so it also notices a
    // thumbnail that was loaded but never painted.
    QColor colorOf(int index) const
    {
        const QRect picture = grid().metrics().pictureRect(grid().rectForItemAtIndex(index));
        return grid().viewport()->grab().toImage().pixelColor(picture.center());
    }

    SampleLibrary library;
    const ItemRef disk = makeDisk();
    StandInWindow window;
    VXNewIconViewController icons;
};

TEST_F(IconView, BeginsAtTheTopWithTheFirstItemSelected)
{
    // Moves selection and scroll position away from the start, so that the reload has something to
    // reset.
    icons.selectItemByName("p60.jpg");
    grid().scrollBy(7);
    icons.reloadData();
    EXPECT_EQ(icons.numItemsInView(), 61);
    EXPECT_EQ(selected(), "p10.jpg");
    EXPECT_EQ(grid().gridLayout().offset, 0);
}

TEST_F(IconView, ThumbnailsArriveAndFollowTheirItem)
{
    // JPEG compression shifts colors a little, so the test sets limits instead of asking for the
    // exact green.
    EXPECT_TRUE(QTest::qWaitFor([&] { return colorOf(5).green() > 240 && colorOf(5).red() < 20; }));
    const ItemRef changed = icons.tavrolindItemAtIndex(5);
    ASSERT_EQ(dbUpdateCatItemBLOB(
                  disk->itemID(), changed->itemSubID(), BlockType::Thumbnail, plainThumbnail(Qt::black)),
        0);
    // The black picture is stored before the notice goes out, so whoever reacts to it reads the
    // new one.
    Notifications::center().post(Notify::CatalogDataChanged, changed->token());
    EXPECT_TRUE(QTest::qWaitFor([&] { return colorOf(5).value() < 20; }));
}

TEST_F(IconView, NeitherSelectionNorPlaceJumpWhenItemsChange)
{
    icons.selectItems({item("p12.jpg"), item("p40.jpg")});
    icons.scrollItemAtIndexToTop(indexOf("p38.jpg"));
    // Leaves the grid between two rows, so that restoring the position by whole rows would be
    // noticed.
    grid().scrollBy(33);
    const int place = topOf("p38.jpg");
    const auto remove = [&](const QString &name) {
        EXPECT_EQ(dbDeleteCatalogItem(disk->itemID(), item(name)->itemSubID()), 0);
    };
    // The steps build on one another, so each count includes the changes before it. After each,
    // the same two photos must be selected and p38.jpg must not have moved.
    const struct {
        const char *what;
        std::function<void()> change;
        int count;
    } steps[] = {
        {"added",
            [&] {
                // Five names that sort before the photos shift them by one row and one column, so
                // keeping the old scroll offset would not be enough.
                for (const char *name : {"a", "b", "c", "d", "e"})
                    addFile(name);
            },
            66},
        {"renamed", [&] { EXPECT_EQ(item("p11.jpg")->renameTo("q.jpg", false), 0); }, 66},
        {"deleted", [&] { remove("p13.jpg"); }, 65},
        {"moved",
            [&] {
                // To this view a move into the folder is a removal, as it shows just the top level
                // of the disk.
                EXPECT_EQ(dbMoveCatItemToNewFolder(
                              disk->itemID(), item("p14.jpg")->itemSubID(), item("z.dir")->itemSubID()),
                    0);
            },
            64},
        {"labeled", [&] { EXPECT_EQ(item("p38.jpg")->setLabelIndex(2), 0); }, 64},
        {"in bulk",
            [&] {
                // Encloses ten deletions in the notices for a bulk change; the view is checked
                // once, after the last notice.
                Notifications::center().post(Notify::StopUpdates);
                for (int number = 20; number < 30; ++number)
                    remove(QString("p%1.jpg").arg(number));
                Notifications::center().post(Notify::BulkChangeDone);
            },
            54},
    };
    for (const auto &[what, change, count] : steps) {
        change();
        settle();
        EXPECT_EQ(icons.numItemsInView(), count) << what;
        EXPECT_EQ(selected(), "p12.jpg p40.jpg") << what;
        EXPECT_EQ(topOf("p38.jpg"), place) << what;
    }
    // Before it come the five added names and 47 photos: sixty without p11, p13, p14 and p20 to
    // p29.
    EXPECT_EQ(indexOf("q.jpg"), 52);

    // Unlike the steps above, the next deletion hits a selected item, so the selection does change
    // and the window must hear of it exactly once.
    window.selectionReports = 0;
    remove("p40.jpg");
    settle();
    EXPECT_EQ(selected(), "p12.jpg");
    EXPECT_EQ(window.selectionReports, 1);
}

TEST_F(IconView, AnEmptySelectionStaysEmpty)
{
    // Nothing is selected from here on. Neither a new file nor a renewed filter may fall back to
    // selecting the first item, as a reload does.
    grid().deselectAll();
    addFile("a");
    icons.displayFilterValuesChanged();
    settle();
    EXPECT_EQ(selected(), "");
}

TEST_F(IconView, RenamingAffectsTheRightItemWhateverHappensMeanwhile)
{
    icons.selectItemByName("p11.jpg");
    QTest::keyClick(&grid(), Qt::Key_Return);
    // Replaces the name but not its suffix, so the result is q.jpg.
    QTest::keyClicks(window.focusWidget(), "q");
    // "a" and later "b" sort first and push p11.jpg from index 1 to 3. An edit tied to the index
    // would rename "b" instead.
    addFile("a");
    Notifications::center().post(Notify::StopUpdates);
    addFile("b");
    Notifications::center().post(Notify::BulkChangeDone);
    QTest::keyClick(window.focusWidget(), Qt::Key_Return);
    settle();
    EXPECT_FALSE(item("p11.jpg"));
    EXPECT_EQ(selected(), "q.jpg");
    // The new name sorts behind the remaining photos, so the view has to scroll after the item.
    EXPECT_TRUE(grid().visibleItems().contains(indexOf("q.jpg")));

    QTest::keyClick(&grid(), Qt::Key_Return);
    QTest::keyClicks(window.focusWidget(), "lost");
    // The item vanishes during the edit. Editing must end at once, without waiting for events, and
    // the typed name must reach no other item.
    EXPECT_EQ(dbDeleteCatalogItem(disk->itemID(), item("q.jpg")->itemSubID()), 0);
    EXPECT_FALSE(grid().weAreEditing());
    EXPECT_FALSE(item("lost.jpg"));

    icons.selectItemByName("p12.jpg");
    QTest::keyClick(&grid(), Qt::Key_Return);
    QTest::keyClicks(window.focusWidget(), "other");
    // The catalog is reported as updated and the items are reloaded, but p12.jpg still exists, so
    // the edit goes on and can be completed.
    Notifications::center().post(Notify::CatalogUpdated, disk->token());
    icons.reloadChildren();
    settle();
    EXPECT_TRUE(grid().weAreEditing());
    QTest::keyClick(window.focusWidget(), Qt::Key_Return);
    EXPECT_TRUE(item("other.jpg"));
}

TEST_F(IconView, SortingAndFilteringKeepTheSelection)
{
    icons.selectItems({item("p41.jpg"), item("z.dir")});
    EXPECT_EQ(selected(), "p41.jpg z.dir");
    // Takes effect at once, with no events in between. The names appear in the order of the view,
    // so the folder now comes first.
    VXPrefsManager::singleton().prefSetBOOL(true, "sortFoldersTogether");
    EXPECT_EQ(selected(), "z.dir p41.jpg");
    EXPECT_TRUE(grid().visibleItems().contains(indexOf("p41.jpg")));

    window.navBar->findChild<QLineEdit *>()->insert("p4");
    // Ten names contain "p4", from p40.jpg to p49.jpg.
    EXPECT_TRUE(QTest::qWaitFor([&] { return icons.numItemsInView() == 10; }));
    EXPECT_EQ(icons.numUnfilteredItems(), 61);
    // z.dir is filtered out and thereby leaves the selection.
    EXPECT_EQ(selected(), "p41.jpg");
    icons.invertSelection();
    EXPECT_EQ(icons.numSelected(), 9);

    window.navBar->resetDisplayFilter();
    EXPECT_TRUE(QTest::qWaitFor([&] { return icons.numItemsInView() == 61; }));
    // Without the filter the nine photos stay selected, and z.dir does not return to the
    // selection.
    EXPECT_EQ(icons.numSelected(), 9);
    EXPECT_TRUE(grid().visibleItems().contains(indexOf("p40.jpg")));
}

// People press a digit, then an arrow key, and so on.
TEST_F(IconView, RatedPhotosStayInPlaceUntilTheyAreSortedAgain)
{
    constexpr int byRating = 6;
    sortBy(byRating);
    const int before = indexOf("p12.jpg");
    ItemChange change;
    change.rating = 5;
    ASSERT_EQ(changeItem(*item("p12.jpg"), change, ChangeWhere::CatalogOnly), 0);
    settle();
    // The rating is stored, but the photo keeps its index; otherwise the next arrow key would
    // start from another place.
    EXPECT_EQ(indexOf("p12.jpg"), before);
    icons.updateSortOrder();
    // The one rated item comes last, behind even the folder.
    EXPECT_EQ(indexOf("p12.jpg"), icons.numItemsInView() - 1);
}

TEST_F(IconView, APhotoWithAnotherCaptureDateStaysInSight)
{
    constexpr int byCaptureDate = 9;
    sortBy(byCaptureDate);
    icons.selectItemByName("p12.jpg");
    const int before = indexOf("p12.jpg");

    ItemChange change;
    change.captureDate = civilDateTime(2020, 1, 2, 3, 4, 5);
    ASSERT_EQ(changeItem(*item("p12.jpg"), change, ChangeWhere::CatalogOnly), 0);
    settle();
    // In contrast to a rating, a new date moves the photo at once. It leaps more than 40 places,
    // so it can be visible afterwards just if the view follows it.
    EXPECT_GT(std::abs(indexOf("p12.jpg") - before), 40);
    EXPECT_TRUE(grid().visibleItems().contains(indexOf("p12.jpg")));
}

TEST_F(IconView, SelectingAListReplacesTheSelectionAndIsReportedOnce)
{
    window.selectionReports = 0;
    // An empty list leaves the selection as it was and adds no report to the count checked below.
    icons.selectItems({});
    EXPECT_EQ(selected(), "p10.jpg");
    // inside.txt is not in this view and is passed over. The names come back in the order of the
    // view, not of the list.
    icons.selectItems({item("p60.jpg"), item("z.dir/inside.txt"), item("p20.jpg")});
    settle();
    EXPECT_EQ(selected(), "p20.jpg p60.jpg");
    EXPECT_TRUE(grid().visibleItems().contains(indexOf("p60.jpg")));
    EXPECT_EQ(window.selectionReports, 1);
    // A list with items of which none is shown here does clear the selection, unlike the empty
    // list above.
    icons.selectItems({item("z.dir/inside.txt")});
    EXPECT_EQ(selected(), "");
}

TEST_F(IconView, KeysReachTheWindow)
{
    // Letters typed in a row form the beginning of a name, and case does not matter.
    QTest::keyClicks(&grid(), "P3");
    EXPECT_EQ(selected(), "p30.jpg");
    // Leaves the selection alone but ends the word typed so far; otherwise "q" would be added to
    // "P3".
    QTest::keyClick(&grid(), Qt::Key_Home);
    QTest::keyClicks(&grid(), "q");
    EXPECT_EQ(selected(), "p30.jpg") << "no name begins with this";
    QTest::keyClick(&grid(), Qt::Key_Home);
    QTest::keyClicks(&grid(), "z");
    QTest::keyClick(&grid(), Qt::Key_Down, Qt::ControlModifier);
    EXPECT_EQ(namesOf(window.opened), QStringList("z.dir"));
    QTest::keyClick(&grid(), Qt::Key_Plus, Qt::AltModifier);
    EXPECT_EQ(window.cellSize, 210);
}

TEST_F(IconView, NamesAndAnnotationsFollowThePreferences)
{
    MVXIconViewDataSourceProtocol &source = grid().dataSource();
    VXPrefsManager &preferences = VXPrefsManager::singleton();
    preferences.prefSetBOOL(false, "showFilenameSuffix");
    EXPECT_EQ(source.nameOfItemAtIndex(0), "p10");
    // What follows the dot in the name of a folder is no suffix and must stay.
    EXPECT_EQ(source.nameOfItemAtIndex(60), "z.dir");
    initFoundItemsEngine();
    // A catalog name with a dot is kept whole as well, even when listed among found items.
    fdAddOneCatalog(library.add("Backup 2.5", {})->itemID());
    EXPECT_EQ(listedNameOf(*VextalItem::itemWithFoundSet(0)->subNodeAtIndex(0)), "Backup 2.5");
    disposeFoundItemsEngine();
    EXPECT_EQ(grid().metrics().annotationLines, QList<int>{1});
    EXPECT_EQ(source.annotationOfItemAtIndex(60, 1), item("z.dir")->objectInfoString());

    // Defines a single field, so CUST-1 below has a name behind it and CUST-2 has none.
    ASSERT_EQ(library.database->setAnnotationFieldNames({"Client"}), 0);
    EXPECT_EQ(item("p10.jpg")->setComment("the first"), 0);
    preferences.setString("", "mfivsel751");
    preferences.setString("CUST-2", "msecvsel751");
    preferences.setString("comment", "mthrdvsel751");
    preferences.setString("CUST-1", "mthrdvsel4");
    preferences.prefSetNumber(3, "annNumLines3");
    preferences.prefSetNumber(7, "annNumLines4");
    Notifications::center().post(Notify::IconViewSettingsChanged);
    // The blank choice and CUST-2 take no lines. The comment gets the 3 lines set for it, while
    // CUST-1 gets 1 although 7 are stored.
    EXPECT_EQ(grid().metrics().annotationLines, QList<int>({3, 1}));
    // Annotations are counted from 1 among those that are left, so the comment comes first
    // although it was the third choice.
    EXPECT_EQ(source.annotationOfItemAtIndex(0, 1), "the first");
}

TEST_F(IconView, CatalogsCanBeDroppedOnFoldersButNotOnEachOther)
{
    const ItemRef shelf = library.addFolder("Shelf"), other = library.add("Other", {{"file"}});
    // The new root lists the catalogs themselves: Disk, Shelf and Other.
    window.setNewRootItem(VextalItem::itemWithCatalogFolder(0));
    ItemMimeData dragged({disk});
    const QDropEvent event({}, Qt::CopyAction | Qt::MoveAction, &dragged, Qt::LeftButton, {});
    // Passed by pointer, so the check may alter it; that is why it is set anew before the second
    // call.
    int target = icons.indexOfTavrolindItem(other);
    EXPECT_EQ(grid().dataSource().validateDrop(event, &target), Qt::IgnoreAction);
    target = icons.indexOfTavrolindItem(shelf);
    EXPECT_NE(grid().dataSource().validateDrop(event, &target), Qt::IgnoreAction);
    EXPECT_TRUE(grid().dataSource().acceptDrop(event, target));
    // Three entries become two, because Disk now lies inside Shelf.
    EXPECT_TRUE(QTest::qWaitFor([&] { return icons.numItemsInView() == 2; }));
    EXPECT_EQ(disk->parentToken(), shelf->token());
}

TEST_F(IconView, AFolderFromOutsideGoesToTheViewOrIsLeftToTheWindow)
{
    const QTemporaryDir folder;
    QMimeData dragged;
    dragged.setUrls({QUrl::fromLocalFile(folder.path())});
    // Plays a short drag over the first item. Enter and move must get the same answer, and the
    // leave event ends the drag so that the next call starts afresh.
    const auto isTakenAtFirstItem = [&] {
        const QPoint at = grid().rectForItemAtIndex(0).center();
        QDragEnterEvent enter(at, Qt::CopyAction, &dragged, Qt::LeftButton, {});
        QDragMoveEvent move(at, Qt::CopyAction, &dragged, Qt::LeftButton, {});
        QDragLeaveEvent leave;
        for (QEvent *event : std::initializer_list<QEvent *>{&enter, &move, &leave})
            QCoreApplication::sendEvent(grid().viewport(), event);
        EXPECT_EQ(enter.isAccepted(), move.isAccepted());
        return enter.isAccepted();
    };
    // Inside a catalog the view must decline the folder, even with the pointer over an item.
    window.setNewRootItem(item("z.dir"));
    EXPECT_FALSE(isTakenAtFirstItem());
    // In the list of catalogs the same drag is accepted by the view itself.
    window.setNewRootItem(VextalItem::itemWithCatalogFolder(0));
    EXPECT_TRUE(isTakenAtFirstItem());
}
}
