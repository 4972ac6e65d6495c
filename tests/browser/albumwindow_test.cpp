/*
 * Tests how the main window shows albums and how commands, undo and changes from outside affect
 * them. The fixture sets up a catalog named Disk and an albums manager, then opens a window whose
 * library lists both. Tests change albums through the manager, as a script or another computer
 * might, or through window commands, as people do. They then let the window settle and compare the
 * rows of the library, the photos shown and the selection.
 */
#include "mainwindowfixture.h"

#include "browser/itemwindow/windowpanes.h"
#include "catalog/entries/itemedits.h"
#include "controls/commands/itemmimedata.h"
#include "controls/iconview/iconview.h"
#include "controls/lists/outlineview.h"
#include "core/base/undo.h"
#include "core/files/fileengine.h"
#include "inspector/commands/itemchanges.h"
#include "inspector/commands/vextaldelegate.h"
#include "organize/albums/albumsmanager.h"
#include "organize/windows/albumcommands.h"

namespace {
class AlbumWindow : public MainWindowFixture {
protected:
    AlbumWindow()
    {
        albums->load();
        openWindow(); // from now on, its library lists the albums
        settle();
    }
    // Makes the album directly through the manager, without the name editing that makeNew() goes
    // through. Group 0 puts it at the top level.
    ItemRef make(const QString &name, const ItemList &items, quint32 group = 0)
    {
        pmrToken added;
        EXPECT_EQ(albums->newAlbum(name, group, items, &added), 0);
        settle();
        return VextalItem::itemWithPMRToken(added);
    }
    // Lists just the rows that are visible now, so an album in a closed group is missing here
    // until the group opens.
    QStringList rows() const
    {
        const auto *outline = static_cast<KVOutlineView *>(window->sourceList()->actualView());
        QStringList names;
        for (int row = 0; row < outline->numberOfRows(); ++row)
            names << outline->indexAtRow(row).data().toString();
        return names;
    }

    // Takes the undo or redo method as a pointer, so both go through the same settling before the
    // rows are read.
    QStringList rowsAfter(void (UndoManager::*press)())
    {
        (UndoManager::singleton().*press)();
        settle();
        return rows();
    }
    // Leaves the name in the open editor. Callers press Return to finish it, or start the next
    // command to see what happens to an unfinished name.
    void makeNew(const char *command, const ItemRef &selected, const QByteArray &name = "Mine")
    {
        VXVextalDelegate::sharedDelegate().runCommand(command, {selected}, window.get(), 0);
        settle();
        type(name);
    }

    // These members are initialised in this order and before the constructor's body, so the window
    // opens when the commands, the albums manager and Disk are already there.
    const ItemCommandRows commands{albumCommands()};
    const Installed<VXAlbumsManager> albums;
    const ItemRef disk = library->add("Disk", {{"a.jpg"}, {"b.jpg"}, {"c.jpg"}, {"Trip/d.jpg"}});
};
}

TEST_F(AlbumWindow, KeepsTheSelectionWhenAnotherComputerUpdatesACatalog)
{
    show(make("Best", {itemAt(disk, "c.jpg"), itemAt(disk, "a.jpg")}));
    window->selectContentItemByName("a.jpg");
    settle();
    // The new list puts a file before the others and drops the one in Trip. The album must keep
    // its order, c before a, and the selected photo.
    updateElsewhere(disk, sampleItems({{"0.jpg"}, {"a.jpg"}, {"b.jpg"}, {"c.jpg"}}));
    settle();
    EXPECT_EQ(shown() + ": " + selected(), "c.jpg a.jpg: a.jpg");
}

TEST_F(AlbumWindow, StaysAsItIsWhenACatalogIsUpdatedThatItHasNothingOf)
{
    std::vector<SampleFile> files;
    // Makes 5100 files, with five digits in each name so that they sort alike as text and as
    // numbers.
    for (int number = 10'000; number < 15'100; ++number)
        files.push_back({QString::number(number)});
    const ItemRef large = library->add("Large", files);
    show(make("Best", large->subNodes()));
    view().selectAll();
    settle();
    updateElsewhere(disk, sampleItems({{"0.jpg"}, {"a.jpg"}}));
    settle();
    // The update concerned Disk, of which the album has nothing, so all 5100 photos must still be
    // selected.
    EXPECT_EQ(view().numSelected(), int(files.size()));
}

TEST_F(AlbumWindow, PeopleCanSelectAllPhotosThatTheyHaveJustGathered)
{
    show(disk);
    // The library is activated first, yet selectAll must reach the photos gathered afterwards,
    // including d.jpg from the subfolder.
    Commands::run("activateLIBRARY");
    VXVextalDelegate::sharedDelegate().runCommand("showAllPhotosInItems", {disk}, window.get(), 0);
    settle();
    Commands::run("selectAll");
    EXPECT_EQ(selected(), "a.jpg b.jpg c.jpg d.jpg");
}

TEST_F(AlbumWindow, ShowsAnAlbumInItsOwnOrderWhichPeopleCanChange)
{
    const ItemRef album = make("Best", {itemAt(disk, "c.jpg"), itemAt(disk, "a.jpg"), itemAt(disk, "b.jpg")});
    show(album);
    EXPECT_EQ(title(), "Best");
    EXPECT_EQ(shown(), "c.jpg a.jpg b.jpg");

    auto *grid = find<QSRIconView>();
    EXPECT_TRUE(grid->canRearrangeOrder());
    window->selectItems({itemAt(disk, "b.jpg")});
    // Moving b.jpg before index 0 turns c a b into b c a. The drop at index 1 then puts d.jpg
    // behind it: b d c a.
    grid->dataSource().moveSelectionBeforeCurrentItemAtIndex(0);
    settle();
    EXPECT_EQ(shown(), "b.jpg c.jpg a.jpg");
    EXPECT_EQ(selected(), "b.jpg");
    grid->dataSource().insertItemsFromPasteBoard(ItemMimeData({itemAt(disk, "Trip/d.jpg")}), 1);
    settle();
    EXPECT_EQ(shown(), "b.jpg d.jpg c.jpg a.jpg");

    // A new name and a move to another folder must not cost a photo its place in the album: a.jpg
    // becomes z.jpg at the end, and b.jpg stays first.
    EXPECT_EQ(itemAt(disk, "a.jpg")->renameTo("z.jpg", false), 0);
    const quint32 trip = itemAt(disk, "Trip")->itemSubID();
    EXPECT_EQ(dbMoveCatItemToNewFolder(disk->itemID(), itemAt(disk, "b.jpg")->itemSubID(), trip), 0);
    settle();
    EXPECT_EQ(shown(), "b.jpg d.jpg c.jpg z.jpg");

    // A stored sort replaces the album's own order, here by name from z to b, and rearranging is
    // off as long as it applies. Showing Disk in between makes the window open the album anew.
    albums->storeSort(album->itemID(), {"name", true});
    show(disk);
    EXPECT_FALSE(grid->canRearrangeOrder());
    show(album);
    EXPECT_EQ(shown(), "z.jpg d.jpg c.jpg b.jpg");
    EXPECT_FALSE(grid->canRearrangeOrder());
}

TEST_F(AlbumWindow, ListsAlbumsBelowTheLibraryAndFollowsThem)
{
    pmrToken group;
    ASSERT_EQ(albums->addGroup("Travel", 0, &group), 0);
    const ItemRef rome = make("Rome", {itemAt(disk, "a.jpg")}, group.catID);
    make("Best", {});
    // Rome isn't listed because its group is still closed. Selecting it below opens the group.
    EXPECT_EQ(rows(), QStringList({"Catalogs", "Disk", "Albums", "Best", "Travel"}));
    albums->setTargetAlbum(rome->itemID());
    window->selectSourceItemFor(rome, true);
    settle();
    // The plus sign marks the target album and has to stay when the album gets another name.
    EXPECT_EQ(rows().last(), "Rome +");
    EXPECT_EQ(title(), "Rome");
    EXPECT_EQ(rome->renameTo("Roma"), 0);
    settle();
    EXPECT_EQ(rows().last(), "Roma +");
    EXPECT_EQ(rome->pleaseDelete(), 0);
    settle();
    EXPECT_EQ(rows().last(), "Travel");
    // Deleting the album on display must also empty the content pane.
    EXPECT_EQ(shown(), "");
}

TEST_F(AlbumWindow, AnAlbumFromSomebodyElseSaysThatItsCatalogsAreMissing)
{
    QByteArray text = AlbumContent::emptyFile();
    QByteArray references;
    // Disk and both file names exist here as well, but the uuid belongs to another database. Equal
    // names must not be enough to find the photos.
    for (const char *name : {"a.jpg", "b.jpg"})
        ItemReference{.uuid = "of another database", .catName = "Disk", .itemID = 2, .name = name}.appendTo(
            references);
    // The references have to go inside the root element, so they are inserted before its closing
    // tag.
    text.insert(text.indexOf("</"), references);
    pmrToken theirs;
    ASSERT_EQ(albums->addFile("Theirs", text, 0, &theirs), 0);
    show(VextalItem::itemWithPMRToken(theirs));
    EXPECT_EQ(emptyState(), "The items in this album are missing");
    EXPECT_TRUE(find<ContentPane>()->emptyState().advice.startsWith("The album lists 2 items"));
    // A truly empty album gets a different text from one whose photos can't be found.
    show(make("Mine", {}));
    EXPECT_EQ(emptyState(), "This album is empty");
}

TEST_F(AlbumWindow, UndoRemovesNewAlbumsAndFoldersWithTheirNamesUnlessTheyAreInUse)
{
    const QStringList before = rows();
    makeNew("newFolderAction", VextalItem::itemWithCatalogFolder(0));
    press(Qt::Key_Return);
    const QStringList after = {"Catalogs", "Disk", "Mine"};
    EXPECT_EQ(rows().first(3), after);
    // One undo takes back both the folder and its name, and one redo brings both back.
    EXPECT_EQ(rowsAfter(&UndoManager::undo), before);
    EXPECT_EQ(rowsAfter(&UndoManager::redo).first(3), after);
    EXPECT_EQ(rowsAfter(&UndoManager::undo), before);

    pmrToken group;
    ASSERT_EQ(albums->addGroup("Travel", 0, &group), 0);
    show(VextalItem::itemWithPMRToken(group));
    EXPECT_EQ(emptyState(), "No albums here yet");
    makeNew("newAlbumAction", VextalItem::itemWithPMRToken(group));
    press(Qt::Key_Return);
    const quint32 mine = albums->findAlbumByName("Mine");
    ASSERT_NE(mine, 0u);
    {
        // Keeps the added photo out of the history, so that the next undo is about the new album
        // itself. As the album is no longer empty, it has to stay.
        const UndoScope noStep(UndoScope::Of::Script);
        ASSERT_EQ(albums->addItems({itemAt(disk, "a.jpg")}, mine), 0);
    }
    EXPECT_EQ(rowsAfter(&UndoManager::undo).last(), "Mine");
}

TEST_F(AlbumWindow, UndoKeepsRestoredFoldersAndAlbumsThatAreInUse)
{
    makeNew("newFolderAction", VextalItem::itemWithCatalogFolder(0));
    press(Qt::Key_Return);
    rowsAfter(&UndoManager::undo);
    rowsAfter(&UndoManager::redo);
    // Undo and redo have made the folder again, so it is looked up anew here.
    const ItemRef restored = VextalItem::itemWithCatalogFolder(0)->subNodes().last();
    ASSERT_EQ(restored->name(), "Mine");
    const ItemRef trip = library->add("Trip", {{"e.jpg"}}, restored);
    // The folder now holds a catalog that was added without the history, so undoing its creation
    // must neither remove it nor move the catalog out.
    EXPECT_TRUE(rowsAfter(&UndoManager::undo).contains("Mine"));
    EXPECT_EQ(trip->parentToken(), restored->token());

    pmrToken group;
    ASSERT_EQ(albums->addGroup("Travel", 0, &group), 0);
    // An album as first made and one brought back by redo must be protected alike.
    for (const bool isRestored : {false, true}) {
        makeNew("newAlbumAction", VextalItem::itemWithPMRToken(group));
        press(Qt::Key_Return);
        if (isRestored) {
            rowsAfter(&UndoManager::undo);
            rowsAfter(&UndoManager::redo);
        }
        const ItemRef mine = VextalItem::itemWithPMRToken(group)->subNodes().first();
        ASSERT_EQ(albums->addItems({itemAt(disk, "a.jpg")}, mine->itemID()), 0);
        // The photo was a step of its own. Undoing it empties the album, and the next undo would
        // remove the album if nothing else were in it.
        rowsAfter(&UndoManager::undo); // the photo
        EXPECT_EQ(mine->reloadSubNodes().size(), 0);
        // Another computer adds a photo whose catalog isn't here.
        const QString file = mine->currentPath(false);
        const QByteArray photo =
            "<item>\n<uuid>elsewhere</uuid>\n<catName>Tape</catName>\n<itemID>7</itemID>\n"
            "<iName>sea.jpg</iName>\n<iPFolder>/</iPFolder>\n</item>\n";
        // Writes the file directly, past the manager, so undo has to notice a reference that it
        // didn't add and whose catalog is unknown here.
        ASSERT_EQ(feSaveFile(file, "<VextalAlbum>\n" + photo + "</VextalAlbum>\n"), 0);
        rowsAfter(&UndoManager::undo);
        EXPECT_TRUE(feFileExists(file));
        // Clears the group for the next round, which takes its first album to be the new one.
        EXPECT_EQ(mine->pleaseDelete(), 0);
    }
}

TEST_F(AlbumWindow, FirstNamesAreNoStepsEvenIfPeopleMakeTheNextAlbumMeanwhile)
{
    const ItemRef root = VextalItem::itemCreateMetaItem(ItemClass::AlbumsRoot, 0);
    makeNew("newAlbumAction", root, "First");
    // The name "First" is still being edited when this command runs. It must be kept, and it must
    // not become a step in the history.
    makeNew("newAlbumAction", root, "Second");
    press(Qt::Key_Return);
    EXPECT_EQ(rows().last(2), QStringList({"First", "Second"}));
    // Two undos are enough for two albums with their names: the first removes Second, the other
    // First.
    EXPECT_EQ(rowsAfter(&UndoManager::undo).last(2), QStringList({"Albums", "First"}));
    EXPECT_FALSE(rowsAfter(&UndoManager::undo).contains("First"));
}

TEST_F(AlbumWindow, RedoFindsNewFoldersAndAlbumsAgain)
{
    UndoManager &history = UndoManager::singleton();
    const ItemRef root = VextalItem::itemWithCatalogFolder(0);
    makeNew("newFolderAction", root);
    press(Qt::Key_Return);
    const ItemRef folder = root->reloadSubNodes().last();
    ASSERT_TRUE(VXVextalDelegate::sharedDelegate().acceptDrop(ItemMimeData({disk}), folder));
    settle();
    EXPECT_TRUE(renameAndTell(*folder, "Trips"));
    makeNew("newAlbumAction", VextalItem::itemCreateMetaItem(ItemClass::AlbumsRoot, 0));
    press(Qt::Key_Return);
    const quint32 album = albums->findAlbumByName("Mine");
    ASSERT_EQ(albums->addItems({itemAt(disk, "a.jpg")}, album), 0);
    settle();
    const QStringList after = rows();
    // The steps are the new folder with its name, the drop of Disk, the rename to Trips, the new
    // album with its name, and the added photo.
    const int steps = 5;
    for (int step = 0; step < steps; ++step)
        rowsAfter(&UndoManager::undo);
    EXPECT_EQ(rows(), QStringList({"Catalogs", "Disk", "Albums"}));
    for (int step = 0; step < steps; ++step)
        rowsAfter(&UndoManager::redo);
    EXPECT_EQ(rows(), after);
    // Later steps refer to the folder and the album made by earlier ones. Redo must therefore
    // bring them back so that the references from before the undo still fit: the folder's token
    // and the album's ID.
    EXPECT_EQ(disk->parentToken(), folder->token());
    EXPECT_EQ(folder->name(), "Trips");
    EXPECT_EQ(albums->badge({ItemClass::Album, album, 0}), 1);
    EXPECT_FALSE(history.canRedo());
}

TEST_F(AlbumWindow, UndoKeepsAnAlbumThatHasTakenTheNameOfARemovedOne)
{
    makeNew("newAlbumAction", VextalItem::itemCreateMetaItem(ItemClass::AlbumsRoot, 0));
    press(Qt::Key_Return);
    rowsAfter(&UndoManager::undo);
    // Takes the name while the removed album exists only in the history. The redo and undo that
    // follow must leave this one alone.
    const ItemRef other = make("Mine", {});
    rowsAfter(&UndoManager::redo);
    rowsAfter(&UndoManager::undo);
    EXPECT_EQ(other->name(), "Mine");
}

TEST_F(AlbumWindow, RemovingKeepsThePlaceAndPhotosLeadToTheirFolders)
{
    show(make("Best", {itemAt(disk, "a.jpg"), itemAt(disk, "b.jpg"), itemAt(disk, "c.jpg")}));
    window->selectItems({itemAt(disk, "b.jpg")});
    EXPECT_TRUE(VXVextalDelegate::sharedDelegate().runCommand(
        "deleteFromAlbum", window->contentSelection(), window.get(), 0));
    settle();
    EXPECT_EQ(shown(), "a.jpg c.jpg");
    // With b.jpg gone, c.jpg has moved into its place and gets the selection.
    EXPECT_EQ(selected(), "c.jpg");

    // The command works on the active view, so the photos need the focus first.
    view().makeFirstResponder();
    EXPECT_TRUE(Commands::run("showItemInCatalog"));
    settle();
    EXPECT_EQ(title(), "Disk");
    EXPECT_EQ(selected(), "c.jpg");
    // The photo is already shown in its catalog, so the command has nothing left to do.
    EXPECT_FALSE(Commands::run("showItemInCatalog"));
}

TEST_F(AlbumWindow, NewAlbumsGetTheirNameInTheLibraryEvenIfItWasHidden)
{
    show(disk);
    window->showHideLeftSidebar(false);
    // Runs with nothing selected and the library hidden. The command must bring the library back,
    // as the name is typed there.
    EXPECT_TRUE(VXVextalDelegate::sharedDelegate().runCommand("newAlbumAction", {}, window.get(), 0));
    settle();
    EXPECT_TRUE(find<WindowPanes>()->isShown(WindowPanes::Library));
    type("Excursion");
    press(Qt::Key_Return);
    settle();
    EXPECT_EQ(rows().last(), "Excursion");
}
