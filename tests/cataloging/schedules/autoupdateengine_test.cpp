/*
 * Drives the engine that updates catalogs by schedule against a workbench of volumes, a database
 * and its preferences, and judges it mostly by the log file it writes. A test usually makes a
 * catalog, posts the notification that the database was loaded, adds a schedule and then calls the
 * engine or causes the event that should start it. The first load counts as the program's start,
 * so its place among the other steps decides what runs. Updates end in the background, which is
 * why tests wait for a number of log lines, a callback or an empty list of volumes before they
 * compare results.
 */
#include "cataloging/schedules/autoupdateengine.h"

#include "catalog/database/database.h"
#include "catalog/library/catalogactions.h"
#include "catalog/library/catalogdata.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/storage/catalogfolders.h"
#include "cataloging/modelservices.h"
#include "cataloging/volumes/knownservers.h"
#include "cataloging/workbench/workbench.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/files/trash.h"
#include "core/preferences/pref.h"
#include "platform/desktop/passwords.h"
#include "platform/volumes/volumes.h"
#include "support/keyring.h"

#include <QTest>
#include <QThreadPool>
#include <cerrno>

namespace {
class AutoUpdate : public testing::Test {
protected:
    AutoUpdate()
    {
        // Schedules left in the preferences would be read by the next load and could start updates
        // that a test doesn't expect.
        for (const char *key :
            {"AutoUpdaterSchedules", "defaultAutoUpdaterSchedule", "autoUpdaterRunParallel"})
            bench.prefer(key, {});
        // waitForLog() counts lines from the top of the file, so old lines would end its wait too
        // early.
        QFile::remove(KVAutoUpdateCatalogEngine::updateLogPath());
        bench.write("old.txt");
    }
    // The body of a destructor runs before the members are destroyed, so runs are cancelled while
    // the engine, the services and the bench still exist.
    ~AutoUpdate() override { caCancelAllRuns(); }

    // What happens when the program starts or reopens the database.
    void load() { Notifications::center().post(Notify::DatabaseLoaded); }
    // Posts both notifications in the order of a database that is closed and read again. In
    // contrast to the first load, this must not count as a start of the program.
    void reload()
    {
        Notifications::center().post(Notify::DatabaseWillLoad);
        load();
    }
    ScheduleList &list() { return engine->list(); }
    // Adds a schedule for noon, which is minute 720 of the day in the exported XML, and relies on
    // the list appending it. A second call for the same catalog adds a second schedule, as the
    // export test needs.
    ScheduleRef schedule(const CatalogRef &catalog)
    {
        EXPECT_EQ(list().addCatalog(catalog->id(), QTime(12, 0)), 0);
        return list().schedules().last();
    }
    // Gives the messages without what stands before them. A missing file gives an empty list.
    // Lines without " - " are dropped, among them the empty one after the last line break, and the
    // greedy pattern cuts up to the last " - " of a line.
    QStringList log() const
    {
        QFile file(KVAutoUpdateCatalogEngine::updateLogPath());
        if (!file.open(QFile::ReadOnly))
            return {};
        return QString::fromUtf8(file.readAll())
            .split('\n')
            .filter(" - ")
            .replaceInStrings(QRegularExpression("^.* - "), "");
    }
    // Returns when everything that watches volumes knows of the change.
    static void changeVolumes(const std::function<void()> &change)
    {
        QObject watch;
        bool isKnown = false;
        platform::watchVolumes(&watch, [&](const QStringList &, const QStringList &) { isKnown = true; });
        // The watch is set up before the change, because a notification that came earlier would be
        // missed and the wait would run for its full minute.
        change();
        EXPECT_TRUE(QTest::qWaitFor([&] { return isKnown; }, 60'000));
        // Other watchers may be told after this one, so the loop runs a little longer to let them
        // catch up.
        RunLoop::runFor(0.05);
    }
    // Waits up to a minute while events are handled. Since more lines than expected also end the
    // wait, tests compare the content of the log afterwards.
    void waitForLog(qsizetype lines)
    {
        EXPECT_TRUE(QTest::qWaitFor([&] { return log().size() >= lines; }, 60'000));
    }

    // C++ builds these members in this order and destroys them in reverse, so the engine goes
    // first and the bench, whose files it works on, goes last.
    Workbench bench;
    const ModelServices services;
    const Installed<KVAutoUpdateCatalogEngine> engine;
};
}

TEST_F(AutoUpdate, AtLaunchAndWhenTheVolumeComes)
{
    bench.mount(R"(, "ejectable": true)");
    const CatalogRef disk = bench.catalog();
    load(); // this counts as the program's start, when there is no schedule yet
    const ScheduleRef mounted = schedule(disk);
    mounted->updateWhenVolumeIsMounted = mounted->ejectAfterwards = true;
    // The two flags were written directly into the schedule, so the list has to be told that
    // something in it is different.
    list().setSchedulesAreChanged();
    // The volume must be known to be gone before it comes back. Otherwise both changes could be
    // seen as one, and no volume would seem to arrive.
    changeVolumes([&] { bench.volumes.write("[]"); });

    bench.write("new.txt");
    bench.mount(R"(, "ejectable": true)");
    waitForLog(2);
    EXPECT_EQ(log(), QStringList({"AutoUpdate started for 'Disk'", "AutoUpdate completed for 'Disk'"}));
    EXPECT_EQ(pathsOf(disk), QStringList({"old.txt", "new.txt"}));
    EXPECT_TRUE(QTest::qWaitFor([] { return platform::mountedVolumes().isEmpty(); }, 60'000));

    // The volume was ejected after the update, so this one can't start. The refusal is read
    // without waiting, which means that it must be in the log when the call returns.
    engine->updateCatalog(mounted, true);
    EXPECT_EQ(log().last(), "AutoUpdate did not start for 'Disk', because the volume is not available");
    EXPECT_EQ(pathsOf(disk), QStringList({"old.txt", "new.txt"}));
    EXPECT_TRUE(bench.alerts.isEmpty());
}

TEST_F(AutoUpdate, SaysWhatTheNumberOfAnErrorMeans)
{
    const CatalogRef disk = bench.catalog();
    load();
    const ScheduleRef due = schedule(disk);
    const QString database = CatalogFolders::singleton().databasePath();
    // Without the folder of the database the update can't begin. The log has to give the number
    // together with its text, because -35 alone tells people nothing.
    ASSERT_TRUE(QDir().rename(database, database + " away"));
    engine->updateCatalog(due, true);
    EXPECT_TRUE(QDir().rename(database + " away", database));
    EXPECT_EQ(log().last(),
        "AutoUpdate did not start for 'Disk', because of error -35: The file, folder or volume was not "
        "found.");
}

TEST_F(AutoUpdate, ReportsThatAVolumeMayBeADifferentOne)
{
    // With no ID file and a birth of 0, little is left that tells this card from another one. The
    // engine must then refuse, since a wrong guess would replace the entries of one card with
    // those of another.
    bench.prefer("noDeviceIDFile", true);
    bench.mount(R"(, "birth": 0, "ejectable": true)"); // cards of the same model look alike
    const CatalogRef card = bench.catalog();
    load();
    engine->updateCatalog(schedule(card), true);
    // The list has one element, so the comparison also shows that no line about a started update
    // was written.
    EXPECT_EQ(log(),
        QStringList("AutoUpdate did not start for 'Disk', because " + bench.path()
            + " may be a copy of its volume or another one. Please update the catalog yourself"));
}

// Two catalogs lie on one volume, and only the schedule of the first one ejects it. The order
// forced here is: a starts, b starts, a completes, b completes. The volume has to stay until the
// last of these.
TEST_F(AutoUpdate, AVolumeIsEjectedWhenItsLastUpdateIsDone)
{
    bench.mount(R"(, "ejectable": true)");
    bench.write("a/one.txt");
    bench.write("b/two.txt");
    const CatalogRef first = bench.catalog(bench.request("a")), second = bench.catalog(bench.request("b"));
    load();
    schedule(first)->ejectAfterwards = true;
    const ScheduleRef longer = schedule(second);
    std::atomic<bool> firstIsRead = false, bothHaveBegun = false, mayGoOn = false;
    // Runs in the threads of the updates, hence the atomic flags. Folder b is held until mayGoOn
    // is set, and others until bothHaveBegun, so a can't complete before b has started.
    bench.beforeFolder([&](const QString &folder) {
        firstIsRead = firstIsRead || folder == "a";
        while (!(folder == "b" ? mayGoOn : bothHaveBegun))
            QThread::msleep(1);
        return 0;
    });
    engine->updateCatalog(list().schedules().first(), true);
    // The second update is requested only when the first one is really reading. Otherwise the
    // first might not have begun yet, and the overlap would be left to chance.
    EXPECT_TRUE(QTest::qWaitFor([&] { return firstIsRead.load(); }, 60'000));
    engine->updateCatalog(longer, true);
    bothHaveBegun = true;
    // Three lines are the two starts and the completion of a, while b is still held.
    waitForLog(3);
    // Work that waits in the global pool is finished first, so an ejection that came too early
    // would already show in the next check.
    QThreadPool::globalInstance()->waitForDone();
    EXPECT_FALSE(platform::mountedVolumes().isEmpty());
    mayGoOn = true;
    waitForLog(4);
    EXPECT_EQ(log().last(), "AutoUpdate completed for 'b'");
    EXPECT_TRUE(QTest::qWaitFor([] { return platform::mountedVolumes().isEmpty(); }, 60'000));
}

// The password exists, but the keyring is locked. With nobody there to answer a prompt, the mount
// has to end with EACCES and a log line instead of waiting.
TEST_F(AutoUpdate, DoesNotAskToUnlockTheKeyringForAShare)
{
    if (!TestKeyring::isInstalled())
        GTEST_SKIP() << "no keyring here";
    TestKeyring keyring;
    ASSERT_TRUE(keyring.start());
    // Names that end in .invalid are reserved and don't resolve, so no real server can answer.
    const QString server = "smb://nas.invalid/photos";
    ASSERT_EQ(platform::securityStorePasswordInKeychain(server, "ann", "secret"), 0);
    // Locked after the password was stored, so that the failure comes from the lock and not from a
    // missing password.
    ASSERT_TRUE(keyring.lock());
    const CatalogRef catalog = bench.catalog();
    ASSERT_EQ(int(dbSetCatalogString(catalog->id(), CatalogString::MountInformation, server)), 0);
    load();
    const ScheduleRef share = schedule(catalog);
    share->autoMountUserName = "ann";
    // Stays empty until the callback comes, which tells a late answer from an answer of 0.
    std::optional<int> result;
    engine->mountCatalogFromSchedule(share, false, [&](int error) { result = error; });
    EXPECT_TRUE(QTest::qWaitFor([&] { return result.has_value(); }, 60'000));
    EXPECT_EQ(result, EACCES);
    EXPECT_EQ(log().filter("keyring").size(), 1) << qPrintable(log().join('\n'));
}

// Schedules can be in the database folder, where other people can change them.
TEST_F(AutoUpdate, ConnectsToNoServerThatIsNewToThisComputer)
{
    const CatalogRef catalog = bench.catalog();
    ASSERT_EQ(
        int(dbSetCatalogString(catalog->id(), CatalogString::MountInformation, "dav://nas.example/disk")), 0);
    load();
    std::optional<int> result;
    // The address comes from the catalog and not from something that was typed on this computer.
    // The connection has to be cancelled without an alert, and the log has to say why.
    engine->mountCatalogFromSchedule(schedule(catalog), false, [&](int error) { result = error; });
    EXPECT_TRUE(QTest::qWaitFor([&] { return result.has_value(); }, 60'000));
    EXPECT_EQ(result, ECANCELED);
    EXPECT_EQ(log().filter("never connected").size(), 1) << qPrintable(log().join('\n'));
    EXPECT_TRUE(bench.alerts.isEmpty());
}

TEST_F(AutoUpdate, KnowsTheServersThatOlderVersionsUsed)
{
    const QString older = "dav://older.example/disk", later = "dav://later.example/disk";
    const CatalogRef catalog = bench.catalog();
    // Changes the address in the catalog that the schedule belongs to and then loads again, which
    // is when addresses of schedules may be taken over.
    const auto reloadWithServer = [&](const QString &address) {
        EXPECT_EQ(int(dbSetCatalogString(catalog->id(), CatalogString::MountInformation, address)), 0);
        reload();
    };
    load();
    schedule(catalog);
    // With both values empty, the next load finds a schedule but no memory of servers, as after an
    // upgrade. That load adopts the address it finds, and this happens once: the address that
    // comes with the following load stays unknown.
    for (const char *key : {"knownFileServers", "serversOfSchedulesAreRemembered"})
        bench.prefer(key, {});
    reloadWithServer(older);
    EXPECT_TRUE(isKnownServer(older));
    reloadWithServer(later); // perhaps changed by somebody else
    EXPECT_FALSE(isKnownServer(later));
}

TEST_F(AutoUpdate, NeverUpdatesACopyOfTheCatalog)
{
    load();
    const CatalogRef disk = bench.catalog();
    const ScheduleRef scheduled = schedule(disk);
    const QString path = disk->path().replace("Disk", "As it was");
    // The copy has the same catalog UUID inside, and schedules are stored by that UUID. So the
    // schedule alone can't tell which of the two files it means.
    ASSERT_TRUE(QFile::copy(disk->path(), path));
    quint32 copy = 0;
    ASSERT_EQ(bench.database.database->addNewCatalogFile(path, &copy), 0);
    bench.write("new.txt");
    engine->updateCatalog(scheduled, true);
    waitForLog(2);
    // The original gets the new file and the copy keeps its single entry, although both match the
    // schedule.
    EXPECT_EQ(pathsOf(disk), QStringList({"old.txt", "new.txt"}));
    EXPECT_EQ(pathsOf(CatalogList::singleton().find(copy)), QStringList("old.txt"));

    ASSERT_EQ(lsRenameCatalog(disk->id(), "Now"), 0); // then neither file is named after the catalog
    // The file names no longer tell which one is the original, so the engine has to refuse instead
    // of picking one.
    engine->updateCatalog(scheduled, true);
    EXPECT_EQ(
        log().last(), "AutoUpdate did not start for 'Disk', because the database has a copy of this catalog");
}

TEST_F(AutoUpdate, RunsOneAfterTheOtherIfPeopleWantThat)
{
    bench.mount(R"(, "ejectable": true)");
    bench.write("a/one.txt");
    bench.write("b/two.txt");
    const CatalogRef first = bench.catalog(bench.request("a")), second = bench.catalog(bench.request("b"));
    bench.prefer("autoUpdaterRunParallel", false);
    // These schedules go straight into the preferences, because updates at launch start with the
    // first load and the list must be complete by then. The first one ejects the volume, which
    // would break the second update if it weren't delayed.
    for (const CatalogRef &catalog : {first, second}) {
        KVUpdateSchedule stored;
        stored.ejectAfterwards = catalog == first; // must wait for the second update
        stored.theCatalog = dbGetCatalogUUID(catalog->id());
        stored.updateWhenTavrolindIsLaunched = true;
        Pref<QVariantList> all("AutoUpdaterSchedules");
        all.set(all.get() << stored.forPreferences());
    }
    load();
    waitForLog(4);
    // Without parallel runs a must be completed before b starts. In parallel the two starts could
    // stand next to each other.
    EXPECT_EQ(log(),
        QStringList({"AutoUpdate started for 'a'", "AutoUpdate completed for 'a'",
            "AutoUpdate started for 'b'", "AutoUpdate completed for 'b'"}));
    EXPECT_TRUE(QTest::qWaitFor([] { return platform::mountedVolumes().isEmpty(); }, 60'000));
    reload();
    // Gives an update that was started by mistake the time to write its line.
    RunLoop::runFor(0.1);
    EXPECT_EQ(log().size(), 4); // only the first load counts as a start
}

TEST_F(AutoUpdate, ExportedSchedulesCanBeImportedUnchanged)
{
    load();
    const CatalogRef disk = bench.catalog();
    // Each of these two calls adds a schedule, so the file contains two for the same catalog.
    schedule(disk)->autoMountUserName = "Ann";
    schedule(disk)->timeForUpdate = QTime(7, 5);
    const QString file = list().schedulesAsXML();
    EXPECT_TRUE(file.startsWith("<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<AutoUpdaterSchedules>\n<OneS"));
    EXPECT_TRUE(file.endsWith("</OneSchedule>\n\n</AutoUpdaterSchedules>\n</xml>\n"));

    EXPECT_EQ(list().replaceAllSchedulesWithXML(file), 0);
    EXPECT_EQ(list().schedulesAsXML(), file);
    // Adding doesn't look for duplicates: the two schedules of the list and the two of the file
    // make four.
    EXPECT_EQ(list().addSchedulesWithXML(file), 0);
    EXPECT_EQ(list().schedules().size(), 4);
    const QString ofOthers = QString(file).replace(dbGetCatalogUUID(disk->id()), "unknown");
    // A file with unknown catalogs and one without schedules are both refused before anything is
    // replaced. The four schedules are still there after the reload below.
    EXPECT_EQ(list().replaceAllSchedulesWithXML(ofOthers), Result::Missing);
    EXPECT_EQ(list().replaceAllSchedulesWithXML("<a/>"), Result::NothingFound);
    reload();
    EXPECT_EQ(list().schedules().size(), 4);
}

TEST_F(AutoUpdate, SchedulesOfAnotherDatabaseStayStored)
{
    KVUpdateSchedule elsewhere;
    elsewhere.theCatalog = "of another database";
    const Pref<QVariantList> stored("AutoUpdaterSchedules");
    stored.set({elsewhere.forPreferences()});
    // This list hasn't read anything yet. If sorting it stored its empty content, the schedules in
    // the preferences would be lost.
    ScheduleList early; // people may sort its window while the database is still being read
    early.sort([](const KVUpdateSchedule &, const KVUpdateSchedule &) { return false; });
    EXPECT_EQ(stored.get().size(), 1);
    load();
    // The catalog isn't in this database, so its schedule isn't shown, but it has to stay stored
    // for the database that has it.
    EXPECT_TRUE(list().schedules().isEmpty());
    const CatalogRef disk = bench.catalog();
    schedule(disk);
    // Now the schedules are in the database folder, for all computers.
    QFile shared(bench.database.database->sharedDatabaseInfoFolder(true)
        + "/Tavrolind Schedules.TavrolindAutoUpdaterSchedules");
    ASSERT_TRUE(shared.open(QFile::WriteOnly));
    // 720 minutes are 12:00 and 61 are 1:01. The changed time proves below that the schedule was
    // read from the shared file and not from the preferences.
    shared.write(list().schedulesAsXML().replace("<time>720<", "<time>61<").toUtf8());
    shared.close();
    reload();
    ASSERT_EQ(list().schedules().size(), 1);
    EXPECT_EQ(list().schedules().first()->timeForUpdate, QTime(1, 1));
    // One is the schedule of the other database and one is that of the disk.
    EXPECT_EQ(stored.get().size(), 2);

    list().setScheduleAsDefault(*list().schedules().first());
    TrashedItem trashed;
    // Trashing the catalog takes its schedule out of the storage too, and the one of the other
    // database has to survive that.
    EXPECT_EQ(trashCatalog(disk->id(), &trashed), 0);
    EXPECT_EQ(stored.get().size(), 1);
    EXPECT_EQ(KVUpdateSchedule::fromPreferences(stored.get().first().toMap()), elsewhere);
    EXPECT_EQ(putBackFromTrash({trashed}), 0);
    EXPECT_EQ(bench.database.database->addNewCatalogFile(trashed.path, nullptr), 0);
    // After the file is back and added again, its schedule has returned as well, in the list and
    // in the preferences.
    EXPECT_EQ(list().schedules().size(), 1);
    EXPECT_EQ(stored.get().size(), 2);
}
