/*
 * Checks that changes to a catalog show up in an open window without moving what people are
 * looking at. The fixture makes a long folder, scrolls it and selects two files. Each test then
 * changes the catalog, item by item or by replacing its whole content, and compares the place and
 * the selection with those from the start. The tests run once for each view style in the lists at
 * the end, so their checks have to hold for rows and for grids alike.
 */
#include "catalog/database/catalogupdate.h"
#include "catalog/entries/itemedits.h"
#include "catalog/items/collectionitem.h"
#include "catalog/storage/announce.h"
#include "controls/commands/commands.h"
#include "controls/iconview/iconview.h"
#include "core/base/bulkchange.h"
#include "core/base/notifications.h"
#include "core/base/undo.h"
#include "mainwindowfixture.h"

namespace {
// Runs for each view style, with a long folder that is scrolled to its middle and has two selected items.
class AnnouncedChanges : public MainWindowFixture, public testing::WithParamInterface<VXViewStyle> {
protected:
    // The folder has 301 items: file100 to file399 and then zone. Thus file250 has the index 150,
    // with plenty of items on either side, and a jump in either direction would show.
    AnnouncedChanges()
    {
        std::vector<SampleFile> files{{"zone/inside"}};
        for (int number = 100; number < 400; ++number)
            files.push_back({"file" + QString::number(number)});
        disk = library->add("Disk", files);
        show(disk);
        window->setCurrentViewStyle(GetParam());
        view().selectItems({itemAt(disk, "file251"), itemAt(disk, "file253")});
        view().scrollItemAtIndexToTop(indexOf("file250"));
        settle();
    }

    int indexOf(const QString &name) const
    {
        // Names are told apart by the spaces between them, so this works only while no shown name
        // has a space. The result is -1 for a name that isn't shown.
        return int(QString::fromStdString(shown()).split(' ').indexOf(name));
    }
    quint32 id(const QString &path) const { return itemAt(disk, path)->itemSubID(); }

    void catalogAgain() const
    {
        std::vector<SampleFile> files{{"a1"}, {"a2"}, {"a3"}, {"a4"}}; // change all other IDs
        for (int number = 100; number < 400; ++number)
            files.push_back({"file" + QString::number(number)});
        NewCatalog again;
        again.data = sampleItems(files);
        again.fields = {{CatalogField::Name, "Disk"}, {CatalogField::VolumeName, "Disk"}};
        // 304 files, as four new ones come before the 300 old ones. The folder zone is left out,
        // so to the window it's deleted.
        again.block.mNumberOfFiles = files.size();
        announce(Notify::CatalogWillUpdate, disk->token());
        ASSERT_EQ(lsDoAnUpdate(std::move(again), disk->itemID()), 0);
        announce(Notify::CatalogUpdated, disk->token());
        settle();
    }

    void rename(const QString &name, const QByteArray &typed) // types a name but doesn't press Return
    {
        window->selectContentItemByName(name);
        settle();
        press(Qt::Key_Return);
        type(typed);
    }

    void expectSamePlace(const char *after)
    {
        settle();
        EXPECT_EQ(selected(), "file251 file253") << after;
        const auto *grid = dynamic_cast<QSRIconView *>(view().actualView());
        // A grid can only scroll by whole rows, so file250 may stand anywhere in the top one. With
        // four files added, its index is 154. In rows of five, the top row starts at 150, and
        // place 4 is still good. Without a grid, only place 0 will do.
        const int placeInTopRow = indexOf("file250") - view().indexOfFirstVisibleItem();
        EXPECT_TRUE(placeInTopRow >= 0 && placeInTopRow < (grid ? grid->numItemsPerRow() : 1)) << after;
    }

    ItemRef disk;
};

using LabeledItems = AnnouncedChanges;
}

TEST_P(AnnouncedChanges, ShowAtOnceAndNothingJumps)
{
    const quint32 catalog = disk->itemID();
    for (const char *name : {"a1", "a2", "a3", "a4"})
        ASSERT_EQ(dbCatItemAddItem(catalog, 0, {name}), 0);
    EXPECT_EQ(indexOf("a4"), 3);
    expectSamePlace("adding");

    for (const char *name : {"file101", "file102"})
        ASSERT_EQ(itemAt(disk, name)->renameTo(QString("x") + name, false), 0);
    settle();
    // The new name sorts behind all the others, so the two files leave their places above the
    // visible part for ones below it.
    EXPECT_GT(indexOf("xfile101"), indexOf("file399"));
    expectSamePlace("renaming");

    for (const char *name : {"file103", "file104"})
        ASSERT_EQ(dbMoveCatItemToNewFolder(catalog, id(name), id("zone")), 0);
    EXPECT_EQ(indexOf("file103"), -1);
    expectSamePlace("moving");

    for (const char *name : {"a1", "a2"})
        ASSERT_EQ(dbDeleteCatalogItem(catalog, id(name)), 0);
    EXPECT_EQ(indexOf("a3"), 0);
    expectSamePlace("deleting");

    // Between these two notifications, changes are collected. Once the second is posted, both
    // deletions have to show together.
    Notifications::center().post(Notify::StopUpdates);
    ASSERT_EQ(dbDeleteCatalogItems(catalog, {id("a3"), id("a4")}), 0);
    Notifications::center().post(Notify::BulkChangeDone);
    EXPECT_EQ(indexOf("file100"), 0);
    expectSamePlace("a bulk change");
}

TEST_P(AnnouncedChanges, ACatalogThatWasMadeAgainKeepsItsPlace)
{
    const ItemList selection = view().getSelection();
    // Selects one file and then both, which leaves steps to undo that were recorded with the IDs
    // from before the update.
    for (const ItemList &items : {selection.first(1), selection}) {
        view().selectItems(items);
        settle();
    }
    ASSERT_TRUE(UndoManager::singleton().canUndo());
    catalogAgain();
    EXPECT_EQ(indexOf("a4"), 3);
    EXPECT_EQ(indexOf("zone"), -1);
    expectSamePlace("cataloging again");
    UndoManager::singleton().undo(); // must not select items by their old IDs
    expectSamePlace("undoing");
}

TEST_P(AnnouncedChanges, AnUpdateDoesNotInterruptTypingAName)
{
    // The name is half typed when the catalog is replaced. The rest must go into the same field,
    // and Return must then rename the file under its new ID.
    rename("file251", "new ");
    catalogAgain();
    type("2024");
    press(Qt::Key_Return);
    EXPECT_TRUE(itemAt(disk, "new 2024"));
    EXPECT_FALSE(itemAt(disk, "file251"));
    EXPECT_EQ(selected(), "new 2024");
}

TEST_P(AnnouncedChanges, TypingANameForADeletedItemDoesNothing)
{
    // The new content has no zone, so the name that is being typed belongs to nothing any more.
    rename("zone", "new ");
    catalogAgain();
    const std::string before = selected();
    // A file with this name exists. If the keys went to the items, the selection could move there,
    // and Delete could then remove something.
    type("file300");
    press(Qt::Key_Return);
    press(Qt::Key_Delete);
    EXPECT_EQ(selected(), before);
    EXPECT_FALSE(itemAt(disk, "new file300"));
    press(Qt::Key_Escape);
    EXPECT_TRUE(view().isFirstResponder());
}

TEST_P(AnnouncedChanges, ACollectionHasTheSameFilesAfterTheirCatalogWasMadeAgain)
{
    // The collection holds the files from all folders of the catalog and no folders, which is why
    // "inside" could be shown in it before the update.
    window->setNewRootItem(VextalCollectionItem::VextalCollectionItemFromItems({disk}, FileClass::All));
    window->selectContentItemByName("file251");
    settle();
    catalogAgain();
    EXPECT_EQ(indexOf("a4"), 3);
    EXPECT_EQ(indexOf("inside"), -1);
    EXPECT_EQ(selected(), "file251");
}

TEST_P(AnnouncedChanges, GoingBackSkipsWhatWasInsideADeletedFolder)
{
    const ItemRef other = library->add("Other", {{"outer/inner/file"}});
    show(disk);
    show(itemAt(other, "outer/inner"));
    show(other);
    // The history now has Disk, then inner, then Other. Deleting outer takes inner along, so one
    // step back has to pass over it and reach Disk.
    ASSERT_EQ(dbDeleteCatalogItem(other->itemID(), itemAt(other, "outer")->itemSubID()), 0);
    ASSERT_TRUE(Commands::run("goBack"));
    EXPECT_EQ(title(), "Disk");
}

TEST_P(AnnouncedChanges, ReloadingTheDatabaseShowsTheSameItems)
{
    ASSERT_TRUE(Commands::run("relodDatabase"));
    // The window is empty at first, and its root, selection and place have to come back once the
    // catalogs are loaded.
    EXPECT_EQ(shown(), "");
    ASSERT_TRUE(eventually([&] { return title() == "Disk"; }));
    settle();
    EXPECT_EQ(selected(), "file251 file253");
    EXPECT_GT(view().indexOfFirstVisibleItem(), 100);
}

// People label a photo, go on to the next one, and so on. An update can end between the two.
TEST_P(LabeledItems, StayInPlaceUntilPeopleSortAgain)
{
    constexpr int byLabel = 8;
    UserDefaults::standard().set("sortPopupidx", byLabel);
    // A new window, opened after the setting was made, so that it starts out sorted by label.
    openWindow();
    show(disk);
    window->setCurrentViewStyle(GetParam());
    const auto label = [&](int index) {
        ASSERT_EQ(itemAt(disk, "file251")->setLabelIndex(index), 0);
        settle();
    };
    const auto follows = [&](const char *name) { return indexOf("file251") == indexOf(name) + 1; };
    label(1);
    EXPECT_TRUE(follows("file250"));
    ASSERT_EQ(itemAt(disk, "file252")->renameTo("a", false), 0);
    settle();
    EXPECT_TRUE(follows("file250"));
    // The renamed file doesn't move to its place by name either: it still follows file251, as it
    // did when it was file252.
    EXPECT_EQ(indexOf("a"), indexOf("file251") + 1);
    // Sorting on request is what finally moves the file. It's the only one with a label, so it
    // comes first.
    view().updateSortOrder();
    ASSERT_EQ(indexOf("file251"), 0);

    label(0);
    catalogAgain();
    // With the label gone, file251 would belong after file250, but it keeps its place in front of
    // file100. Only the four new files come before it.
    EXPECT_TRUE(follows("a4"));
    {
        const BulkChange bulk(true);
        ASSERT_EQ(dbCatItemAddItem(disk->itemID(), 0, {"a5"}), 0);
    }
    settle();
    EXPECT_TRUE(follows("a5"));
    // Deletes and adds the same name with no settle() in between, and the new a5 has to end up
    // where the old one was.
    ASSERT_EQ(dbDeleteCatalogItem(disk->itemID(), id("a5")), 0);
    ASSERT_EQ(dbCatItemAddItem(disk->itemID(), 0, {"a5"}), 0);
    EXPECT_TRUE(follows("a5"));

    view().updateSortOrder();
    EXPECT_TRUE(follows("file250"));
}

// The second name for the fixture makes this a suite of its own, which can run with fewer view
// styles than the other tests.
INSTANTIATE_TEST_SUITE_P(Views, LabeledItems, testing::Values(VXViewStyle::Icons, VXViewStyle::Details));

INSTANTIATE_TEST_SUITE_P(Views, AnnouncedChanges,
    testing::Values(VXViewStyle::Icons, VXViewStyle::List, VXViewStyle::Details, VXViewStyle::Gallery));
