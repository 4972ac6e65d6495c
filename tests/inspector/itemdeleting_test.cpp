/*
 * Checks what deleting from the hub does to the catalog, to the files on disk and to the Trash. A
 * test picks the button that will answer the question, passes items to deleteItems with a flag,
 * and then compares the names in the catalog with those on disk. The flag decides whether the
 * originals go too: with false only catalog entries are removed, with true their files move to the
 * Trash first. In these tests the result is 0 once a deletion has gone ahead, even if some of it
 * failed, and -1 if everything stayed.
 */
#include "hubwindow.h"

#include "catalog/records/catalogprefs.h"
#include "core/base/notificationnames.h"
#include "core/base/runloop.h"
#include "core/feedback/modalprogress.h"
#include "core/files/fileengine.h"
#include "organize/albums/albumsmanager.h"
#include "platform/files/filelayer.h"
#include "platform/files/files.h"
#include "search/found/founditem.h"
#include "search/found/founditems.h"
#include "support/hangingserver.h"

#include <QDir>
#include <QStandardPaths>
#include <cerrno>

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {
class Deleting : public HubWindow {
protected:
    Deleting() { alerts.button = "Move to Trash"; }

    // Joins both texts of the first alert, so one substring check covers either. Later alerts are
    // not seen here, so tests that ask repeatedly clear the list or look at last(). Without an
    // alert, value(0) yields an empty one instead of failing.
    std::string question() const
    {
        return (alerts.shown.value(0).message + ' ' + alerts.shown.value(0).information).toStdString();
    }
    // Without filters entryList() also returns "." and "..", so callers look for a superset, not
    // an exact list.
    static QStringList trash()
    {
        return QDir(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/Trash/files")
            .entryList();
    }
};
}

TEST_F(Deleting, CancelIsTheDefaultAndChangesNothing)
{
    // With no button chosen the question falls back to Cancel, so both calls return -1.
    alerts.button = QString();
    for (bool originals : {false, true})
        EXPECT_EQ(hub.deleteItems(items({"Rome", "1.txt"}), originals), -1);
    EXPECT_EQ(alerts.shown.size(), 2);
    EXPECT_THAT(alerts.shown.last().buttons, ElementsAre("Cancel", "Move to Trash"));
    // An empty list returns -1 without a question, so the count of alerts stays at 2.
    EXPECT_EQ(hub.deleteItems({}, false), -1);
    EXPECT_EQ(alerts.shown.size(), 2);
    EXPECT_EQ(disk.filesOnDisk(), allFiles);
    EXPECT_EQ(disk.filesInCatalog(), allFiles);
}

TEST_F(Deleting, DeletingOnlyFromTheCatalogKeepsTheFiles)
{
    listenTo({Notify::ItemDeleted, Notify::StopUpdates});
    alerts.button = "Remove";
    // Rome/a.jpg lies inside Rome and goes with it, so these three selected entries count as 2
    // items in the question and cause two notifications.
    selection = items({"Rome", "Rome/a.jpg", "1.txt"});
    EXPECT_TRUE(Commands::run("delete"));
    EXPECT_THAT(question(),
        HasSubstr("Remove 2 items from the catalog? They will only be removed from the catalog."));
    EXPECT_THAT(question(), HasSubstr("The next update will add them again"));
    EXPECT_THAT(heard, ElementsAre("4", "4"));
    EXPECT_THAT(
        disk.filesInCatalog(), ElementsAre("2.txt", "3.txt", "Oslo/d.jpg", "Oslo/d.xmp", "x.zip/in.txt"));
    EXPECT_EQ(disk.filesOnDisk(), allFiles);
    EXPECT_FALSE(lsCatalogNeedsSave(disk.id()));
}

TEST_F(Deleting, InAnAlbumTheQuestionMentionsTheCatalog)
{
    alerts.button = "Cancel";
    const ItemRef album = VextalItem::itemWithPMRToken({ItemClass::Album, 1});
    // The album passed as the last argument is where the photo is seen. The photo itself still
    // belongs to the catalog, which is why the question has to warn about it.
    const ItemRef photo = VextalItem::itemWithCatItem(disk.id(), disk.id("Rome/a.jpg"), album);
    hub.deleteItems({photo}, false);
    EXPECT_THAT(question(), HasSubstr("It will be removed from the catalog, not just from the album."));
}

TEST_F(Deleting, OriginalsGoToTheTrashAndTheQuestionCountsThoseOnDisk)
{
    // The question counts files on disk, not catalog entries: a.jpg, b.jpg, Forum/c.jpg and this
    // uncataloged file from Rome, plus 1.txt, make 5. Rome/a.jpg is not counted twice although it
    // is also chosen by itself, and the missing 2.txt is reported separately but still leaves the
    // catalog.
    EXPECT_EQ(feCreateFile(disk.path("Rome/Forum/not cataloged")), 0);
    EXPECT_EQ(feDeleteFileAtPath(disk.path("2.txt")), 0);
    EXPECT_EQ(hub.deleteItems(items({"Rome/a.jpg", "Rome", "1.txt", "2.txt"}), true), 0);
    EXPECT_THAT(question(), HasSubstr("5 files on disk will be moved to the Trash"));
    EXPECT_THAT(question(), HasSubstr("One item wasn't found on the connected disk"));
    EXPECT_THAT(disk.filesInCatalog(), ElementsAre("3.txt", "Oslo/d.jpg", "Oslo/d.xmp", "x.zip/in.txt"));
    EXPECT_THAT(disk.filesOnDisk(), ElementsAre("3.txt", "Oslo/d.jpg", "Oslo/d.xmp", "x.zip/in.txt"));
    EXPECT_THAT(trash(), testing::IsSupersetOf({"Rome", "1.txt"}));
}

TEST_F(Deleting, TheQuestionAboutOneMissingFileSaysThatItIsGone)
{
    // Nothing is left on disk to move, so the button to press is "Remove" although originals were
    // requested.
    alerts.button = "Remove";
    EXPECT_EQ(feDeleteFileAtPath(disk.path("2.txt")), 0);
    EXPECT_EQ(hub.deleteItems(items({"2.txt"}), true), 0);
    EXPECT_THAT(question(), HasSubstr("It wasn't found on the connected disk."));
}

TEST_F(Deleting, FilesInArchivesStayInTheCatalogBecauseTheyCannotGoToTheTrash)
{
    // With only an archived file chosen there is nothing to move, so the call must end before it
    // asks for the disk or shows a question.
    disk.isMounted = false;
    EXPECT_EQ(hub.deleteItems(items({"x.zip/in.txt"}), true), -1);
    EXPECT_EQ(disk.timesAskedFor, 0);
    EXPECT_TRUE(alerts.shown.isEmpty());
    disk.isMounted = true;
    // The archived file is left out and the rest goes on, so the question names 1.txt alone.
    EXPECT_EQ(hub.deleteItems(items({"x.zip/in.txt", "1.txt"}), true), 0);
    EXPECT_THAT(question(), HasSubstr("Move '1.txt' from the disk to the Trash? One file on disk"));
    EXPECT_THAT(disk.filesInCatalog(), testing::AllOf(Not(Contains("1.txt")), Contains("x.zip/in.txt")));
}

TEST_F(Deleting, SidecarsAreDeletedWithTheirFileOnDiskAndInTheCatalog)
{
    EXPECT_EQ(hub.deleteItems(items({"Oslo/d.jpg"}), true), 0);
    EXPECT_THAT(disk.filesOnDisk(), Not(Contains("Oslo/d.xmp")));
    EXPECT_THAT(disk.filesInCatalog(), Not(Contains("Oslo/d.xmp")));
}

TEST_F(Deleting, ASelectedSidecarCausesNoError)
{
    // Oslo/d.jpg takes its sidecar along, so d.xmp is already gone when its own turn comes. The
    // single alert is the question; a second one would be an error about the missing file.
    EXPECT_EQ(hub.deleteItems(items({"Oslo/d.jpg", "Oslo/d.xmp", "1.txt"}), true), 0);
    EXPECT_EQ(alerts.shown.size(), 1);
    EXPECT_THAT(disk.filesInCatalog(),
        ElementsAre("2.txt", "3.txt", "Rome/Forum/c.jpg", "Rome/a.jpg", "Rome/b.jpg", "x.zip/in.txt"));
}

TEST_F(Deleting, NothingIsDeletedWhileChangesAreForbidden)
{
    // The preference outlives this test unless it is reset below, and would then make other
    // deletions return -1.
    Prefs::forbidChanges.set(true);
    for (const bool originals : {false, true})
        EXPECT_EQ(hub.deleteItems(items({"1.txt"}), originals), -1);
    selection = items({"1.txt"});
    for (const char *command : {"delete", "deleteFromCatalogANDDisk", "renameItem", "setLabel"})
        EXPECT_FALSE(Commands::state(command).enabled) << command;
    EXPECT_TRUE(Commands::state("updateCatalogsAction").enabled);
    Prefs::forbidChanges.reset();
    EXPECT_THAT(question(), HasSubstr("Never change cataloged items"));
    EXPECT_EQ(disk.filesInCatalog(), allFiles);
    EXPECT_EQ(disk.filesOnDisk(), allFiles);
}

TEST_F(Deleting, EntriesStayIfTheirOriginalsCannotBeDeleted)
{
    const ItemRef otherDisk = library.add("Other disk", {{"4.txt"}});
    disk.isMounted = false;
    // Two items are on the unmounted disk, yet it is asked for only once. When it does not appear,
    // nothing is removed, not even from the other catalog.
    EXPECT_EQ(hub.deleteItems(items({"1.txt", "2.txt"}) + ItemList{itemAt(otherDisk, "4.txt")}, true), -1);
    EXPECT_EQ(disk.timesAskedFor, 1);
    EXPECT_EQ(disk.filesInCatalog(), allFiles);

    disk.isMounted = true;
    alerts.meanwhile = [&] { QFile::remove(disk.path("2.txt")); }; // so that moving it to the Trash fails
    // 1.txt is moved, 2.txt fails, and the deletion stops there, so 3.txt stays on disk and in the
    // catalog. The result is still 0, so the failure shows only in the last alert.
    EXPECT_EQ(hub.deleteItems(items({"1.txt", "2.txt", "3.txt"}), true), 0);
    EXPECT_THAT(alerts.shown.last().message.toStdString(), HasSubstr("Could not delete"));
    EXPECT_THAT(
        disk.filesInCatalog(), testing::AllOf(Not(Contains("1.txt")), Contains("2.txt"), Contains("3.txt")));
    EXPECT_THAT(disk.filesOnDisk(), Contains("3.txt"));
}

// If a disk is pulled out before it has saved the moves, the files are back in their folders afterward.
TEST_F(Deleting, ItemsStayUntilTheDiskHasSavedThatTheirFilesAreInTheTrash)
{
    // Replaces the file layer for as long as this object lives. The destructor takes it out again,
    // so the override cannot outlast the test.
    struct Disk : platform::FileLayer {
        Disk() { platform::setFileLayer(this); }
        ~Disk() override { platform::setFileLayer(nullptr); }
        // Only folders are counted and made to fail, because flushing a folder is what makes a
        // move into or out of it last. Ordinary files are flushed as usual.
        int fsync(int file) override
        {
            platform::FileId id;
            platform::fileId(file, &id);
            if (!id.isFolder())
                return FileLayer::fsync(file);
            ++flushedFolders;
            errno = EIO;
            return isGone ? -1 : FileLayer::fsync(file);
        }
        bool isGone = true;
        int flushedFolders = 0;
    } layer;
    EXPECT_EQ(hub.deleteItems(items({"1.txt", "2.txt"}), true), -1);
    EXPECT_THAT(alerts.shown.last().message.toStdString(), HasSubstr("Could not delete"));
    EXPECT_EQ(disk.filesInCatalog(), allFiles);

    layer.isGone = false;
    layer.flushedFolders = 0;
    EXPECT_EQ(hub.deleteItems(items({"Rome/a.jpg", "Rome/b.jpg"}), true), 0);
    EXPECT_THAT(disk.filesInCatalog(), Not(Contains("Rome/a.jpg")));
    // Flushing two folders for each of the two photos would give 4, plus one for the catalog. The
    // limit of 3 therefore proves that the moves are flushed together.
    EXPECT_LE(layer.flushedFolders, 3) << "the folder, the Trash, and that of the saved catalog";
}

TEST_F(Deleting, EndsIfPeopleDoNotConnectADisk)
{
    struct OneIsAway : Volumes {
        explicit OneIsAway(const SampleVolume &disk)
            : disk(disk)
        {
        }
        // An empty path means that the disk is not connected, so just the sample disk can be
        // reached.
        QString mountedPath(quint32 catalog) override
        {
            return catalog == disk.id() ? disk.path() : QString();
        }
        const SampleVolume &disk;
    };
    const Installed<OneIsAway> volumes(disk);
    const ItemRef otherDisk = library.add("Other disk", {{"4.txt"}});
    // 1.txt could be moved, but the missing disk ends the whole call before the question is shown.
    EXPECT_EQ(hub.deleteItems(items({"1.txt"}) + ItemList{itemAt(otherDisk, "4.txt")}, true), -1);
    EXPECT_TRUE(alerts.shown.isEmpty());
    EXPECT_EQ(disk.filesOnDisk(), allFiles);
}

// Such files look as if they were gone from the disk.
TEST_F(Deleting, FilesWhoseNamesCannotBeReadStay)
{
    // The items are looked up before the rename, since "2.txt" would no longer find the second
    // one.
    const ItemList chosen = items({"1.txt", "2.txt"});
    // U+FFFD replaces bytes that could not be decoded, so this name matches no file and the item
    // must not be taken for a deleted one. The first alert explains that, and the last asks about
    // 1.txt alone.
    storeField(chosen[1], ItemField::Name, "Sch\uFFFDn.txt");
    EXPECT_EQ(hub.deleteItems(chosen, true), 0);
    EXPECT_THAT(question(), HasSubstr("isn't valid UTF-8"));
    EXPECT_THAT(alerts.shown.last().message.toStdString(), HasSubstr("Move '1.txt' from the disk"));
    EXPECT_THAT(disk.filesInCatalog(), testing::AllOf(Not(Contains("1.txt")), Contains("Sch\uFFFDn.txt")));
}

TEST_F(Deleting, AnUpdateDuringTheQuestionKeepsTheOriginals)
{
    // Declared outside the callback so that the catalog is still in use after the question closes,
    // when the deletion would start.
    std::optional<CatalogInUse> updating;
    alerts.meanwhile = [&] {
        updating.emplace(CatalogList::singleton().find(disk.id()), CatalogUse::Update);
    };
    EXPECT_EQ(hub.deleteItems(items({"1.txt"}), true), -1);
    EXPECT_EQ(disk.filesOnDisk(), allFiles);
}

TEST_F(Deleting, CanBeStoppedWhileAServerHangs)
{
    {
        const HangingServer server;
        // During::Always lets the timer fire while the modal progress is running; otherwise
        // nothing would cancel it. The server goes out of scope before the files are listed below.
        RunLoop::after(
            0.1, qApp, [] { VXModalProgress::sharedProgress().cancelTheProgress(); },
            RunLoop::During::Always);
        EXPECT_EQ(hub.deleteItems(items({"1.txt"}), true), -1);
    }
    EXPECT_TRUE(alerts.shown.isEmpty());
    EXPECT_EQ(disk.filesInCatalog(), allFiles);
    EXPECT_EQ(disk.filesOnDisk(), allFiles);
}

TEST_F(Deleting, MoreThanFiveItemsAreOneBulkChange)
{
    listenTo({Notify::ItemDeleted, Notify::StopUpdates, Notify::BulkChangeDone});
    alerts.button = "Remove";
    // Six chosen items give six notifications, with Oslo counting once despite its two files. The
    // pair around them marks the bulk change, which the smaller deletion above does not announce.
    hub.deleteItems(items({"Rome/a.jpg", "Rome/b.jpg", "Oslo", "1.txt", "2.txt", "3.txt"}), false);
    EXPECT_EQ(heard.join(' '), "stopUpdates 4 4 4 4 4 4 muCompl");
}

TEST_F(Deleting, CatalogsGoToTheTrashButNeverTheirVolume)
{
    const ItemRef shelf = library.addFolder("Shelf"), inner = library.addFolder("Inner", shelf);
    library.add("Other", {{"a"}}, inner);
    // The -1 means that the catalog is still there for the second call.
    EXPECT_EQ(hub.deleteItems({disk.catalog}, false), -1);
    EXPECT_THAT(question(), HasSubstr("Move only the catalog file of 'Disk' to the Trash?"));
    alerts.shown.clear();
    alerts.button = "Delete";
    // Inner lies in Shelf and Other in Inner, so Shelf brings one catalog and Disk is the second.
    // The flag is true, yet the files on the volume stay.
    EXPECT_EQ(hub.deleteItems({shelf, inner, disk.catalog}, true), 0);
    EXPECT_EQ(alerts.shown.size(), 1);
    EXPECT_THAT(question(), HasSubstr("2 catalogs will be moved to the Trash"));
    EXPECT_THAT(library.contents(), ElementsAre());
    EXPECT_THAT(trash(), testing::IsSupersetOf({"Shelf", "Disk.tavrolind7"}));
    EXPECT_EQ(disk.filesOnDisk(), allFiles);
}

TEST_F(Deleting, AlbumsGoToTheTrashWithTheirGroup)
{
    const Installed<VXAlbumsManager> albums;
    pmrToken group, album;
    ASSERT_EQ(albums->addGroup("Year", 0, &group), 0);
    ASSERT_EQ(albums->addFile("Summer", {}, group.catID, &album), 0);
    alerts.button = "Cancel";
    for (const auto &[item, consequence] : {std::pair(album, "Its contents stay in their catalogs"),
             std::pair(group, "Albums and smart folders in a group go to the Trash with it.")}) {
        // question() reads the first alert, so the one from the previous round has to go.
        alerts.shown.clear();
        hub.deleteItems({VextalItem::itemWithPMRToken(item)}, false);
        EXPECT_THAT(question(), HasSubstr(consequence));
    }
}

TEST_F(Deleting, AHitIsDeletedWithItsItemOrAlone)
{
    initFoundItemsEngine();
    for (const char *path : {"1.txt", "2.txt", "3.txt"})
        fdNewFound(disk.id(), disk.id(path));
    const ItemList hits = fdFoundItemsVextalItemList();
    // This command drops the hit and leaves 1.txt in the catalog, whereas deleteItems on the next
    // hit removes both the hit and 2.txt.
    EXPECT_TRUE(hub.runCommand("deleteFromFoundItemsOnly", {hits[0]}));
    alerts.button = "Remove";
    EXPECT_EQ(hub.deleteItems({hits[1]}, false), 0);
    EXPECT_THAT(namesOf(fdFoundItemsVextalItemList()), ElementsAre("3.txt"));
    EXPECT_THAT(disk.filesInCatalog(), testing::AllOf(Contains("1.txt"), Not(Contains("2.txt"))));
    disposeFoundItemsEngine();
}
