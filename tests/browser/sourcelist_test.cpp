#include "browser/sourcelist/sourceviewcontroller.h"
#include "catalog/database/catalogupdate.h"
#include "catalog/fixtures/samplelibrary.h"
#include "catalog/fixtures/standins.h"
#include "catalog/library/catalogactions.h"
#include "catalog/library/catalogdata.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/library/folderactions.h"
#include "controls/lists/inlineeditor.h"
#include "controls/lists/outlineview.h"
#include "controls/lists/sourcecell.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "core/preferences/preferences.h"
#include "standinwindow.h"
#include "support/alertanswers.h"

#include <QAbstractItemModelTester>
#include <QApplication>
#include <QDir>
#include <QMimeData>
#include <QTest>
#include <gtest/gtest.h>

namespace {
// Takes the place of the window around the list and keeps the forced flag of each selection report
// in order, so tests can check both how often and how the list reported.
struct LibraryWindow : StandInWindow {
    ItemRef rootSourceItem() override { return source; }
    void sourceSelectionHasChanged(bool forced) override { reports << forced; }
    void sourceViewItemDoubleClicked(const ItemRef &item) override { opened = {item}; }

    const ItemRef source = VextalItem::itemCreateMetaItem(ItemClass::SourceListRoot);
    QList<bool> reports;
};

void post(const Notification<> &name)
{
    Notifications::center().post(name);
}

// Only the token is sent, so whoever listens has to find the item by it.
void post(const Notification<pmrToken> &name, const ItemRef &item)
{
    Notifications::center().post(name, item->token());
}

class SourceList : public testing::Test {
protected:
    SourceList()
    {
        list.setCanEdit(true);
        list.setShowFoldersInCatalogs(true);
        window.load(list);
        window.show();
        // The view exists only after the list has been loaded into the window, so this pointer
        // can't be set earlier.
        outline = static_cast<KVOutlineView *>(list.actualView());
        RunLoop::runFor(0.01);
        // Drops reports made while the list was being set up, so that tests count only their own.
        window.reports.clear();
    }
    // The view is unloaded while the window and the library still exist, as members are destroyed
    // only after this body.
    ~SourceList() override { list.unloadVXView(); }

    // The rows below the library, with a dot for each level and a star after selected ones.
    std::string rows() const
    {
        QStringList names;
        // Row 0 is the library itself, so the names start at row 1.
        for (int row = 1; row < outline->numberOfRows(); ++row) {
            const QModelIndex index = outline->indexAtRow(row);
            // The rows directly below the library are indented by two steps and get no dot. A row
            // at four steps, such as "..inner", gets 4 - 2 = 2 dots.
            names << QString(outline->indentationOf(index) / outline->indentation() - 2, '.')
                    + index.data().toString() + (outline->selectedRows().contains(row) ? "*" : "");
        }
        return names.join(' ').toStdString();
    }
    int catalogCount() const { return outline->indexAtRow(0).data(KVSourceTableCellView::BadgeRole).toInt(); }
    // Gives the middle of the item's row in the coordinates of the viewport, where the mouse and
    // drop events go. The item has to be listed.
    QPoint placeOf(const ItemRef &item) const
    {
        return outline->visualRect(outline->indexAtRow(outline->rowForVextalItem(*item))).center();
    }
    void click(const ItemRef &item, Qt::KeyboardModifiers modifiers = {}) const
    {
        QTest::mouseClick(outline->viewport(), Qt::LeftButton, modifiers, placeOf(item));
    }
    // Enters and drops in one go, as a real drag would, then gives the list time to move its rows.
    // The result tells whether the drop was accepted.
    bool drop(const QMimeData &data, const QPoint &place) const
    {
        const Qt::DropActions actions = Qt::CopyAction | Qt::MoveAction;
        QDragEnterEvent enter(place, actions, &data, Qt::LeftButton, {});
        QApplication::sendEvent(outline->viewport(), &enter);
        QDropEvent event(place, actions, &data, Qt::LeftButton, {});
        QApplication::sendEvent(outline->viewport(), &event);
        RunLoop::runFor(0.02);
        return event.isAccepted();
    }
    bool drag(const ItemRef &item, const QPoint &place) const
    {
        // The temporary pointer lives until the whole statement ends, so the data outlasts the
        // drop. The list must be editable here, since otherwise it gives no data to drag.
        return drop(*std::unique_ptr<QMimeData>(outline->dragData({item})), place);
    }
    void beginTypingName(const ItemRef &item, const QString &name)
    {
        list.selectAndStartEditingNameOfItem(item);
        // The editor opens with a delay, so its text can be set only after waiting for it.
        ASSERT_TRUE(QTest::qWaitFor([&] { return outline->editor() != nullptr; }));
        outline->editor()->setText(name);
    }
    void typeName(const ItemRef &item, const QString &name)
    {
        beginTypingName(item, name);
        QTest::keyClick(outline->editor(), Qt::Key_Return);
    }

    // Members are created in this order and destroyed in reverse: the library is filled before the
    // list exists, and the list goes before the window and the library.
    SampleLibrary library;
    const ItemRef shelf = library.addFolder("Shelf"), box = library.addFolder("Box", shelf);
    const ItemRef disk10 = library.add("Disk10", {{"B/inner/b.txt"}, {"A/a.txt"}, {"file"}});
    const ItemRef disk2 = library.add("Disk2", {{"file"}}), tape = library.add("Tape", {{"file"}}, box);
    LibraryWindow window;
    VXSourceViewController list;
    KVOutlineView *outline = nullptr;
};
}

TEST_F(SourceList, ShowsCatalogsAndFoldersInNaturalOrder)
{
    EXPECT_EQ(rows(), "Disk2 Disk10 Shelf");
    EXPECT_EQ(catalogCount(), 3);
    // Disk2 holds only a file, and files are not listed, so its row must not offer to open.
    EXPECT_FALSE(outline->model()->hasChildren(outline->indexAtRow(1)));
    list.openLIBRARY();
    list.expandOneItem(itemAt(disk10, "B"));
    EXPECT_EQ(rows(), "Disk2 Disk10 .A .B ..inner Shelf .Box ..Tape");

    list.setShowFoldersInCatalogs(false);
    // News about a folder inside a catalog must not bring it back while such folders are hidden.
    post(Notify::ItemAdded, itemAt(disk10, "A"));
    EXPECT_EQ(rows(), "Disk2 Disk10 Shelf .Box ..Tape");
}

TEST_F(SourceList, IsPrintedUnderItsOwnName)
{
    // Another root in the window must not change the name that the list gives for itself.
    window.setNewRootItem(disk2);
    EXPECT_EQ(list.nameOfRootItem(), "Catalogs");
}

TEST_F(SourceList, SortsByTheChosenValueAndKeepsTheSelection)
{
    // Only Large is given a volume size here, and it comes first in the order chosen next.
    const ItemRef large =
        library.add("Large", {{"file"}}, {}, [](NewCatalog &catalog) { catalog.block.mSizeOfVolume = 1000; });
    list.revealAndSelectItem(disk10);
    list.setupNewSortOrder(65);
    EXPECT_EQ(rows(), "Large Disk2 Disk10* Shelf");
    list.setupNewSortOrder(2);
    EXPECT_EQ(rows(), "Large Disk2 Disk10* Shelf");
    list.setupNewSortOrder(67);
    // Storing the number sorts the rows again without another call. Disk10 moves to the front and
    // stays selected.
    EXPECT_EQ(dbSetCatalogString(disk10->itemID(), CatalogString::SerialNumber, "7"), 0);
    EXPECT_EQ(rows(), "Disk10* Disk2 Large Shelf");
}

TEST_F(SourceList, ReportsOncePerTurnEvenAClickOnTheSelectedRow)
{
    // Two clicks in the same turn of the run loop lead to a single report.
    click(disk2);
    click(disk10);
    RunLoop::runFor(0.01);
    EXPECT_EQ(window.reports, QList<bool>{true});
    click(disk10);
    RunLoop::runFor(0.01);
    list.selectItems({disk2});
    RunLoop::runFor(0.01);
    // The second click on Disk10 changes nothing but is still reported as forced, while a
    // selection made by code is reported with false.
    EXPECT_EQ(window.reports, QList<bool>({true, true, false}));
    list.openItems();
    EXPECT_EQ(namesOf(window.opened), QStringList{"Disk2"});
}

TEST_F(SourceList, SelectsOnlyWhatItsOwnerAllows)
{
    list.selectAll();
    EXPECT_EQ(namesOf(list.getSelection()), QStringList({"Disk2", "Disk10", "Shelf"}));
    EXPECT_EQ(list.numberOfSelectedCatalogs(), 3);
    list.setCanSelectCatFolders(false);
    list.selectAll();
    EXPECT_EQ(rows(), "Disk2* Disk10* Shelf");
    list.unselectItem(disk10);
    list.setCanSelectMultipleItems(false);
    // A Shift click would normally extend the selection from Disk2. With only one item allowed, it
    // neither adds Disk10 nor moves the selection there.
    click(disk10, Qt::ShiftModifier);
    EXPECT_EQ(rows(), "Disk2* Disk10 Shelf");
}

TEST_F(SourceList, RevealsAnItemOrItsNearestListedParent)
{
    // b.txt is a file and has no row, so its folder is selected instead and the folders above it
    // are opened.
    list.revealAndSelectItem(itemAt(disk10, "B/inner/b.txt"));
    EXPECT_EQ(rows(), "Disk2 Disk10 .A .B ..inner* Shelf");
    // For a selected folder inside a catalog this gives the catalog it belongs to.
    EXPECT_EQ(namesOf(list.copySelectedCatalogAndCatFolders()), QStringList{"Disk10"});
    list.setShowFoldersInCatalogs(false);
    list.revealAndSelectItem(itemAt(disk10, "A"));
    EXPECT_EQ(rows(), "Disk2 Disk10* Shelf");
    // An unknown name returns false and also clears the selection, as the next rows show.
    EXPECT_FALSE(list.revealAndSelectItemByName("nothing"));
    EXPECT_EQ(rows(), "Disk2 Disk10 Shelf");
    EXPECT_TRUE(list.revealAndSelectItemByName("Tape"));
    // A found set has no parent in this list, so the selection stays on Tape.
    list.revealAndSelectItem(VextalItem::itemWithFoundSet(0));
    EXPECT_EQ(rows(), "Disk2 Disk10 Shelf .Box ..Tape*");
}

TEST_F(SourceList, FollowsTheDatabase)
{
    // Checks the model's consistency whenever it signals a change during this test.
    const QAbstractItemModelTester tester(outline->model());
    list.revealAndSelectItem(itemAt(disk10, "B"));
    const ItemRef added = library.add("Disk3", {{"file"}});
    EXPECT_EQ(rows(), "Disk2 Disk3 Disk10 .A .B* ..inner Shelf");
    EXPECT_EQ(catalogCount(), 4);
    // Under its new name the folder has to move behind B, which stays selected.
    EXPECT_EQ(itemAt(disk10, "A")->renameTo("C", false), 0);
    EXPECT_EQ(itemAt(disk10, "B/inner")->pleaseDelete(), 0);
    killCatalog(disk2->itemID(), true);
    EXPECT_EQ(rows(), "Disk3 Disk10 .B* .C Shelf");

    // Files have no rows, so these two notices must change nothing.
    post(Notify::ItemAdded, itemAt(disk10, "file"));
    post(Notify::ItemMoved, itemAt(disk10, "file"));
    // The catalog is deleted while updates are stopped, so its row has to go when the end of the
    // bulk change is announced.
    post(Notify::StopUpdates);
    killCatalog(added->itemID(), true);
    Notifications::center().post(Notify::BulkChangeDone);
    EXPECT_EQ(rows(), "Disk10 .B* .C Shelf");

    // The notice that a catalog was created selects it and opens the folder that holds it, unlike
    // the mere adding of Disk3 above.
    post(Notify::CatalogCreated, library.add("New", {{"file"}}, shelf));
    RunLoop::runFor(0.01);
    EXPECT_EQ(rows(), "Disk10 .B .C Shelf .Box .New*");
}

// A sync program keeps both versions if two people change a catalog at the same time.
TEST_F(SourceList, TellsVersionsOfACatalogApartByTheirFiles)
{
    const QString path = CatalogList::singleton().find(disk2->itemID())->path();
    // Both files now hold a catalog named Disk2, so only the file name in brackets can tell the
    // copy from the first.
    ASSERT_TRUE(QFile::copy(path, QString(path).replace("Disk2.", "Disk2.sync-conflict-AB.")));
    VXCoreDatabase::instance()->reloadDatabaseFolder().ignore("the rows tell");
    const auto areListed = [&] { // in any order
        return rows() == "Disk2 Disk2 (Disk2.sync-conflict-AB) Disk10 Shelf"
            || rows() == "Disk2 (Disk2.sync-conflict-AB) Disk2 Disk10 Shelf";
    };
    EXPECT_TRUE(QTest::qWaitFor(areListed)) << rows();
}

TEST_F(SourceList, KeepsFoldersOpenWhenAnUpdateChangesTheirIDs)
{
    list.revealAndSelectItem(itemAt(disk10, "B/inner"));
    // The update gives the folders other IDs, so this notice has to come first, while the old ones
    // can still tell which folders are open.
    post(Notify::CatalogWillUpdate, disk10);
    NewCatalog fresh;
    fresh.data = sampleItems({{"A/closed/a.txt"}, {"B/inner/b.txt"}, {"B/more/c.txt"}});
    // These match the items above: three files, and the five folders A, closed, B, inner and more.
    fresh.block.mNumberOfFiles = 3;
    fresh.block.mNumberOfFolders = 5;
    ASSERT_EQ(lsDoAnUpdate(std::move(fresh), disk10->itemID()), 0);
    post(Notify::CatalogUpdated, disk10);
    // B stays open and shows its new folder. A was closed and stays closed, although it now has a
    // folder too. The selection moves up to the catalog.
    EXPECT_EQ(rows(), "Disk2 Disk10* .A .B ..inner ..more Shelf");
}

TEST_F(SourceList, LooksTheSameAfterARestart)
{
    list.openLIBRARY();
    list.revealAndSelectItem(itemAt(disk10, "B/inner"));
    // Adds a second row to the selection, because all selected rows have to come back and not just
    // one.
    list.selectItems(list.getSelection() << tape);
    int restored = 0;
    QObject observer;
    Notifications::center().observe(Notify::SourceSelectionRestored, &observer, [&] { ++restored; });

    EXPECT_EQ(library.database->reloadDatabaseFolder(), 0);
    // Loading goes on after the call returns, so the list shows a placeholder until it is done.
    EXPECT_EQ(rows().substr(0, 10), "Loading...");
    post(Notify::Quitting); // nothing is listed yet, so this must keep the stored settings
    ASSERT_TRUE(QTest::qWaitFor([&] { return library.database->doneLoading(); }));
    EXPECT_EQ(rows(), "Disk2 Disk10 .A .B ..inner* Shelf .Box ..Tape*");
    EXPECT_EQ(restored, 1);
}

TEST_F(SourceList, RemembersItsSelectionWithoutAnyCatalogFolder)
{
    lsRemoveCatFolderData(shelf->itemID());
    QDir(library.path("Shelf")).removeRecursively();
    list.reloadData();
    // Without catalog folders, row 2 is Disk10 and row 0 is the library itself. Each has to be
    // stored on quitting and selected again after loading.
    for (const int row : {2, 0}) {
        list.selectItemAtIndex(row);
        post(Notify::Quitting);
        EXPECT_EQ(library.database->reloadDatabaseFolder(), 0);
        ASSERT_TRUE(QTest::qWaitFor([&] { return library.database->doneLoading(); }));
        EXPECT_EQ(list.indexOfFirstSelectedItem(), row);
    }

    killCatalog(library.id("Disk2.tavrolind7"), true);
    list.selectNone();
    library.open();
    EXPECT_EQ(rows(), "Disk10*"); // the only catalog left
}

TEST_F(SourceList, OnlyPeopleOpenAndCloseTheLibraryForGood)
{
    const VXPrefsManager &preferences = VXPrefsManager::singleton();
    list.revealAndSelectItem(disk2);
    post(Notify::Quitting);
    // Closes the library as people do. This is stored, so the reopened list shows no rows below
    // it.
    list.showHideLIBRARY();
    library.open();
    EXPECT_EQ(rows(), "");
    EXPECT_EQ(preferences.copyArrayForKey("sourceSelection").size(), 1);
    list.revealAndSelectItemByName("Disk2");
    // Revealing Disk2 opens the library only for now. The default of 1 would come back if nothing
    // were stored, so 0 proves that the choice of people was kept.
    EXPECT_EQ(preferences.prefGetNumber("LibraryWasOpen", 1), 0);
}

TEST_F(SourceList, RenamesCatalogsAndTheirFolders)
{
    typeName(disk2, "Zebra");
    EXPECT_EQ(rows(), "Disk10 Shelf Zebra*");
    // The file of the catalog is renamed along with it.
    EXPECT_NE(library.id("Zebra.tavrolind7"), 0u);
    // An empty name is refused and the old one stays.
    typeName(shelf, "");
    EXPECT_EQ(rows(), "Disk10 Shelf* Zebra");
    typeName(shelf, "Attic");
    EXPECT_EQ(rows(), "Attic* Disk10 Zebra");

    // Neither a folder inside a catalog nor the catalog folder with the ID 0 can be renamed here.
    for (const ItemRef &fixed : {itemAt(disk10, "A"), VextalItem::itemWithCatalogFolder(0)}) {
        list.selectAndStartEditingNameOfItem(fixed);
        // Editors open with a delay, so without this wait the check would pass before one could
        // appear.
        RunLoop::runFor(0.01);
        EXPECT_EQ(outline->editor(), nullptr);
    }
}

TEST_F(SourceList, KeepsANameThatPeopleAreTypingWhenTheDatabaseIsReloaded)
{
    // Return is never pressed, so the reload itself has to save the typed name.
    beginTypingName(disk2, "Zebra");
    EXPECT_EQ(library.database->reloadDatabaseFolder(), 0);
    ASSERT_TRUE(QTest::qWaitFor([&] { return library.database->doneLoading(); }));
    EXPECT_EQ(rows(), "Disk10 Shelf Zebra*");
}

TEST_F(SourceList, RenamedItemsStayInSight)
{
    // With so many folders the rows no longer fit, and the new name sorts behind them all, so the
    // list has to scroll to keep the row visible.
    for (int number = 0; number < 60; ++number)
        library.addFolder(QString("Folder %1").arg(number));
    typeName(disk2, "Zebra");
    EXPECT_TRUE(outline->viewport()->rect().contains(placeOf(disk2)));
}

TEST_F(SourceList, CatalogsAndFoldersCanBeDraggedIntoFolders)
{
    list.revealAndSelectItem(disk10);
    list.expandOneItem(disk10);
    EXPECT_TRUE(drag(disk10, placeOf(shelf)));
    EXPECT_EQ(rows(), "Disk2 Shelf .Box .Disk10* ..A ..B");
    // The file has moved into the folder on disk, and the catalog has kept its ID.
    EXPECT_EQ(library.id("Shelf/Disk10.tavrolind7"), disk10->itemID());

    // Box lies inside Shelf, so a folder would end up within itself.
    EXPECT_FALSE(drag(shelf, placeOf(box)));
    // A point 5 pixels above the lower edge, where no row lies. A drop there moves the item to the
    // top level.
    const QPoint belowTheRows(50, outline->viewport()->height() - 5);
    EXPECT_TRUE(drag(box, belowTheRows));
    EXPECT_EQ(rows(), "Box Disk2 Shelf .Disk10* ..A ..B");

    // The data is taken while editing is still allowed. Afterwards the list must refuse both to
    // start a drag and to accept this earlier one.
    const std::unique_ptr<QMimeData> data(outline->dragData({disk2}));
    list.setCanEdit(false);
    EXPECT_EQ(outline->dragData({disk2}), nullptr);
    EXPECT_FALSE(drop(*data, placeOf(shelf)));
}

TEST_F(SourceList, ADroppedFolderIsCatalogedThere)
{
    VXPrefsManager::singleton().prefSetBOOL(true, "noDeviceIDFile"); // the folder is on a real volume
    const QTemporaryDir disk;
    QDir(disk.path()).mkpath("Holiday/Day 1");
    QMimeData data;
    data.setUrls({QUrl::fromLocalFile(disk.filePath("Holiday"))});
    EXPECT_TRUE(drop(data, placeOf(shelf)));
    // Cataloging goes on after the drop, so this waits up to a minute until the new catalog is
    // selected and no process is left that could still read the temporary folder.
    EXPECT_TRUE(
        QTest::qWaitFor([&] { return list.numSelected() == 1 && catalogingProcessCount() == 0; }, 60'000));
    EXPECT_EQ(rows(), "Disk2 Disk10 Shelf .Box .Holiday*");
}

TEST_F(SourceList, ADroppedListOfAnotherProgramIsImportedThere)
{
    const QTemporaryDir folder;
    QMimeData data;
    data.setUrls({QUrl::fromLocalFile(folder.filePath("list.xml"))});
    const QByteArray content = "<Broken_X_Database><CD_DVD Name=\"Holiday\"><File Name=\"a\"/></CD_DVD>"
                               "</Broken_X_Database>";
    ASSERT_EQ(feSaveFile(folder.filePath("list.xml"), content), 0);
    // The same content under the name of a photo is refused below, so it is not the content alone
    // that decides what the list accepts.
    ASSERT_EQ(feSaveFile(folder.filePath("photo.jpg"), content), 0);
    EXPECT_TRUE(drop(data, placeOf(shelf)));
    // Takes the last catalog in the list for the newest, so the wait ends once the imported one
    // stands there.
    const auto newest = [] { return CatalogList::singleton().all().last(); };
    EXPECT_TRUE(QTest::qWaitFor([&] { return newest()->name() == "Holiday"; }, 60'000));
    EXPECT_EQ(newest()->block().mCatFolderID, shelf->itemID());
    data.setUrls({QUrl::fromLocalFile(folder.filePath("photo.jpg"))});
    EXPECT_FALSE(drop(data, placeOf(shelf)));
}

TEST_F(SourceList, NeverDeletesTheFilesThemselves)
{
    const QTemporaryDir volume;
    QDir(volume.path()).mkpath("A");
    // The temporary folder takes the part of the catalog's medium, so a real folder A exists that
    // could be deleted by mistake.
    const Installed<MediumAt> medium(volume.path());
    // Answers each alert at once, so that none waits for a person.
    const Installed<AlertAnswers> answers([](const Alert &) { return 1001; });
    list.revealAndSelectItem(itemAt(disk10, "A"));
    QTest::keyClick(outline, Qt::Key_Delete, Qt::ShiftModifier);
    EXPECT_EQ(rows(), "Disk2 Disk10 .B Shelf");
    EXPECT_TRUE(QFileInfo::exists(volume.filePath("A")));
}
