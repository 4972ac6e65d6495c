/*
 * Tests albums, which are files of references to photos in one or more catalogs, and the manager
 * that reads, changes and saves them. Most tests make an album, then disturb something: they
 * rename or move photos, update a catalog, exchange files as another computer would, or let a
 * server hang. They then compare the paths the album shows, both at once and after the manager has
 * loaded its files again, since only the second proves what was saved. Album IDs change with such
 * a load, so albums are looked up again by name.
 */
#include "organize/albums/albumcontent.h"
#include "organize/albums/albumsmanager.h"

#include "catalog/changes/itemchange.h"
#include "catalog/database/catalogupdate.h"
#include "catalog/entries/itemedits.h"
#include "catalog/entries/itemlookups.h"
#include "catalog/entries/itemrenaming.h"
#include "catalog/fixtures/samplelibrary.h"
#include "catalog/fixtures/samplevolume.h"
#include "catalog/fixtures/standins.h"
#include "catalog/library/catalogactions.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/storage/catalogstorage.h"
#include "cataloging/handover.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "core/feedback/modalprogress.h"
#include "core/files/fileengine.h"
#include "platform/files/filelayer.h"
#include "platform/files/hangingservers.h"
#include "platform/files/lockfile.h"
#include "support/filecontent.h"
#include "support/fuzz.h"
#include "support/hangingserver.h"
#include "support/volumetable.h"

#include <QDir>
#include <QElapsedTimer>
#include <QTest>
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <thread>

namespace {

// Each test gets a fresh library with an album manager and two catalogs, Disk and Card. They share
// the file name b.jpg in several folders, so a test fails if a photo is found by its name alone.
class AlbumTests : public testing::Test {
protected:
    ItemRef one(const QString &path) const { return itemAt(disk, path); }
    ItemRef two(const QString &path) const { return itemAt(card, path); }
    // Returns the ID of the new album, which is valid until the next load. A group of 0 puts the
    // album at the top level.
    quint32 make(const QString &name, const ItemList &items = {}, quint32 group = 0)
    {
        pmrToken added;
        EXPECT_EQ(albums->newAlbum(name, group, items, &added), 0);
        return added.catID;
    }
    static ItemRef item(quint32 album) { return VextalItem::itemWithPMRToken({ItemClass::Album, album, 0}); }
    // Gives the paths in the order of the album, with colons between the parts, such as
    // "Disk:DCIM:b.jpg". References whose photo can't be found at the moment are left out,
    // although the album's file may still hold them.
    QStringList shown(quint32 album) const
    {
        QStringList paths;
        for (const ItemRef &item : item(album)->subNodes())
            paths << item->fullItemPath();
        return paths;
    }
    // The name can contain groups, which are folders on disk: "Travel/Italy/Rome" leads to
    // Rome.album inside two folders.
    QString file(const QString &name) const
    {
        return library.path("Shared.Database.Information/Albums/" + name + ".album");
    }
    // Changes all IDs, like a restart.
    quint32 restart(const QString &album)
    {
        // Drops what the manager had in memory and reads the files, so whatever a test checks
        // after this must have been saved. The result is 0 if there is no album of this name; IDs
        // from before must not be used any more.
        albums->load();
        return albums->findAlbumByName(album);
    }
    static void update(const ItemRef &catalog, const std::vector<SampleFile> &files,
        const std::function<void(NewCatalog &)> &prepare = {})
    {
        // Imitates a scan of the disk that found exactly these files. The scan also carries the
        // contents from before, with which the new ones can be compared to recognize photos that
        // have moved. `prepare` can still change the new records, for example their dates, before
        // the update is saved.
        ScanResult scan;
        scan.previous = CatalogSnapshot(catalog->itemID()).contents();
        scan.catalog.data = sampleItems(files);
        if (prepare)
            prepare(scan.catalog);
        UnseenProgress progress;
        ASSERT_EQ(catalogDoAnUpdate(scan, progress, {}, catalog->itemID()), 0);
    }

    // So that updates can tell files of different sizes apart.
    static void bornBySize(NewCatalog &catalog)
    {
        for (quint64 index = 0; index < catalog.data.count(); ++index) {
            // The record is a copy, so it has to be written back after the change. A file of size
            // 11 gets the date 30,000,011 and one of size 12 gets 30,000,012, whatever their names
            // are. In tests that use this, the size therefore says which photo it is.
            ItemRecord record = *catalog.data.recordAt(index);
            record.created = 30'000'000 + TMTime(record.size());
            memSetItem(catalog.data.items, index, &record);
        }
    }

    SampleLibrary library;
    const Installed<VXAlbumsManager> albums;
    const ItemRef disk =
        library.add("Disk", {{"a.jpg"}, {"DCIM/b.jpg"}, {"DCIM/c.jpg"}, {"Trip/DCIM/b.jpg"}});
    const ItemRef card = library.add("Card", {{"x/b.jpg"}, {"x/d.jpg"}});
};

// Writes albums on other threads only once a panel has opened and `meanwhile` has begun.
class SlowAlbums : public platform::FileLayer {
public:
    explicit SlowAlbums(const std::function<void()> &meanwhile)
    {
        // Looks every 5 milliseconds whether the progress panel is open. The exchange lets
        // `meanwhile` run once, even if the timer fires again during it. Writing is allowed before
        // `meanwhile` starts, because it may itself wait for an album to be saved and would
        // otherwise wait forever.
        const auto look = [this, meanwhile] {
            if (VXModalProgress::sharedProgress().isPanelOpen() && !std::exchange(m_wasOpen, true)) {
                m_mayWrite = true;
                meanwhile();
            }
        };
        RunLoop::every(0.005, &m_context, look, RunLoop::During::Always);
        platform::setFileLayer(this);
    }
    ~SlowAlbums() override { platform::setFileLayer(nullptr); }
    bool hadPanel() const { return m_wasOpen; }

private:
    ssize_t pwrite(int file, const void *data, size_t length, off_t offset) override
    {
        // Holds back other threads only. The main thread must go on, since the timer that sets the
        // flag runs there. The flag is atomic because one thread sets it while others read it.
        while (!RunLoop::isMainThread() && !m_mayWrite)
            QThread::msleep(1);
        return FileLayer::pwrite(file, data, length, offset);
    }

    QObject m_context;
    bool m_wasOpen = false;
    std::atomic<bool> m_mayWrite = false;
};

}

TEST_F(AlbumTests, ASleepingServerIsAwaited)
{
    // The table declares the library's folder to be a network volume, and the server then takes
    // 1.5 seconds to answer. Adding has to succeed after that delay, and the restart shows that
    // both photos reached the file.
    const quint32 album = make("Best", {one("a.jpg")});
    const VolumeTable table;
    ASSERT_TRUE(table.write(
        "[{\"mountPath\": \"" + QDir::cleanPath(library.path("")).toUtf8() + "\", \"network\": true}]"));
    HangingServer server;
    platform::neverWait();
    server.answerAfter(std::chrono::milliseconds(1500));
    EXPECT_EQ(albums->addItems({one("DCIM/b.jpg")}, album), 0);
    platform::neverWait(false);
    EXPECT_EQ(shown(restart("Best")).size(), 2);
}

TEST_F(AlbumTests, GetNoOtherPhotosIfAnUpdateEndsWhileTheServerIsAwaited)
{
    const quint32 album = make("Best");
    const VolumeTable table;
    ASSERT_TRUE(table.write(
        "[{\"mountPath\": \"" + QDir::cleanPath(library.path("")).toUtf8() + "\", \"network\": true}]"));
    HangingServer server;
    platform::neverWait();
    server.answerAfter(std::chrono::milliseconds(1500));
    // Runs 0.3 seconds after the start, well before the server answers at 1.5 seconds, so the
    // update ends while addItems is still waiting. It puts 0.jpg in front of a.jpg, so an ID that
    // was chosen earlier can now belong to another photo. Waiting is allowed for the update itself
    // and forbidden again afterwards.
    const auto finishUpdate = [&] {
        platform::neverWait(false);
        update(disk, {{"0.jpg"}, {"a.jpg"}});
        platform::neverWait();
    };
    QObject timers;
    RunLoop::after(0.3, &timers, finishUpdate, RunLoop::During::Always);
    // The call has to give up here: the album stays empty, both in memory and in its file, instead
    // of getting whichever photo now has the old ID.
    EXPECT_EQ(albums->addItems({one("a.jpg")}, album), Result::Cancelled);
    platform::neverWait(false);
    EXPECT_THAT(shown(restart("Best")), testing::IsEmpty());
}

TEST_F(AlbumTests, ShowTheirPhotosOnceTheServerOfTheCatalogAnswers)
{
    make("Best", {one("a.jpg")});
    const quint32 album = restart("Best");
    EXPECT_EQ(albums->badge({ItemClass::Album, album, 0}), 1);
    // Saving first allows the catalog to leave memory, so the album has to get its photos from the
    // catalog's file again. While the server hangs that can't work and the album looks empty, but
    // this must not be remembered: the same ID shows the photo once the server is gone.
    ASSERT_EQ(lsSaveCatalogs(), 0);
    lsCleanUpMemory(0);
    const VolumeTable table;
    ASSERT_TRUE(table.write(
        "[{\"mountPath\": \"" + QDir::cleanPath(library.path("")).toUtf8() + "\", \"network\": true}]"));
    std::optional<HangingServer> server(std::in_place);
    platform::neverWait();
    EXPECT_THAT(shown(album), testing::IsEmpty());
    platform::neverWait(false);
    server.reset();
    EXPECT_EQ(shown(album), QStringList("Disk:a.jpg"));
}

TEST_F(AlbumTests, KeepPhotosThatAreRenamedWhileTheServerHangs)
{
    const SampleVolume volume(library, {{"0.jpg"}});
    EXPECT_EQ(shown(make("Best", {volume.at("0.jpg")})).size(), 1);
    const VolumeTable table;
    ASSERT_TRUE(table.write(
        "[{\"mountPath\": \"" + QDir::cleanPath(library.path("")).toUtf8() + "\", \"network\": true}]"));
    // The ways in which a change that couldn't be saved is saved after all: volumes have changed,
    // or the program is about to quit.
    const std::function<void()> endings[] = {
        [] { Notifications::center().post(Notify::MountsChanged); },
        [&] { EXPECT_TRUE(library.database->saveForQuitting()); }, // the session ends at this moment
    };
    // Both rounds use the same album. The first renames 0.jpg to 1.jpg and the second 1.jpg to
    // 2.jpg, so the second also depends on the first one's result having been saved.
    for (int number = 0; number < 2; ++number) {
        SCOPED_TRACE(number);
        const QString now = QString::number(number + 1) + ".jpg";
        HangingServer server;
        platform::neverWait();
        EXPECT_EQ(volume.at(QString::number(number) + ".jpg")->renameTo(now, true), 0);
        // Lets the album try to follow the new name while the server still hangs. Without this
        // pause the server would answer before the attempt, and the test would show nothing.
        RunLoop::runFor(0.01);
        server.answerAgain();
        RunLoop::runFor(0.1);
        platform::neverWait(false);
        endings[number]();
        EXPECT_EQ(shown(restart("Best")), QStringList("Disk:" + now));
    }
}

namespace {
// What happens to the photos "a" and "b" around the time when a folder of the database goes away. "a>b"
// renames a photo, "a>in/" moves it into a folder, and "a>" deletes it.
const struct {
    // For example, "a>x b>a x>b" exchanges the two names by way of x, so the album's photo is then
    // called b. The same steps before and during the absence exchange them twice, and it is a
    // again. An empty list means that the photo was deleted, even if another photo has taken its
    // name.
    const char *before; // the album is saved after this, but the catalog isn't
    const char *whileAway;
    QStringList now; // where the album's photo "a" is then
} photoCases[] = {
    {"", "a>x", {"x"}},
    {"", "a>x b>a x>b", {"b"}},
    {"", "a>in/", {"in:a"}},
    {"", "a> b>a", {}},
    {"a>x", "", {"x"}},
    {"a>x", "x>y", {"y"}},
    {"a>x", "x>a", {"a"}},
    {"a>x", "x>y b>x", {"y"}},
    {"a>x", "x>in/", {"in:x"}},
    {"a>x", "x> b>x", {}},
    {"a>x b>a x>b", "", {"b"}},
    {"a>x b>a x>b", "a>x b>a x>b", {"a"}},
    {"a>in/", "b>a", {"in:a"}},
    {"a>in/", "in/a>x", {"in:x"}},
    {"in>out", "", {"a"}},
};

void changePhotos(const SampleVolume &volume, const QString &folder, const char *steps)
{
    // A step is split at ">". "in/a>x" renames the photo inside its folder to in/x, "a>in/" ends
    // with a slash and moves it, and "a>" has nothing after the sign and deletes it. The ID is
    // looked up before the change, because the old path no longer leads to the photo afterwards.
    for (const QString &step : QString(steps).split(' ', Qt::SkipEmptyParts)) {
        const QString path = folder + step.section('>', 0, 0), to = step.section('>', 1);
        const quint32 item = volume.id(path);
        if (to.isEmpty()) {
            // Deleting and moving tell the catalog first and then do the same to the file on disk,
            // so that both agree. For a new name, renameTo is enough.
            EXPECT_EQ(dbCatItemFilesAreGone(volume.id(), {item}), 0);
            EXPECT_TRUE(QFile::remove(volume.path(path)));
        } else if (to.endsWith('/')) {
            EXPECT_EQ(dbMoveCatItemToNewFolder(volume.id(), item, volume.id(folder + to.chopped(1))), 0);
            EXPECT_TRUE(QFile::rename(volume.path(path), volume.path(folder + to + path.section('/', -1))));
        } else {
            EXPECT_EQ(volume.at(path)->renameTo(to, true), 0);
        }
    }
}

// Cameras write the same date into all photos of a burst, so an album can't tell them apart by their dates.
void giveAllTheSameDate(NewCatalog &catalog)
{
    for (quint64 index = 0; index < catalog.data.count(); ++index) {
        ItemRecord record = *catalog.data.recordAt(index);
        record.created = 30'000'000;
        memSetItem(catalog.data.items, index, &record);
    }
}

// If memory is short, the catalog is saved and unloaded before people quit.
enum class Away { Database, Albums, AlbumsWhileMemoryIsShort };

// Goes through a whole earlier run of the program and two later starts, once for each kind of
// absence. All photo cases share one catalog and one run, because each has its own folder and its
// own album.
class AlbumsOfAnEarlierRun : public testing::TestWithParam<Away> {
protected:
    // A case is known by its position in the table, so its folder and its album are both named
    // "0", "1" and so on. The trace names the steps when a check fails.
    void forEachCase(const std::function<void(const decltype(*photoCases) &, const QString &folder)> &check)
    {
        for (const auto &one : photoCases) {
            SCOPED_TRACE(testing::Message() << one.before << " | " << one.whileAway);
            check(one, QString::number(&one - photoCases));
        }
    }
    QStringList shown(const QString &album) const
    {
        // Removes the catalog and the folder of the case from the path: "Disk:3:in:a" becomes
        // "in:a", which can be compared with the table directly.
        QStringList paths;
        const pmrToken token = {ItemClass::Album, (*albums)->findAlbumByName(album), 0};
        for (const ItemRef &item : VextalItem::itemWithPMRToken(token)->subNodes())
            paths << item->fullItemPath().section(':', 2);
        return paths;
    }

    // Can be replaced, since a new start of the program needs a new manager.
    std::optional<Installed<VXAlbumsManager>> albums{std::in_place};
    SampleLibrary library;
};
INSTANTIATE_TEST_SUITE_P(Away, AlbumsOfAnEarlierRun,
    testing::Values(Away::Database, Away::Albums, Away::AlbumsWhileMemoryIsShort));
}

TEST_P(AlbumsOfAnEarlierRun, KeepPhotosThatWereRenamedOrMovedAroundTheTimeWhenTheServerWentAway)
{
    std::vector<SampleFile> files;
    // Every case has the photos a and b. The file in/c is there so that the folder "in" exists
    // before a photo is moved into it.
    forEachCase([&](const auto &, const QString &folder) {
        for (const char *name : {"/a", "/b", "/in/c"})
            files.push_back({folder + name});
    });
    const SampleVolume volume(library, files, giveAllTheSameDate);
    pmrToken album;
    forEachCase([&](const auto &, const QString &folder) {
        EXPECT_EQ((*albums)->newAlbum(folder, 0, {volume.at(folder + "/a")}, &album), 0);
    });
    // This is the last time before the absence that the catalog is saved. The steps that follow
    // are saved in the albums only, so the albums are ahead of the catalog when the folder goes
    // away.
    ASSERT_EQ(lsSaveCatalogs(), 0);

    forEachCase(
        [&](const auto &one, const QString &folder) { changePhotos(volume, folder + '/', one.before); });
    quint32 added = 0;
    // This item is in the unsaved catalog only. Its album has to find it again later, although the
    // catalog on the server knew nothing of it. The assertion below makes sure that the catalog
    // really is still unsaved.
    EXPECT_EQ(dbCatItemAddItem(volume.id(), volume.id("0"), {"new"}, &added), 0);
    EXPECT_EQ((*albums)->newAlbum("New", 0, {VextalItem::itemWithCatItem(volume.id(), added)}, &album), 0);
    RunLoop::runFor(0.01);
    ASSERT_TRUE(lsCatalogNeedsSave(volume.id()));
    // Either the whole library disappears, catalogs included, or just the folder that contains the
    // albums. In the second case the catalog can still be saved while the albums can't.
    const QString place = library.path(GetParam() == Away::Database ? "" : "Shared.Database.Information");
    const QString away = library.path("../away");
    ASSERT_TRUE(QDir().rename(place, away));
    forEachCase(
        [&](const auto &one, const QString &folder) { changePhotos(volume, folder + '/', one.whileAway); });
    RunLoop::runFor(0.01);
    if (GetParam() == Away::AlbumsWhileMemoryIsShort) {
        // The catalog is saved and leaves memory, while the albums' folder is still away. What
        // happened to the photos must then be known without the catalog in memory.
        ASSERT_EQ(lsSaveCatalogs(), 0);
        lsCleanUpMemory(0);
    }
    ASSERT_TRUE(library.database->mayQuit());
    library.database.reset();
    QDir(place).removeRecursively(); // LostAndFound has made it again
    // The old folder has to be out of the way first, because renaming doesn't replace an existing
    // folder.
    ASSERT_TRUE(QDir().rename(away, place));

    // The first start has to bring the changes from the absence into the files. The second has to
    // find them there and must not apply them again: after an exchange of a and b, doing it twice
    // would give the wrong photo.
    for (int start = 0; start < 2; ++start) {
        SCOPED_TRACE(start);
        albums.emplace();
        library.open();
        // Merging takes some time after the start, so this is polled for up to 10 seconds. The
        // checks below are repeated one by one to name the case that failed, and a little later,
        // to notice if something changes the albums again.
        const auto areRight = [&] {
            bool all = shown("New") == QStringList("new");
            forEachCase([&](const auto &one, const QString &folder) { all &= shown(folder) == one.now; });
            return all;
        };
        const bool hasMerged = QTest::qWaitFor(areRight, 10'000);
        EXPECT_TRUE(hasMerged);
        RunLoop::runFor(0.1);
        forEachCase([&](const auto &one, const QString &folder) { EXPECT_EQ(shown(folder), one.now); });
        EXPECT_EQ(shown("New"), QStringList("new"));
    }
}

TEST_F(AlbumTests, GroupsAreReadOnceTheirServerAnswers)
{
    pmrToken group;
    ASSERT_EQ(albums->addGroup("Trips", 0, &group), 0);
    make("Best", {}, group.catID);
    const VolumeTable table;
    // Only the folder of the group is declared to be on a server. The group can't be read while
    // that server hangs, so its album isn't found at first and the lookup gives 0.
    ASSERT_TRUE(table.write(
        "[{\"mountPath\": \"" + QDir::cleanPath(albums->path(group)).toUtf8() + "\", \"network\": true}]"));
    HangingServer server;
    platform::neverWait();
    EXPECT_EQ(restart("Best"), 0u);
    server.answerAgain();
    EXPECT_TRUE(QTest::qWaitFor([&] {
        // The notification is posted again in each attempt, because the server may not be noticed
        // as back at the first one.
        Notifications::center().post(Notify::MountsChanged);
        return albums->findAlbumByName("Best") != 0;
    }));
    platform::neverWait(false);
}

TEST_F(AlbumTests, OfTheSameNameAreToldApartAfterARestart)
{
    pmrToken group;
    ASSERT_EQ(albums->addGroup("Trips", 0, &group), 0);
    // The persistent ID has to tell the two albums apart by more than their name. The one in the
    // group has one parent and the one at the top has none. The slash belongs to the name here and
    // doesn't make a group.
    const QString inGroup = item(make("Rome 3/24", {}, group.catID))->persistentID();
    const QString atTop = item(make("Rome 3/24"))->persistentID();
    albums->load();
    for (const auto &[id, groups] : {std::pair(inGroup, 1), {atTop, 0}}) {
        const ItemRef album = VextalItem::itemWithPersistentID(id);
        ASSERT_TRUE(album) << id.toStdString();
        EXPECT_EQ(album->parents().size(), groups);
    }
}

TEST_F(AlbumTests, KeepItemsOfSeveralCatalogsInTheirOrder)
{
    const quint32 album = make("Best", {two("x/d.jpg"), one("DCIM/c.jpg"), one("a.jpg")});
    // a.jpg is already in the album, so it stays at the end; only b.jpg is inserted before c.jpg.
    // The count is therefore 4 and not 5.
    EXPECT_EQ(albums->addItems({one("a.jpg"), one("DCIM/b.jpg")}, album, &*one("DCIM/c.jpg")), 0);
    const QStringList order = {"Card:x:d.jpg", "Disk:DCIM:b.jpg", "Disk:DCIM:c.jpg", "Disk:a.jpg"};
    EXPECT_EQ(shown(album), order);
    EXPECT_EQ(albums->badge({ItemClass::Album, album, 0}), 4);
    EXPECT_EQ(VextalItem::itemCreateMetaItem(ItemClass::Album, album)->objectInfoString(), "4 items");
    // The lower-case name finds the album too.
    EXPECT_EQ(shown(restart("best")), order);

    const quint32 again = albums->findAlbumByName("Best");
    // The moved photos keep the order they have in the album, not the one in the list: a.jpg is
    // given first, but b.jpg stood before it and still does. Without a photo to move them before,
    // as in the next call, they go to the end.
    EXPECT_EQ(albums->moveItems({one("a.jpg"), one("DCIM/b.jpg")}, again, &*two("x/d.jpg")), 0);
    EXPECT_EQ(
        shown(again), QStringList({"Disk:DCIM:b.jpg", "Disk:a.jpg", "Card:x:d.jpg", "Disk:DCIM:c.jpg"}));
    EXPECT_EQ(albums->moveItems({one("a.jpg")}, again, nullptr), 0);
    EXPECT_EQ(albums->removeItems({one("DCIM/b.jpg")}, again), 0);
    EXPECT_EQ(shown(restart("Best")), QStringList({"Card:x:d.jpg", "Disk:DCIM:c.jpg", "Disk:a.jpg"}));
}

TEST_F(AlbumTests, ReferencesFollowTheirItemsEvenInClosedAlbums)
{
    const SampleVolume volume(library, {{"p/x.jpg"}, {"p/y.jpg"}, {"p/z.jpg"}, {"q/z.jpg"}, {"r/s/z.jpg"}});
    make("Best",
        {volume.at("p/x.jpg"), volume.at("p/y.jpg"), volume.at("p/z.jpg"), volume.at("q/z.jpg"),
            volume.at("r/s/z.jpg")});
    albums->load();
    // The manager hasn't seen this file, as it was written after the load. References in it must
    // be changed all the same, and it has to end up with the same contents as the album that the
    // manager knows.
    writeFile(file("Theirs"), contentOf(file("Best"))); // another computer has just added it
    ASSERT_EQ(volume.at("p/x.jpg")->renameTo("new.jpg", true), 0);
    ASSERT_EQ(volume.at("p")->renameTo("Photos", true), 0);
    RunLoop::runFor(0.01);
    const quint32 folder = volume.id("q");
    // The ID of the photo is looked up by its new path, since its folder was renamed just before.
    // Of the five references, the two to deleted photos disappear, one of them with its folder r.
    // Two of the remaining three are then in q.
    ASSERT_EQ(dbMoveCatItemToNewFolder(volume.id(), volume.id("Photos/y.jpg"), folder), 0);
    ASSERT_EQ(volume.at("Photos/z.jpg")->pleaseDelete(), 0);
    ASSERT_EQ(volume.at("r")->pleaseDelete(), 0);
    RunLoop::runFor(0.01);

    const QByteArray text = contentOf(file("Best"));
    EXPECT_TRUE(text.contains("<iName>new.jpg</iName>"));
    EXPECT_TRUE(text.contains("<iPFolder>Photos</iPFolder>"));
    EXPECT_EQ(text.count("<iPFolder>q</iPFolder>"), 2);
    EXPECT_EQ(text.count("<item>"), 3);
    EXPECT_EQ(contentOf(file("Theirs")), text);
    EXPECT_EQ(shown(restart("Best")), QStringList({"Disk:Photos:new.jpg", "Disk:q:y.jpg", "Disk:q:z.jpg"}));
}

TEST_F(AlbumTests, PhotosStayWhenTheirFilesAreRenamedOrMoved)
{
    const quint32 id = disk->itemID();
    // Looks up the catalog and the item anew in each call, because IDs change with each step of
    // this test.
    const auto at = [&](const char *path) { return itemAt(CatalogList::singleton().find(id), path); };
    const quint32 album = make("Best", {one("Trip/DCIM/b.jpg"), one("a.jpg"), one("DCIM/c.jpg")});
    quint32 sorted = 0;
    ASSERT_EQ(dbCatItemAddItem(id, 0, {"Sorted", true}, &sorted), 0);
    // The top-level DCIM gets another name first, which makes room for the DCIM inside Trip when
    // that moves to the top below.
    ASSERT_EQ(dbCatItemFilesWereRenamed(id, {{at("DCIM"), "Old"}, {at("a.jpg"), "1.jpg"}}), 0);
    QHash<quint32, quint32> newIDs;
    const quint32 trip = at("Trip"), dcim = at("Trip/DCIM");
    // All three moves use the IDs from before the call. Trip goes into Sorted, its DCIM goes to
    // the top instead of along with it, and 1.jpg goes into that DCIM, although that folder is
    // moved by the same call. newIDs leads from the old IDs to the new ones.
    ASSERT_EQ(dbCatItemFilesWereMoved(id, {{trip, sorted}, {dcim, 0}, {at("1.jpg"), dcim}}, &newIDs), 0);
    EXPECT_EQ(newIDs.value(trip), at("Sorted/Trip"));
    EXPECT_EQ(newIDs.value(dcim), at("DCIM"));
    RunLoop::runFor(0.01);
    const QStringList now{"Disk:DCIM:b.jpg", "Disk:DCIM:1.jpg", "Disk:Old:c.jpg"};
    EXPECT_EQ(shown(album), now);
    EXPECT_EQ(shown(restart("Best")), now);
}

TEST_F(AlbumTests, KeepTheirPhotosWhenAnUpdateChangesTheIDs)
{
    const quint32 album = make("Best", {one("Trip/DCIM/b.jpg"), one("a.jpg"), one("DCIM/b.jpg")});
    const QStringList order = shown(album);
    // The new file and folder at the front shift the IDs of everything after them. Two photos of
    // the album are called b.jpg, so names without folders wouldn't be enough to find them again.
    const std::vector<SampleFile> files = {
        {"0.jpg"}, {"0/b.jpg"}, {"a.jpg"}, {"DCIM/b.jpg"}, {"Trip/DCIM/b.jpg"}};
    update(disk, files);
    EXPECT_EQ(shown(album), order);
    EXPECT_EQ(shown(restart("Best")), order);
}

TEST_F(AlbumTests, KeepPhotosThatAnUpdateFindsMovedOrRenamed)
{
    const ItemRef trips = library.add("Trips",
        {{"in/a.jpg", 11}, {"in/b.jpg", 12}, {"in/c.jpg", 13}, {"copy/d.jpg", 14}, {"keep/d.jpg", 14},
            {"in/burst1.raw", 15}, {"in/burst2.raw", 15}},
        nullptr, bornBySize);
    ItemList photos;
    for (const char *path : {"in/c.jpg", "copy/d.jpg", "in/b.jpg", "in/a.jpg", "in/burst1.raw"})
        photos << itemAt(trips, path);
    const quint32 album = make("Best", photos);
    ASSERT_EQ(shown(album).size(), 5);
    // By size, c.jpg is now in/renamed.jpg, b.jpg is in new, and a.jpg is in 0. Size 14 remains
    // only in keep, where it was before, so the copy is gone. Size 15 belonged to two photos of a
    // burst, and one file is left; as nobody can say which it is, the album doesn't take it.
    update(trips,
        {{"0/other.jpg", 1}, {"0/a.jpg", 11}, {"in/renamed.jpg", 13}, {"keep/d.jpg", 14}, {"new/b.jpg", 12},
            {"in/best.raw", 15}},
        bornBySize);
    const QStringList left{"Trips:in:renamed.jpg", "Trips:new:b.jpg", "Trips:0:a.jpg"};
    EXPECT_EQ(shown(album), left); // the other copy was never in the album
    // Moves the renamed photo once more, which has to be followed from its last known place. The
    // photo of the burst also moves and must still not appear.
    update(trips,
        {{"0/other.jpg", 1}, {"0/a.jpg", 11}, {"out/again.jpg", 13}, {"keep/d.jpg", 14}, {"new/b.jpg", 12},
            {"out/best.raw", 15}},
        bornBySize);
    const QStringList now{"Trips:out:again.jpg", "Trips:new:b.jpg", "Trips:0:a.jpg"};
    EXPECT_EQ(shown(album), now); // its folder was renamed too
    EXPECT_EQ(shown(restart("Best")), now);
}

TEST_F(AlbumTests, KeepTheirPhotosWhateverHappensWhileAnUpdateIsSaved)
{
    const VolumeTable table;
    ASSERT_TRUE(table.write(
        "[{\"mountPath\": \"" + QDir::cleanPath(library.path("")).toUtf8() + "\", \"network\": true}]"));
    std::optional<HangingServer> server;
    const auto post = [](const Notification<pmrToken> &name) {
        return [&name](const pmrToken &catalog) { Notifications::center().post(name, catalog); };
    };
    const auto nothing = [](const pmrToken &) {};
    // Things that can happen right before or right after the save, when the catalog already has
    // its new contents but the albums haven't heard of it.
    const struct {
        const char *what;
        std::function<void(const pmrToken &)> before, after; // the save
    } cases[] = {
        {"windows hear of an earlier update", post(Notify::CatalogUpdated), nothing},
        {"the albums' server begins to hang", nothing,
            [&](const pmrToken &) {
                server.emplace();
                platform::neverWait();
            }},
    };
    for (const auto &[what, before, after] : cases) {
        SCOPED_TRACE(what);
        const ItemRef trips =
            library.add(what, {{"a.jpg", 11}, {"b.jpg", 12}, {"c.jpg", 13}}, nullptr, bornBySize);
        const quint32 album = make(what, {itemAt(trips, "a.jpg")});
        Notifications::center().post(Notify::CatalogWillUpdate, trips->token());
        before(trips->token());
        NewCatalog exchanged;
        // a.jpg and b.jpg have exchanged their names: size 11, the album's photo, is now b.jpg.
        // Since a.jpg still exists, an album that merely kept the name would show the wrong photo.
        exchanged.data = sampleItems({{"0.jpg", 10}, {"a.jpg", 12}, {"b.jpg", 11}, {"c.jpg", 13}});
        bornBySize(exchanged);
        // The test saves the update itself and posts the notifications before and after it, so
        // that each case can put its event exactly between them.
        ASSERT_EQ(lsDoAnUpdate(std::move(exchanged), trips->itemID()), 0);
        after(trips->token());
        Notifications::center().post(Notify::CatalogUpdated, trips->token());
        platform::neverWait(false);
        server.reset();
        EXPECT_EQ(shown(album), QStringList(what + QString(":b.jpg")));
        Notifications::center().post(Notify::MountsChanged);
        EXPECT_EQ(shown(restart(what)), QStringList(what + QString(":b.jpg")));
    }
}

TEST_F(AlbumTests, UndoMeansTheSamePhotosAfterTheyHaveExchangedNames)
{
    const std::vector<SampleFile> before = {{"a.jpg", 11}, {"b.jpg", 12}, {"c.jpg", 13}},
                                  exchanged = {{"a.jpg", 12}, {"b.jpg", 11}, {"c.jpg", 13}};
    const ItemRef trips = library.add("Trips", before, nullptr, bornBySize);
    const quint32 album = make("Best", {itemAt(trips, "a.jpg"), itemAt(trips, "c.jpg")});
    // Adds size 12. After the exchange this photo is called a.jpg, so undoing has to remove a.jpg
    // and leave b.jpg, which is size 11. Later b.jpg is removed, the names change back, and
    // undoing has to return the same photo as a.jpg.
    EXPECT_EQ(albums->addItems({itemAt(trips, "b.jpg")}, album), 0);
    update(trips, exchanged, bornBySize);
    UndoManager::singleton().undo();
    EXPECT_EQ(shown(album), QStringList({"Trips:b.jpg", "Trips:c.jpg"}));
    EXPECT_EQ(albums->removeItems({itemAt(trips, "b.jpg")}, album), 0);
    update(trips, before, bornBySize);
    UndoManager::singleton().undo();
    EXPECT_EQ(shown(album), QStringList({"Trips:a.jpg", "Trips:c.jpg"}));
}

// The save ends on its own thread, even while an album is looking for its items.
TEST_F(AlbumTests, FindTheirPhotosInTheVersionThatTheyKnow)
{
    const ItemRef trips = library.add("Trips", {{"a.jpg", 11}, {"b.jpg", 12}}, nullptr, bornBySize);
    make("Best", {itemAt(trips, "a.jpg")});
    FormerVersions former;
    AlbumContent album = AlbumContent::decode(contentOf(file("Best")), &former);
    album.findItems();
    const std::vector<pmrToken> before = album.tokens();
    const auto known = FormerVersion::of(CatalogSnapshot(trips->itemID()));
    // Says which version of the catalog the album's tokens belong to. With it, findItems keeps the
    // old tokens although a newer version has been saved; they change only when followUpdate is
    // told of both versions.
    former.emplace(trips->itemID(), known);
    NewCatalog exchanged;
    exchanged.data = sampleItems({{"0.jpg", 10}, {"a.jpg", 12}, {"b.jpg", 11}});
    bornBySize(exchanged);
    ASSERT_EQ(lsDoAnUpdate(std::move(exchanged), trips->itemID()), 0);
    album.findItems();
    EXPECT_EQ(album.tokens(), before);

    const CatalogSnapshot now(trips->itemID());
    for (int times = 0; times < 2; ++times) { // several events can tell of the same update
        // In the second round the update must have no effect. The photo has gone from a.jpg to
        // b.jpg, and following the same exchange again would lead it back to a.jpg, which is now
        // the other photo.
        album.followUpdate(*known, now);
        EXPECT_EQ(album.tokens(), std::vector{itemAt(trips, "b.jpg")->token()});
        album.findItems();
    }
}

TEST_F(AlbumTests, GetNoOtherPhotosFromAnUpdateByAnotherComputer)
{
    const quint32 album = make("Best", {one("a.jpg")});
    const ItemRef chosen = one("DCIM/b.jpg");
    const CatalogRef catalog = CatalogList::singleton().find(disk->itemID());
    ASSERT_EQ(lsSaveOneCatalog(catalog->id()), 0);
    CatalogRef theirs;
    // Opens the same catalog file a second time, as another computer would, and saves an update
    // there. The new 0.jpg at the front shifts the IDs, while the catalog in memory still has the
    // old ones.
    ASSERT_EQ(CatalogStorage::open(catalog->path(), 0, &theirs), 0);
    theirs->setPlace(0, "theirs", catalog->path());
    const NewCatalog update = {
        theirs->block(), theirs->fields(), sampleItems({{"0.jpg"}, {"a.jpg"}, {"DCIM/b.jpg"}}), {}};
    ASSERT_EQ(CatalogStorage::replace(theirs, update), 0);
    const ItemRef renamed = one("a.jpg");
    // This name is not yet saved when the other update is read, so the reload has to bring both
    // together. The album must show the photo under its new name.
    ASSERT_EQ(dbSetCatalogItemName(disk->itemID(), renamed->itemSubID(), "Lake", false), 0);
    Notifications::center().post(Notify::ItemRenamed, renamed->token());
    ASSERT_EQ(CatalogStorage::reload(*catalog), 0);
    // `chosen` was picked before the reload, so its ID can belong to another photo now. Adding is
    // refused until the event loop has run and the photo has been looked up again.
    EXPECT_EQ(albums->addItems({chosen}, album), Result::UpdateOvertaken);
    EXPECT_EQ(shown(album), QStringList("Disk:Lake"));
    RunLoop::runFor(0);
    EXPECT_EQ(albums->addItems({one("DCIM/b.jpg")}, album), 0);
    EXPECT_EQ(shown(restart("Best")), QStringList({"Disk:Lake", "Disk:DCIM:b.jpg"}));
}

TEST_F(AlbumTests, MissingItemsAreKeptAndReappear)
{
    const quint32 album = make("Best", {two("x/d.jpg"), one("a.jpg")});
    const QString path = card->currentPath(false), aside = library.path("aside");
    ASSERT_EQ(lsSaveOneCatalog(card->itemID()), 0);
    ASSERT_TRUE(QFile::copy(path, aside));
    killCatalog(card->itemID(), false);
    EXPECT_EQ(shown(album), QStringList("Disk:a.jpg"));
    EXPECT_EQ(albums->badge({ItemClass::Album, album, 0}), 1);
    // The reference to the missing d.jpg is kept in its place although it isn't shown or counted.
    // That is why the photo comes back in front of c.jpg and not at the end.
    EXPECT_EQ(albums->addItems({one("DCIM/c.jpg")}, album, &*one("a.jpg")), 0);
    EXPECT_EQ(shown(album), QStringList({"Disk:DCIM:c.jpg", "Disk:a.jpg"}));

    QFile::remove(path);
    ASSERT_TRUE(QFile::copy(aside, path));
    ASSERT_EQ(library.database->addNewCatalogFile(path), 0);
    EXPECT_EQ(shown(album), QStringList({"Card:x:d.jpg", "Disk:DCIM:c.jpg", "Disk:a.jpg"}));
}

TEST_F(AlbumTests, PhotosReturnWithTheNewerCopyOfTheirCatalog)
{
    quint32 catalog = disk->itemID(), added = 0;
    const QString path = disk->currentPath(false), older = library.path("older"),
                  newer = library.path("newer");
    ASSERT_EQ(lsSaveOneCatalog(catalog), 0);
    ASSERT_TRUE(QFile::copy(path, older));
    // This photo is added after the older copy was made, so only the newer copy contains it.
    ASSERT_EQ(dbCatItemAddItem(catalog, 0, {"new.jpg"}, &added), 0);
    const quint32 album = make("Best", {VextalItem::itemWithCatItem(catalog, added)});
    ASSERT_EQ(lsSaveOneCatalog(catalog), 0);
    ASSERT_TRUE(QFile::copy(path, newer));
    const auto replaceWith = [&](const QString &copy) {
        // The former version has to be taken before the catalog is removed. Adding the file can
        // give the catalog another ID, which is stored in `catalog` for the next replacement, and
        // catalogWasReplaced leads the albums from one to the other.
        FormerVersion former{CatalogSnapshot(catalog)};
        killCatalog(catalog, false);
        QFile::remove(path);
        ASSERT_TRUE(QFile::copy(copy, path));
        ASSERT_EQ(library.database->addNewCatalogFile(path, &catalog), 0);
        albums->catalogWasReplaced(former, catalog);
    };
    replaceWith(older);
    EXPECT_EQ(shown(album), QStringList());
    replaceWith(newer);
    EXPECT_EQ(shown(album), QStringList("Disk:new.jpg"));
}

TEST_F(AlbumTests, AComputerThatFellAsleepIsAwaitedOnlyOnce)
{
    const QStringList names = {"1", "2", "3", "4", "5"};
    for (const QString &name : names)
        make(name, {one("a.jpg")});
    std::optional<platform::LockFile> asleep(std::in_place);
    // Takes the lock of the albums' folder and keeps it, like a computer that fell asleep while
    // saving. All five albums need this lock, so waiting for it separately for each would soon add
    // up.
    ASSERT_EQ(asleep->take(QFileInfo(file("1")).path().toUtf8() + "/.tavrolind.lock"), 0);
    const auto secondsToRename = [&, id = one("a.jpg")->itemSubID()](const QByteArray &name) {
        QElapsedTimer time;
        time.start();
        EXPECT_EQ(dbCatItemFilesWereRenamed(disk->itemID(), {{id, name}}), 0);
        albums->saveNow();
        return double(time.elapsed()) / 1000;
    };
    // The first attempt may wait for the lock, but the next must give up almost at once. Once the
    // lock is free, one save has to write the last name, c.jpg, into all five files.
    EXPECT_LT(secondsToRename("b.jpg"), 4);
    EXPECT_LT(secondsToRename("c.jpg"), 1);
    asleep.reset();
    albums->saveNow();
    for (const QString &name : names)
        EXPECT_TRUE(contentOf(file(name)).contains("<iName>c.jpg</iName>")) << name.toStdString();
}

TEST_F(AlbumTests, ADifferentPhotoWithTheSameNameIsNeverShown)
{
    const quint32 album = make("Best", {one("DCIM/b.jpg")});
    // DCIM/b.jpg is gone, and Other/b.jpg merely has the same name. The album shows nothing, but
    // its file still names the old folder, so the photo can return.
    update(disk, {{"Other/b.jpg"}, {"a.jpg"}});
    EXPECT_EQ(shown(album), QStringList());
    EXPECT_TRUE(contentOf(file("Best")).contains("<iPFolder>DCIM</iPFolder>"));

    const quint32 again = restart("Best");
    EXPECT_EQ(albums->badge({ItemClass::Album, again, 0}), 0);
    EXPECT_EQ(shown(again), QStringList());
}

TEST_F(AlbumTests, AMissingPhotoComesBackOnlyAsANewFile)
{
    // Copied in the same minute, so creation dates don't tell these photos apart.
    const auto copiedTogether = [](NewCatalog &catalog) {
        for (quint64 index = 0; index < catalog.data.count(); ++index) {
            ItemRecord record = *catalog.data.recordAt(index);
            // With equal creation dates, the modification date and the size are what is left to
            // compare. Size 11 gives 20,000,011, so photos of different sizes still differ.
            record.created = 30'000'000;
            record.modified = 20'000'000 + TMTime(record.size());
            memSetItem(catalog.data.items, index, &record);
        }
    };
    const struct {
        const char *what;
        std::vector<SampleFile> files;
        const char *shown;
    } cases[] = {
        {"it was put back",
            {{"0.jpg", 10}, {"Lake/a.jpg", 11}, {"Lake/b.jpg", 12}, {"Sea/c.jpg", 13}, {"Hill/a.jpg", 14}},
            "Lake:a.jpg"},
        {"another photo got its name", {{"Lake/a.jpg", 12}, {"Sea/c.jpg", 13}}, nullptr},
        {"another photo got its name and its old ID", {{"Sea/a.jpg", 13}, {"Lake/b.jpg", 12}}, nullptr},
        {"another folder got its folder's name", {{"Lake/a.jpg", 14}, {"River/b.jpg", 12}}, nullptr},
    };
    for (const auto &[what, files, path] : cases) {
        SCOPED_TRACE(what);
        const ItemRef trips =
            library.add(what, {{"Lake/a.jpg", 11}, {"Lake/b.jpg", 12}, {"Sea/c.jpg", 13}, {"Hill/a.jpg", 14}},
                nullptr, copiedTogether);
        const quint32 album = make(what, {itemAt(trips, "Lake/a.jpg")});
        // First the photo disappears, then the files of the case are found. Only the first case
        // has size 11 again; in the others, a different photo has taken its name, its name and
        // place in the order, or its folder's name. There the path is null and the album has to
        // stay empty.
        update(trips, {{"Lake/b.jpg", 12}, {"Sea/c.jpg", 13}, {"Hill/a.jpg", 14}}, copiedTogether);
        EXPECT_EQ(shown(album), QStringList());
        update(trips, files, copiedTogether);
        const QStringList wanted = path ? QStringList(what + QString(":") + path) : QStringList();
        EXPECT_EQ(shown(album), wanted);
        EXPECT_EQ(shown(restart(what)), wanted);
    }
}

TEST_F(AlbumTests, AMissingPhotoDoesNotComeBackAsARenamedOne)
{
    const ItemRef trips = library.add("Trips", {{"Lake/a.jpg", 11}, {"Lake/b.jpg", 12}});
    const quint32 album = make("Best", {itemAt(trips, "Lake/a.jpg")});
    update(trips, {{"Lake/b.jpg", 12}});
    // b.jpg now has the name and the folder that the album remembers for the missing photo. It was
    // in the catalog all the time under another name, so it can't be the one that is missing.
    ASSERT_EQ(
        dbCatItemFilesWereRenamed(trips->itemID(), {{itemAt(trips, "Lake/b.jpg")->itemSubID(), "a.jpg"}}), 0);
    RunLoop::runFor(0);
    EXPECT_EQ(shown(album), QStringList());
    EXPECT_EQ(shown(restart("Best")), QStringList());
}

// Albums are saved at once, catalogs a minute later. Another computer's update can also reach albums first.
TEST_F(AlbumTests, KeepPhotosWhoseNewPlaceTheCatalogDoesNotKnowYet)
{
    const std::vector<SampleFile> before = {{"a.jpg", 11}, {"b.jpg", 12}, {"Sea/c.jpg", 13}};
    const std::vector<SampleFile> renamed = {
        {"0.jpg", 10}, {"a.jpg", 11}, {"new.jpg", 12}, {"Sea/c.jpg", 13}};
    const std::vector<SampleFile> moved = {
        {"0.jpg", 10}, {"a.jpg", 11}, {"Sea/b.jpg", 12}, {"Sea/c.jpg", 13}};
    const struct {
        const char *what;
        std::function<void(const ItemRef &)> change;
        const std::vector<SampleFile> &now;
        const char *shown;
    } cases[] = {
        {"renamed before a crash",
            [](const ItemRef &trips) {
                const quint32 photo = itemAt(trips, "b.jpg")->itemSubID();
                EXPECT_EQ(dbCatItemFilesWereRenamed(trips->itemID(), {{photo, "new.jpg"}}), 0);
            },
            renamed, ":new.jpg"},
        {"moved before a crash",
            [](const ItemRef &trips) {
                const quint32 photo = itemAt(trips, "b.jpg")->itemSubID();
                const quint32 sea = itemAt(trips, "Sea")->itemSubID();
                QHash<quint32, quint32> newIDs;
                EXPECT_EQ(dbCatItemFilesWereMoved(trips->itemID(), {{photo, sea}}, &newIDs), 0);
                // Moving has to give the photo another ID, or the case wouldn't try what it is
                // meant to. A photo that is absent from the table counts as unchanged and fails
                // here.
                EXPECT_NE(newIDs.value(photo, photo), photo);
            },
            moved, ":Sea:b.jpg"},
        {"found by another computer", [&](const ItemRef &trips) { update(trips, renamed, bornBySize); },
            renamed, ":new.jpg"},
    };
    for (const auto &[what, change, now, path] : cases) {
        SCOPED_TRACE(what);
        const ItemRef trips = library.add(what, before, nullptr, bornBySize);
        make(what, {itemAt(trips, "b.jpg")});
        change(trips);
        RunLoop::runFor(0.01);
        const QByteArray saved = contentOf(file(what));
        // Makes the album newer than the catalog. The album is emptied and loaded first, so that
        // the manager has nothing that could follow the catalog back to its old state. Then the
        // saved album is put back and read.
        const auto crash = [&] {
            writeFile(file(what), AlbumContent::emptyFile());
            albums->load();
            update(trips, before, bornBySize);
            writeFile(file(what), saved);
            return restart(what);
        };
        const quint32 album = crash();
        EXPECT_EQ(shown(album), QStringList());
        // The catalog can catch up in two ways: by an update that finds all the files, as here, or
        // by the same change happening again, as below. Until then the album is empty, because it
        // doesn't fall back on a photo with a similar name.
        update(trips, now, bornBySize);
        EXPECT_EQ(shown(album), QStringList(what + QString(path)));

        const quint32 again = crash();
        EXPECT_EQ(shown(again), QStringList());
        change(trips); // as when people update only a folder
        RunLoop::runFor(0.01);
        EXPECT_EQ(shown(again), QStringList(what + QString(path)));
        EXPECT_EQ(shown(restart(what)), QStringList(what + QString(path)));
    }
}

// The catalog is saved first, so albums still have the names and IDs from before the update.
TEST_F(AlbumTests, KeepPhotosIfTheProgramCrashesOnceAnUpdateIsSaved)
{
    const ItemRef trips = library.add(
        "Trips", {{"a.jpg", 11}, {"b.jpg", 12}, {"c.jpg", 13}, {"d.jpg", 14}}, nullptr, bornBySize);
    make("Best", {itemAt(trips, "c.jpg"), itemAt(trips, "b.jpg"), itemAt(trips, "a.jpg")});
    const QByteArray saved = contentOf(file("Best"));
    // By size, c.jpg is now Sea/new.jpg, b.jpg is a.jpg, a.jpg is b.jpg, and d.jpg has become
    // c.jpg. Each name in the old album file thus exists again, but for another photo. Writing
    // that file back gives the state after a crash between the two saves.
    update(
        trips, {{"0.jpg", 10}, {"a.jpg", 12}, {"b.jpg", 11}, {"Sea/new.jpg", 13}, {"c.jpg", 14}}, bornBySize);
    const QStringList now = {"Trips:Sea:new.jpg", "Trips:a.jpg", "Trips:b.jpg"};
    writeFile(file("Best"), saved);
    const quint32 album = restart("Best");
    EXPECT_EQ(shown(album), now);
    EXPECT_EQ(albums->addItems({itemAt(trips, "0.jpg")}, album), 0); // which saves it
    EXPECT_EQ(shown(restart("Best")), now + QStringList("Trips:0.jpg"));

    writeFile(file("Best"), saved);
    const quint32 again = restart("Best");
    // Here a second update comes before the album has been shown. It must follow both updates in
    // turn: size 13, for example, goes from c.jpg to Sea/new.jpg and then to later.jpg.
    update(trips, {{"a.jpg", 12}, {"later.jpg", 13}, {"x.jpg", 11}}, bornBySize);
    EXPECT_EQ(shown(again), QStringList({"Trips:later.jpg", "Trips:a.jpg", "Trips:x.jpg"}));
}

TEST_F(AlbumTests, CannotBeCreatedWhereTheirFolderCannot)
{
    // A file stands where the folder should be, so the folder can't be made.
    writeFile(library.path("Shared.Database.Information"), "in the way");
    pmrToken added;
    EXPECT_EQ(albums->newAlbum("Best", 0, {}, &added), Result::WritePermission);
}

TEST_F(AlbumTests, TruncatedAndMaliciousFilesAreNotChanged)
{
    make("Best", {one("a.jpg"), one("DCIM/b.jpg")});
    const QByteArray whole = contentOf(file("Best"));
    // Each text comes with the number of photos that can still be read from it. Three quarters of
    // an album with two photos contain one complete item.
    const std::vector<std::pair<QByteArray, qsizetype>> files = {
        {"", 0},
        {"no album", 0},
        {whole.first(whole.size() * 3 / 4), 1},
        {"<VextalAlbum><item><item><item>", 0},
        {QByteArray(100'000, '<'), 0},
        {whole.first(whole.indexOf("<uuid>")) + QByteArray("\0\xff\xfe", 3), 0},
    };
    for (const auto &[text, count] : files) {
        writeFile(file("Best"), text);
        const quint32 album = restart("Best");
        EXPECT_EQ(shown(album).size(), count) << text.first(std::min<qsizetype>(text.size(), 60)).constData();
        EXPECT_EQ(albums->mark(item(album)->token()), " (incomplete)");
        // An incomplete album takes no more photos, since saving it would lose what couldn't be
        // read. Storing a sort order must not rewrite such a file either.
        EXPECT_NE(albums->addItems({one("DCIM/c.jpg")}, album), 0);
        albums->storeSort(album, {"name", true});
        if (!text.startsWith("<VextalAlbum>")) { // the values in an album's own element may change
            EXPECT_EQ(contentOf(file("Best")), text);
        }
    }
}

TEST_F(AlbumTests, DamagedFilesAreHarmless)
{
    make("Best", {one("a.jpg"), two("x/d.jpg"), one("DCIM/b.jpg")});
    const QByteArray whole = contentOf(file("Best"));
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        AlbumContent album = AlbumContent::decode(fuzzer.damaged(whole));
        album.findItems();
        const size_t count = album.items().size();
        // Damage can make items unreadable but never adds to the three that were there, and an
        // item gives at most one token. An album that counts as whole must keep its number of
        // items when it is written and read again.
        ASSERT_LE(album.tokens().size(), count);
        ASSERT_LE(count, 3);
        if (album.isWhole()) { // incomplete albums are never written
            ASSERT_EQ(AlbumContent::decode(album.encode()).items().size(), count);
        }
    }
}

TEST_F(AlbumTests, ChangesFromAnotherComputerAreReadBeforeOursAreSaved)
{
    const quint32 album = make("Best", {one("a.jpg")});
    make("Theirs", {two("x/d.jpg"), one("a.jpg")});
    // The file changes behind the manager's back. Adding has to read it first: the result has the
    // other computer's photos in their order, with ours after them.
    writeFile(file("Best"), contentOf(file("Theirs")));
    EXPECT_EQ(albums->addItems({one("DCIM/b.jpg")}, album), 0);
    EXPECT_EQ(shown(album), QStringList({"Card:x:d.jpg", "Disk:a.jpg", "Disk:DCIM:b.jpg"}));

    Announcements heard;
    writeFile(file("Best"), contentOf(file("Theirs")));
    albums->refresh();
    EXPECT_EQ(heard.taken(), QStringList("albumItemsChanged cMAL " + QString::number(album)));
    EXPECT_EQ(shown(album), QStringList({"Card:x:d.jpg", "Disk:a.jpg"}));

    // The manager knows this album by its contents, so it finds it under the new name. Below, the
    // files even exchange their names by way of x, and the same ID then stands for "Theirs".
    EXPECT_TRUE(QFile::rename(file("Best"), file("Finest")));
    EXPECT_EQ(albums->addItems({one("DCIM/b.jpg")}, album), 0);
    EXPECT_EQ(shown(album), QStringList({"Card:x:d.jpg", "Disk:a.jpg", "Disk:DCIM:b.jpg"}));

    EXPECT_TRUE(QFile::rename(file("Finest"), file("x")) && QFile::rename(file("Theirs"), file("Finest"))
        && QFile::rename(file("x"), file("Theirs")));
    EXPECT_EQ(albums->addItems({one("DCIM/c.jpg")}, album), 0);
    EXPECT_EQ(item(album)->name(), "Theirs");
    EXPECT_EQ(
        shown(album), QStringList({"Card:x:d.jpg", "Disk:a.jpg", "Disk:DCIM:b.jpg", "Disk:DCIM:c.jpg"}));

    QFile::remove(file("Theirs"));
    // A deleted album isn't made again by adding to it; the call fails and no file appears.
    EXPECT_EQ(albums->addItems({one("DCIM/b.jpg")}, album), Result::DeletedMeanwhile);
    EXPECT_FALSE(QFile::exists(file("Theirs")));
}

// The other computer has read the album, and is about to save it.
TEST_F(AlbumTests, GetWhatTwoComputersAddAtTheSameMoment)
{
    using namespace std::chrono_literals;
    const quint32 album = make("Best", {one("a.jpg")});
    make("Theirs", {one("a.jpg"), two("x/d.jpg")});
    const QByteArray lock =
        fileSystemPath(library.path("Shared.Database.Information/Albums/.tavrolind.lock"));
    for (const auto saving : {50ms, 1000ms}) { // the second opens a panel
        platform::LockFile theirTurn;
        // The lock is taken before the thread starts, so our change can't come first. The other
        // thread writes its version and then gives the lock back; adding has to wait for that and
        // read the file afterwards, or d.jpg would be lost. Each round begins with the other
        // computer's file, so both end with the same three photos.
        ASSERT_EQ(theirTurn.take(lock), 0);
        std::thread other([&] {
            std::this_thread::sleep_for(saving);
            writeFile(file("Best"), contentOf(file("Theirs")));
            theirTurn.release();
        });
        EXPECT_EQ(albums->addItems({one("DCIM/b.jpg")}, album), 0);
        other.join();
        EXPECT_EQ(shown(album), QStringList({"Disk:a.jpg", "Card:x:d.jpg", "Disk:DCIM:b.jpg"}));
        EXPECT_FALSE(QFile::exists(QString::fromUtf8(lock)));
    }
}

TEST_F(AlbumTests, AnAlbumThatIsFirstReadAfterAnExchangeDoesNotReplaceTheOther)
{
    make("Best", {one("a.jpg")});
    make("Theirs", {two("x/d.jpg"), two("x/b.jpg")});
    // Since the load, nothing has read this album, so the manager knows its name but not its
    // contents. After the exchange the ID therefore means whatever is called Best now, which has
    // two photos. The other file must not change.
    const quint32 album = restart("Best");
    EXPECT_TRUE(QFile::rename(file("Best"), file("x")) && QFile::rename(file("Theirs"), file("Best"))
        && QFile::rename(file("x"), file("Theirs")));
    const QByteArray theirs = contentOf(file("Theirs"));
    EXPECT_EQ(albums->badge(item(album)->token()), 2); // the library shows it
    albums->refresh();
    EXPECT_EQ(albums->addItems({one("DCIM/b.jpg")}, album), 0);
    EXPECT_EQ(item(album)->name(), "Best");
    EXPECT_EQ(shown(album), QStringList({"Card:x:d.jpg", "Card:x:b.jpg", "Disk:DCIM:b.jpg"}));
    EXPECT_EQ(contentOf(file("Theirs")), theirs);
}

TEST_F(AlbumTests, PhotosAreAddedToARenamedAlbumAndNotToANewOneWithItsOldName)
{
    const quint32 album = make("Best", {one("a.jpg")});
    make("Other", {two("x/d.jpg"), two("x/b.jpg")});
    // Unlike in the test above, the manager made this album and knows what is in it. It has to
    // follow the file to Finest and leave the new Best alone, which is a copy of Other.
    EXPECT_TRUE(QFile::rename(file("Best"), file("Finest")) && QFile::copy(file("Other"), file("Best")));
    EXPECT_EQ(albums->addItems({one("DCIM/b.jpg")}, album), 0);
    EXPECT_EQ(item(album)->name(), "Finest");
    EXPECT_EQ(shown(album), QStringList({"Disk:a.jpg", "Disk:DCIM:b.jpg"}));
    EXPECT_EQ(contentOf(file("Best")), contentOf(file("Other")));
}

TEST_F(AlbumTests, AnAlbumThatSomebodyElseRenamesAndChangesStaysTheSame)
{
    const quint32 album = make("Best", {one("a.jpg"), one("DCIM/b.jpg")});
    make("More", {one("a.jpg"), two("x/d.jpg"), one("DCIM/b.jpg")});
    make("Other", {two("x/d.jpg")});
    const QByteArray more = contentOf(file("More")), other = contentOf(file("Other"));
    writeFile(file("Copy"), more);
    albums->refresh();
    EXPECT_EQ(item(album)->name(), "Best");
    // Best disappears while two new files appear. Finest contains both of its photos, Another
    // neither, so Finest is the same album under a new name. More and Copy have the same contents
    // as Finest, but they were already there beside Best.
    QFile::remove(file("Best"));
    writeFile(file("Another"), other);
    writeFile(file("Finest"), more);
    albums->refresh();
    EXPECT_EQ(item(album)->name(), "Finest");
    EXPECT_EQ(shown(album), QStringList({"Disk:a.jpg", "Card:x:d.jpg", "Disk:DCIM:b.jpg"}));
}

TEST_F(AlbumTests, CatalogedPhotosAreAddedToTheAlbumsTheyName)
{
    const quint32 id = disk->itemID();
    // A bar separates groups from each other and from the album. Both names made of dots lead to
    // one album whose file is called "-.", so that no path leads out of the folder. With Rome and
    // Best that makes three albums.
    for (const char *path : {"a.jpg", "DCIM/b.jpg"})
        albums->addToAlbumGroups(id, one(path)->itemSubID(), {"Travel|Italy|Rome", "Best", "|..|", ".."});
    EXPECT_EQ(albums->findAlbumByName("Rome"), 0u) << "saved for each photo";
    // Additions are collected and carried out when the event loop runs, so both photos are saved
    // together.
    RunLoop::runFor(0.01);
    EXPECT_EQ(shown(albums->findAlbumByName("Rome")), QStringList({"Disk:a.jpg", "Disk:DCIM:b.jpg"}));
    EXPECT_TRUE(QFile::exists(file("Travel/Italy/Rome")));
    EXPECT_TRUE(QFile::exists(file("-.")));
    // Other capitals still mean the same group, and the photo is already there, so the number of
    // albums stays the same.
    albums->addToAlbumGroups(id, one("a.jpg")->itemSubID(), {"travel|Italy|Rome"});
    RunLoop::runFor(0.01);
    EXPECT_EQ(albums->completeAlbumList().size(), 3);
}

TEST_F(AlbumTests, UndoOfAPresetAlsoRemovesThePhotosFromItsAlbums)
{
    const Installed<NotedWrites> tool;
    SampleVolume volume(library, {{"x.jpg"}, {"y.jpg"}});
    const ItemList photos = {volume.at("x.jpg"), volume.at("y.jpg")};
    const quint32 album = make("Best", {one("a.jpg")});
    {
        // Joins the changes to both photos and to the album into one step. It has to end before
        // undo is called, which is why it is in a block of its own.
        const UndoScope click;
        const ItemChange preset =
            changeOfPreset("<xmpCity>Oslo</xmpCity><xmpCatalogSet>Best</xmpCatalogSet>");
        EXPECT_TRUE(changeItems(photos, {}, [&](const VextalItem &) { return preset; }));
    }
    EXPECT_EQ(shown(album).size(), 3);
    EXPECT_EQ(photos[0]->iptcStringForType(IptcText::City), "Oslo");
    UndoManager::singleton().undo();
    EXPECT_EQ(shown(album), QStringList("Disk:a.jpg"));
    EXPECT_EQ(photos[0]->iptcStringForType(IptcText::City), QString());
    UndoManager::singleton().redo();
    EXPECT_EQ(shown(album).size(), 3);
}

TEST_F(AlbumTests, TargetAndOrderAreStoredAndAddingCanBeUndone)
{
    const quint32 album = make("Best", {one("a.jpg")});
    // Without a target album, adding fails.
    EXPECT_NE(albums->addItemsToTargetAlbum({one("a.jpg")}), 0);
    albums->setTargetAlbum(album);
    albums->storeSort(album, {"size", true});
    ASSERT_EQ(item(album)->setLabelIndex(4), 0);
    ASSERT_EQ(item(album)->renameTo("Better"), 0);
    const quint32 now = restart("Better");
    // The target has to survive both the new name and the new ID of the album.
    EXPECT_EQ(albums->targetAlbum(), now);
    EXPECT_EQ(albums->storedSort(now).key, "size");
    EXPECT_TRUE(albums->storedSort(now).backwards);
    EXPECT_EQ(item(now)->currentLabelIndex(), 4);

    EXPECT_EQ(albums->addItemsToTargetAlbum({one("a.jpg"), one("DCIM/b.jpg")}), 0);
    // Undoing removes only b.jpg. The other photo was in the album before, so it wasn't added by
    // this step.
    UndoManager::singleton().undo();
    EXPECT_EQ(shown(now), QStringList("Disk:a.jpg"));
    UndoManager::singleton().redo();
    EXPECT_EQ(shown(now), QStringList({"Disk:a.jpg", "Disk:DCIM:b.jpg"}));
    ASSERT_EQ(item(now)->pleaseDelete(), 0);
    EXPECT_EQ(albums->targetAlbum(), 0u);
    EXPECT_FALSE(one("a.jpg")->name().isNull());
}

TEST_F(AlbumTests, ItemsThatAreAlreadyThereLeaveNothingToUndo)
{
    const ItemRef a = one("a.jpg"), b = one("DCIM/b.jpg"), c = one("DCIM/c.jpg");
    const quint32 album = make("Best", {a, b, c});
    UndoManager &history = UndoManager::singleton();
    // Serves as a marker: if a call below registered a step, the name of the next one to undo
    // would change.
    history.registerUndo(qApp, "Earlier Step", [] {});
    EXPECT_EQ(albums->addItems({a, c}, album), 0);
    // None of these moves changes the order a, b, c: a photo goes before itself or to where it
    // already is, or the last two go to the end. In the third, the list has another order than the
    // album, which doesn't count.
    const std::pair<ItemList, ItemRef> moves[] = {{{a}, a}, {{a}, b}, {{b, a}, c}, {{b, c}, nullptr}};
    for (const auto &[moved, before] : moves)
        EXPECT_EQ(albums->moveItems(moved, album, before.get()), 0);
    EXPECT_EQ(history.undoName(), "Earlier Step");

    EXPECT_EQ(albums->moveItems({a, c}, album, nullptr), 0);
    EXPECT_EQ(shown(album), QStringList({"Disk:DCIM:b.jpg", "Disk:a.jpg", "Disk:DCIM:c.jpg"}));
    history.undo();
    EXPECT_EQ(shown(album), QStringList({"Disk:a.jpg", "Disk:DCIM:b.jpg", "Disk:DCIM:c.jpg"}));
}

TEST_F(AlbumTests, FilesCanSayInWhichAlbumsTheyAre)
{
    const Installed<NotedWrites> tool;
    SampleVolume volume(library, {{"x.jpg"}});
    const ItemRef photo = volume.at("x.jpg");
    EXPECT_EQ(VXAlbumsManager::writeAlbumList({"Old"}, *photo), 0);
    EXPECT_EQ(VXAlbumsManager::writeAlbumList({"Travel|Rome", "Best"}, *photo), 0);
    ASSERT_EQ(tool->writes.size(), 2);
    // The second list replaces what the file says rather than adding to it, so "Old" doesn't
    // remain.
    EXPECT_TRUE(tool->writes[1].second.albums.replaces);
    EXPECT_EQ(tool->writes[1].second.albums.add, QStringList({"Travel|Rome", "Best"}));
    ASSERT_TRUE(QFile::remove(volume.path("x.jpg")));
    EXPECT_NE(VXAlbumsManager::writeAlbumList({"Best"}, *photo), 0);
}

TEST_F(AlbumTests, TemporaryReadAndWriteErrorsLoseNothing)
{
    make("Best", {one("a.jpg")});
    const quint32 album = restart("Best");
    const pmrToken token = {ItemClass::Album, album, 0};
    rlimit files;
    getrlimit(RLIMIT_NOFILE, &files);
    // Lowers only the soft limit. The hard one stays, since the limit couldn't be raised again
    // without it. Files that are already open are not affected.
    const rlimit none = {0, files.rlim_max};
    setrlimit(RLIMIT_NOFILE, &none); // no file can be opened
    // The album can't be read and looks empty, but this must not be taken for its contents. Once
    // files can be opened, adding has to find the photo that was there. A failed save likewise
    // leaves the album in memory at two photos.
    EXPECT_EQ(albums->badge(token), 0);
    EXPECT_NE(albums->addItems({one("DCIM/b.jpg")}, album), 0);
    setrlimit(RLIMIT_NOFILE, &files);
    EXPECT_EQ(albums->addItems({one("DCIM/b.jpg")}, album), 0);
    setrlimit(RLIMIT_NOFILE, &none);
    EXPECT_NE(albums->addItems({one("DCIM/c.jpg")}, album), 0);
    EXPECT_EQ(albums->badge(token), 2);
    setrlimit(RLIMIT_NOFILE, &files);
    EXPECT_EQ(shown(album), QStringList({"Disk:a.jpg", "Disk:DCIM:b.jpg"}));
}

TEST_F(AlbumTests, ADeletedItemIsNotMistakenForItsCatalog)
{
    // Still refers to the deleted item. Such a reference must be skipped when the album is made,
    // and the valid photo after it must still be added.
    const ItemRef gone = one("a.jpg");
    ASSERT_EQ(dbDeleteCatalogItem(disk->itemID(), gone->itemSubID()), 0);
    EXPECT_EQ(shown(make("Best", {gone, one("DCIM/b.jpg")})), QStringList("Disk:DCIM:b.jpg"));
}

TEST_F(AlbumTests, WindowsScrollOnlyToItemsAddedAtTheEnd)
{
    const quint32 album = make("Best", {one("a.jpg")});
    int added = 0;
    QObject window;
    Notifications::center().observe(Notify::AlbumItemsAdded, &window, [&] { ++added; });
    // Inserting before a photo must not announce anything; adding at the end does so once.
    EXPECT_EQ(albums->addItems({one("DCIM/b.jpg")}, album, &*one("a.jpg")), 0);
    EXPECT_EQ(added, 0);
    EXPECT_EQ(albums->addItems({one("DCIM/c.jpg")}, album), 0);
    EXPECT_EQ(added, 1);
}

TEST_F(AlbumTests, LoseNothingIfAnUpdateEndsOrPeopleQuitDuringALongChange)
{
    constexpr int count = 60'000;
    // The folder A comes before DCIM, so the update with these files shifts the IDs of all 60,000
    // photos while they are being added.
    std::vector<SampleFile> files, withNewOnes = {{"A/new.jpg"}, {"A/newer.jpg"}};
    for (int i = 0; i < count; ++i)
        files.push_back({"DCIM/" + QString::number(i) + ".jpg"});
    withNewOnes.insert(withNewOnes.end(), files.begin(), files.end());
    const ItemRef large = library.add("Large", files);
    const auto isComplete = [&](const QStringList &paths) {
        return paths.size() == count && paths.first() == "Large:DCIM:0.jpg"
            && paths.last() == "Large:DCIM:59999.jpg";
    };
    const VolumeTable table;
    ASSERT_TRUE(table.write(
        "[{\"mountPath\": \"" + QDir::cleanPath(library.path("")).toUtf8() + "\", \"network\": true}]"));
    const auto quitWhileTheServerHangs = [&] {
        HangingServer server;
        platform::neverWait();
        server.answerAfter(std::chrono::seconds(8)); // quitting is more patient than other events
        EXPECT_TRUE(library.database->saveForQuitting());
        // While the server hangs, the number of photos isn't known yet and has to be 0. After the
        // server answers, waiting is allowed again and the album is saved once more.
        EXPECT_EQ(albums->badge({ItemClass::Album, albums->findAlbumByName("Large"), 0}), 0)
            << "has waited for the server";
        server.answerAgain();
        platform::neverWait(false);
        albums->saveNow();
    };
    const std::function<void()> events[] = {
        [&] { albums->saveNow(); }, [&] { update(large, withNewOnes); }, quitWhileTheServerHangs};
    for (const auto &event : events) {
        const quint32 album = make("Large");
        QByteArray saved;
        {
            // The event starts when the panel opens, in the middle of addItems. The file is read
            // right after the event, before adding has returned, and must already contain every
            // photo. This object is in a block so that normal writing is back for the checks that
            // follow.
            const SlowAlbums disk([&] {
                event();
                saved = contentOf(file("Large"));
            });
            EXPECT_EQ(albums->addItems(itemAt(large, "DCIM")->subNodes(), album), 0);
            EXPECT_TRUE(disk.hadPanel());
        }
        EXPECT_EQ(saved.count("<item>"), count);
        EXPECT_TRUE(isComplete(shown(album)));
        EXPECT_TRUE(isComplete(shown(restart("Large"))));
        // The restart gave the album a new ID, and undoing still has to find and empty it. It is
        // then deleted, so that the next event starts with a new album of the same name.
        UndoManager::singleton().undo();
        EXPECT_TRUE(shown(albums->findAlbumByName("Large")).isEmpty());
        ASSERT_EQ(item(albums->findAlbumByName("Large"))->pleaseDelete(), 0);
    }
}
