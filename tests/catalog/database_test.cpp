/*
 * Opens databases in folders made for each test, disturbs their surroundings and checks what the
 * lists, files, alerts and notifications show afterwards. The disturbances include folders that
 * are renamed away, damaged or foreign files, caches from an earlier run and servers that stop
 * answering. Loading and saving partly happen in the background, so many tests run the event loop
 * until a condition holds before they compare. The fixture holds one database and collects the
 * messages of alerts once answerWith() has been called.
 */
#include "catalog/database/database.texts.h"
#include "catalog/database/quicklaunchcache.h"
#include "catalog/fileformat/storedcatalog.h"
#include "catalog/fixtures/standins.h"
#include "catalog/fixtures/testdatabase.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogactions.h"
#include "catalog/library/catalogadding.h"
#include "catalog/library/catalogdata.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/library/folderactions.h"
#include "catalog/library/folderdata.h"
#include "catalog/library/folderinformation.h"
#include "catalog/storage/folderplace.h"
#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/results.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "core/feedback/alerts.h"
#include "core/feedback/modalprogress.h"
#include "core/files/fileengine.h"
#include "platform/files/hangingservers.h"
#include "support/alertanswers.h"
#include "support/hangingserver.h"
#include "support/volumetable.h"

#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QTest>
#include <filesystem>
#include <future>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {
// The lines of contents() without their IDs.
QStringList names(const QStringList &contents)
{
    QStringList names;
    // Cuts at the first " #", so "Disks/Old #12" becomes "Disks/Old". A sample name that contains
    // these two characters would be cut too early.
    for (const QString &line : contents)
        names << line.section(" #", 0, 0);
    return names;
}

// Changes the file behind the back of a catalog that may already be loaded. Without isReadable,
// the last byte is missing too, so the contents no longer fit and reload() reports a newer version
// instead of succeeding.
void saveAsNewerVersion(const QString &catalog, bool isReadable = true)
{
    constexpr qsizetype version = 8; // in the header
    QByteArray bytes;
    ASSERT_EQ(feLoadFile(catalog, &bytes), 0);
    bytes[version] = 3;
    ASSERT_EQ(feSaveFile(catalog, isReadable ? bytes : bytes.chopped(1)), 0);
}

class Database : public testing::Test {
protected:
    // Can be called again in the same test: the new answer replaces the old one, while alerts goes
    // on counting.
    void answerWith(int button)
    {
        m_answers.emplace([this, button](const Alert &alert) {
            alerts << alert.message;
            return 1000 + button;
        });
    }
    TestDatabase test;
    QStringList alerts;

private:
    // Declared last and so destroyed first, since its handler writes to alerts.
    std::optional<Installed<AlertAnswers>> m_answers;
};
}

TEST_F(Database, ListsTheTreeButNotItsOwnInformation)
{
    // The letter, the hidden folder and the database's own information folder must all be left out
    // of the list, but the empty folder must be in it.
    test.make("one.tavrolind7");
    test.make("Disks/two.tavrolind7");
    test.make("Disks/Old/three.tavrolind");
    test.make("Shared.Database.Information/hidden.tavrolind7");
    test.make(".hidden/four.tavrolind7");
    test.makeFolder("Empty");
    QFile other(test.path("letter.txt"));
    other.open(QFile::WriteOnly);
    other.write(QByteArray(1000, 'x'));
    other.close();

    test.open();
    EXPECT_THAT(names(test.contents()),
        ElementsAre("Disks", "Disks/Old", "Disks/Old/three.tavrolind", "Disks/two.tavrolind7", "Empty",
            "one.tavrolind7"));
    EXPECT_GE(dbFindCatFolderByName("Disks"), 3333u);
    const CatalogRef two = CatalogList::singleton().find(test.id("Disks/two.tavrolind7"));
    ASSERT_TRUE(two);
    EXPECT_EQ(two->name(), "two");
    EXPECT_EQ(comment(two, "readme.txt"), "");
}

TEST_F(Database, FollowsLinksOnceEach)
{
    QTemporaryDir elsewhere;
    test.make("Disks/one.tavrolind7");
    QFile::copy(test.path("Disks/one.tavrolind7"), elsewhere.filePath("far.tavrolind7"));
    QDir(elsewhere.path()).mkdir("Loop");
    // Leads from a folder outside back to the database that links to it. Whoever followed it
    // without remembering the folders already visited would never finish.
    QFile::link(test.path(), elsewhere.filePath("Loop/database"));
    QFile::link(elsewhere.path(), test.path("Away"));
    QFile::link(test.path("Disks"), test.path("Again"));
    QFile::link(elsewhere.filePath("far.tavrolind7"), test.path("link.tavrolind7"));

    test.open();
    // The linked folder is listed under the name and path of its target, not as "Away".
    const QString name = QFileInfo(elsewhere.path()).fileName();
    EXPECT_EQ(test.database->numCatalogFolders(), 3); // Disks, the linked folder and Loop
    EXPECT_EQ(test.database->numCatalogs(), 3);
    EXPECT_EQ(lsGetCatFolderPath(dbFindCatFolderByName(name)), elsewhere.path());
    const QStringList before = test.contents();
    test.sync();
    EXPECT_EQ(test.contents(), before);
}

TEST_F(Database, OpensFromTheCacheWithoutLookingAtCatalogs)
{
    test.make("one.tavrolind7");
    test.make("Disks/two.tavrolind7");
    test.open();
    // This reference outlives quit(), so the catalog from the first run can be compared with the
    // one that the cache brings back under the same ID.
    const CatalogRef one = CatalogList::singleton().find(test.id("one.tavrolind7"));
    ASSERT_EQ(setComment(one, "readme.txt", "edited"), 0);
    const quint32 disks = dbFindCatFolderByName("Disks");
    EXPECT_EQ(dbSetCatFolderLabel(disks, 5), 0);
    EXPECT_EQ(dbSetCatalogFolderComment(disks, "Über alles"), 0);
    const QStringList before = test.contents();
    test.quit();
    ASSERT_TRUE(feFileExists(QuickLaunchCache::path()));

    test.open();
    EXPECT_EQ(test.contents(), before);
    EXPECT_EQ(dbGetCatFolderLabel(disks), 5);
    EXPECT_EQ(dbGetCatalogFolderString(disks, FolderString::Comment), "Über alles");
    const CatalogRef again = CatalogList::singleton().find(one->id());
    EXPECT_TRUE(isSameState(again->file(), one->file()));
    EXPECT_EQ(again->fields(), one->fields());
    EXPECT_EQ(again->block(), one->block());
    EXPECT_FALSE(again->needsSave());
    {
        const Installed<RunningSearch> search;
        EXPECT_EQ(comment(again, "readme.txt"), "edited");
    }

    // Nothing has changed on disk since the cache was written, so looking at the real files must
    // not announce anything.
    Announcements announcements;
    test.sync();
    EXPECT_THAT(announcements.taken(), IsEmpty());
    test.database->saveChangedCatalogs();
    // The cache is written when quitting and must be gone by now, or a start after a crash would
    // show an outdated list.
    EXPECT_FALSE(feFileExists(QuickLaunchCache::path()));
}

TEST_F(Database, RefusesCachesThatAreDamagedOrBelongToAnotherFolder)
{
    test.make("one.tavrolind7");
    test.open();
    const QByteArray whole = QuickLaunchCache::ofLists().encode();
    const QString path = test.path();
    QuickLaunchCache cache;
    EXPECT_EQ(QuickLaunchCache::decode(whole, path, &cache), 0);
    // A complete cache for another folder counts as missing, whereas a cut-off one counts as
    // damaged, whatever its length.
    EXPECT_EQ(QuickLaunchCache::decode(whole, path + "2", &cache), Result::Missing);
    for (qsizetype size = 0; size < whole.size(); ++size) {
        cache = {};
        ASSERT_EQ(QuickLaunchCache::decode(whole.first(size), path, &cache), Result::Failed) << size;
    }
    // The fixed records must have the documented size.
    EXPECT_EQ(whole.size(), 64 + path.size() + 376 + whole.mid(48, 1).at(0) + 256 * whole.at(49));

    test.quit();
    // The detour through a copy gives the catalog a new name and also makes it a different file,
    // so nothing in the cache fits it any more.
    QFile::rename(test.path("one.tavrolind7"), test.path("two.tavrolind7"));
    QFile::copy(test.path("two.tavrolind7"), test.path("three.tavrolind7"));
    QFile::remove(test.path("two.tavrolind7"));
    test.open();
    EXPECT_THAT(names(test.contents()), ElementsAre("three.tavrolind7"));
}

TEST_F(Database, UnlocksCatalogsThatHaveBecomeWritable)
{
    test.make("Disks/one.tavrolind7");
    test.open();
    test.quit();
    // The lists are still filled after quit(), which at(0) relies on. The forged cache says that
    // both are locked, which opening believes and sync() corrects after a look at the real files.
    QuickLaunchCache cache = QuickLaunchCache::ofLists();
    cache.catalogs.at(0).header.block.mCatalogStatus = CatalogStatus::Locked;
    cache.folders.at(0).locked = true;
    ASSERT_EQ(feSaveFile(QuickLaunchCache::path(), cache.encode()), 0);
    test.open();
    const quint32 disks = dbFindCatFolderByName("Disks");
    ASSERT_TRUE(dbGetCatFolderLocked(disks));
    test.sync();
    EXPECT_FALSE(dbGetCatFolderLocked(disks));
    EXPECT_EQ(CatalogList::singleton().all().at(0)->block().mCatalogStatus, CatalogStatus::Writable);
}

TEST_F(Database, WritesNoCacheWhileTheListIsIncomplete)
{
    test.make("one.tavrolind7");
    // Created by hand, because test.open() would give a complete list. Here nobody waits for
    // doneLoading(), and quitting must not record the part that was read so far.
    test.database = std::make_unique<VXCoreDatabase>();
    EXPECT_EQ(test.database->initWithPath(test.path(), true), 0);
    EXPECT_EQ(test.database->reloadDatabaseFolder(), Result::Missing);
    test.quit();
    EXPECT_FALSE(feFileExists(QuickLaunchCache::path()));
}

TEST_F(Database, KeepsItsListIfPeopleStopWaitingForTheServer)
{
    test.make("one.tavrolind7");
    test.open();
    const HangingServer server;
    // reloadDatabaseFolder() doesn't return while the server hangs, so the timer must also fire
    // while the progress is shown, hence During::Always.
    RunLoop::after(
        0.3, test.database.get(), [] { VXModalProgress::sharedProgress().cancelTheProgress(); },
        RunLoop::During::Always);
    EXPECT_EQ(test.database->reloadDatabaseFolder(), Result::Cancelled);
    EXPECT_EQ(test.database->numCatalogs(), 1);
}

namespace {
// While this exists, the server with the database hangs, and this thread doesn't wait for it.
class HangingDatabase {
public:
    // The table presents the database's own folder as a network volume, so that its files are
    // treated like those of a server. It must be in place before anything asks for them.
    explicit HangingDatabase(const TestDatabase &test)
    {
        const QString folder = QDir::cleanPath(test.path());
        EXPECT_TRUE(m_table.write("[{\"mountPath\": \"" + folder.toUtf8() + "\", \"network\": true}]"));
        platform::neverWait();
    }
    ~HangingDatabase() { platform::neverWait(false); }
    HangingDatabase(const HangingDatabase &) = delete;

    // Time for the work that was held up to finish, so that callers see its results.
    void answerAgain()
    {
        server.answerAgain();
        RunLoop::runFor(0.2);
        RunLoop::runFor(0); // what follows is another event
    }

    HangingServer server;

private:
    VolumeTable m_table;
};
}

TEST_F(Database, ASaveThatHangsKeepsNobodyWaiting)
{
    test.make("one.tavrolind7");
    test.open();
    const CatalogRef one = CatalogList::singleton().find(test.id("one.tavrolind7"));
    ASSERT_EQ(setComment(one, "readme.txt", "kept"), 0);
    {
        HangingDatabase database(test);
        // The save gets a moment to reach the server and hang there. The commands after it must
        // not queue up behind it.
        test.database->saveChangedCatalogs();
        RunLoop::runFor(0.1);
        database.server.answerAfter(std::chrono::seconds(4));
        // Renaming needs the file and so fails, whereas a label is first changed in memory and
        // accepted at once. It is saved together with the comment when the server answers.
        EXPECT_EQ(lsRenameCatalog(one->id(), "two"), ETIMEDOUT);
        EXPECT_EQ(dbSetCatalogLabel(one->id(), 3), 0);
        EXPECT_TRUE(one->needsSave());
    }
    EXPECT_TRUE(QTest::qWaitFor([&] { return !one->needsSave(); }, 30'000));
}

TEST_F(Database, CatalogsAndFoldersAreChangedOnceTheServerAnswers)
{
    test.make("one.tavrolind7");
    test.make("Disks/two.tavrolind7");
    test.open();
    const quint32 one = test.id("one.tavrolind7"), disks = dbFindCatFolderByName("Disks");
    const std::function<int()> commands[] = {
        [&] { return dbSetCatalogName(one, "uno"); },
        [&] { return dbSetCatalogFolderName(disks, "Media"); },
        [&] { return dbSetCatFolderLabel(disks, 3); },
        [&] { return trashCatalog(one); },
    };
    HangingDatabase database(test);
    for (const auto &command : commands) {
        // A command that returned without waiting would destroy the timer before it fires, and
        // waits would stay false. So the flag proves that people saw a progress they could cancel.
        bool waits = false;
        QObject timers;
        const auto stop = [&] {
            waits = true;
            VXModalProgress::sharedProgress().cancelTheProgress();
        };
        RunLoop::after(0.1, &timers, stop, RunLoop::During::Always);
        EXPECT_EQ(command(), ETIMEDOUT);
        EXPECT_TRUE(waits) << "command " << &command - commands;
        RunLoop::runFor(0); // the next command is another event
    }
    database.server.answerAfter(std::chrono::milliseconds(300));
    // Also shows that the cancelled commands changed nothing: the catalog is neither renamed nor
    // in the trash, and its folder is still called Disks.
    EXPECT_EQ(lsMoveCatalog(one, disks, NameClash::Refuse), 0);
    EXPECT_TRUE(feFileExists(test.path("Disks/one.tavrolind7")));
}

TEST_F(Database, AFolderKeepsItsNewLabelIfTheServerBeginsToHang)
{
    test.make("Disks/one.tavrolind7");
    test.open();
    const quint32 disks = dbFindCatFolderByName("Disks");
    // Stores a label first, so that the next one replaces existing information while the server
    // stops answering halfway.
    ASSERT_EQ(dbSetCatFolderLabel(disks, 3), 0);
    {
        HangingDatabase database(test);
        database.answerAgain();
        const ServerThatBeginsToHang server(ServerThatBeginsToHang::After::Opening);
        EXPECT_EQ(dbSetCatFolderLabel(disks, 4), 0);
    }
    // Read after the server is back: a result of 0 was a promise that label 4 would be stored.
    EXPECT_EQ(FolderInformation::read(test.path("Disks"))->label, 4);
}

TEST_F(Database, QuittingWaitsOnlyAMomentForAServerThatHangs)
{
    constexpr int longestWait = 10'000; // milliseconds
    test.make("one.tavrolind7");
    test.open();
    const CatalogRef one = CatalogList::singleton().find(test.id("one.tavrolind7"));
    ASSERT_EQ(setComment(one, "readme.txt", "kept"), 0);
    HangingDatabase database(test);
    QElapsedTimer time;
    time.start();
    EXPECT_TRUE(test.database->saveForQuitting());
    EXPECT_LT(time.elapsed(), longestWait);
    // Quitting was allowed although the catalog isn't saved, because its edits have been kept
    // elsewhere.
    EXPECT_TRUE(one->needsSave());
    database.answerAgain();
    EXPECT_EQ(CatalogStorage::save(*one), 0); // also deletes what was kept
}

TEST_F(Database, NothingSeemsToBeGoneOrSavedWhileTheServerHangs)
{
    test.make("Disks/one.tavrolind7");
    test.open();
    const quint32 disks = dbFindCatFolderByName("Disks");
    ASSERT_EQ(lsRenameCatFolder(disks, "Media"), 0); // its information is saved later
    HangingDatabase database(test);
    StoredCatalog stored;
    // A timeout must be told apart from a missing file, or the catalog would disappear from the
    // list.
    EXPECT_EQ(readStoredCatalog(test.path("Media/one.tavrolind7"), false, &stored), ETIMEDOUT);
    // This attempt can't write anything and must not forget the folder either. The later call,
    // when the server answers, finds it still waiting and creates the information.
    lsSaveFolderInfos();
    database.answerAgain();
    EXPECT_FALSE(FolderInformation::read(test.path("Media")));
    lsSaveFolderInfos();
    EXPECT_TRUE(FolderInformation::read(test.path("Media")));
}

TEST_F(Database, ChangingTheFolderForgetsTheOldOne)
{
    test.make("one.tavrolind7");
    TestDatabase other;
    other.make("two.tavrolind7");
    QStringList told;
    QObject observer;
    for (const NotificationName &name : std::initializer_list<NotificationName>{
             Notify::DatabaseWillLoad, Notify::DatabaseCleared, Notify::DatabaseLoaded})
        Notifications::center().observe({name}, &observer, [&, name] { told << name.text; });
    // Created by hand, since test.open() would finish loading before the path changes.
    test.database = std::make_unique<VXCoreDatabase>();
    EXPECT_EQ(test.database->initWithPath(test.path(), true), 0);
    EXPECT_EQ(test.database->changePathTo(other.path()), 0); // while the first is still being read
    while (!test.database->doneLoading())
        RunLoop::runFor(0.005);
    // Leaves time for a late notice from the abandoned first folder. Both folders announce that
    // they begin, but just the second may announce that it is loaded.
    RunLoop::runFor(0.05);
    EXPECT_THAT(told, ElementsAre("1a", "1", "1a", "1", "2"));
    EXPECT_EQ(test.database->numCatalogs(), 1);
    EXPECT_NE(other.id("two.tavrolind7"), 0u);

    answerWith(0);
    // While a catalog is being made, the database must stay where it is: the change is refused
    // with one alert and the list is left alone. The matching call with false ends that state.
    CatalogingProcess(true);
    EXPECT_NE(test.database->changePathTo(test.path()), 0);
    CatalogingProcess(false);
    EXPECT_EQ(alerts.size(), 1);
    EXPECT_NE(other.id("two.tavrolind7"), 0u);
}

TEST_F(Database, AThreadThatWaitedForTheOldFolderDoesNotBringItBack)
{
    test.open();
    const TestDatabase other;
    HangingServer server;
    // The other thread starts with the old folder and gets 100 milliseconds to become stuck in it.
    // Its answer arrives after the switch and must not overwrite the new path.
    std::future<FolderPlace> late = std::async(std::launch::async, [] { return placeOf(0); });
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    CatalogFolders::singleton().setDatabase(other.path(), {});
    server.answerAgain();
    EXPECT_EQ(late.get(), FolderPlace::Away);
    EXPECT_EQ(CatalogFolders::singleton().databasePath(), other.path());
}

TEST_F(Database, ALateSaveDoesNotPutANewCatalogIntoAnotherDatabase)
{
    const TestDatabase other;
    test.open();
    // Without its folder the new catalog can't be written, but it stays in the list with an ID and
    // waits to be saved.
    ASSERT_TRUE(QFile::rename(test.path(), test.path() + " away"));
    quint32 id;
    ASSERT_NE(lsAddNewCatalog(newDisk(), &id), 0);
    const CatalogRef catalog = CatalogList::singleton().find(id);
    // The second button gives up the unsaved catalog; with the first one, the database would not
    // change.
    answerWith(1);
    ASSERT_EQ(test.database->changePathTo(other.path()), 0);
    ASSERT_TRUE(QTest::qWaitFor([&] { return test.database->doneLoading(); }));
    std::optional<int> result;
    CatalogStorage::saveInBackground(catalog, [&](int saved) { result = saved; });
    ASSERT_TRUE(QTest::qWaitFor([&] { return result.has_value(); }));
    EXPECT_NE(result, 0);
    EXPECT_FALSE(feFileExists(other.path("Disk.tavrolind7")));
}

TEST_F(Database, NothingCanBeUndoneAfterReloading)
{
    test.open();
    UndoManager &history = UndoManager::singleton();
    history.registerUndo(qApp, "Comment", [] {});
    {
        // Its end comes after the reload, so closing the group must not put the second entry back
        // into the history that was just emptied.
        const UndoScope command;
        history.registerUndo(qApp, "Name", [] {}); // typed until the command
        ASSERT_EQ(test.database->reloadDatabaseFolder(), 0);
    }
    EXPECT_FALSE(history.canUndo());
    ASSERT_TRUE(QTest::qWaitFor([&] { return test.database->doneLoading(); }));
}

TEST_F(Database, SavesWhatWindowsWriteWhenItIsLoadedAgain)
{
    test.open();
    quint32 id;
    ASSERT_EQ(lsAddNewCatalog(newDisk(), &id), 0);
    QObject window;
    // Stands for a window that stores a text being typed at the last moment. The edit must be
    // saved after this notice and before the list is emptied, or it would be lost.
    Notifications::center().observe(Notify::DatabaseWillLoad, &window,
        [&] { EXPECT_EQ(VextalItem::itemWithCatalog(id)->setComment("typed"), 0); });
    ASSERT_EQ(test.database->reloadDatabaseFolder(), 0);
    ASSERT_TRUE(QTest::qWaitFor([&] { return test.database->doneLoading(); }));
    ASSERT_EQ(CatalogList::singleton().all().size(), 1u);
    EXPECT_EQ(VextalItem::itemWithCatalog(CatalogList::singleton().all().front()->id())->comment(), "typed");
}

TEST_F(Database, AnnouncesANewCatalogAgainIfItsFileCouldOnlyBeSavedLater)
{
    test.open();
    QFile::rename(test.path(), test.path() + " away");
    quint32 id;
    ASSERT_NE(lsAddNewCatalog(newDisk(), &id), 0);
    QFile::rename(test.path() + " away", test.path());
    // Starts listening after the failed attempt, so the announcement found below must come from
    // the later save.
    Announcements announcements;
    test.database->saveChangedCatalogs();
    const QString announcement = "10 cCAT " + QString::number(id);
    EXPECT_TRUE(QTest::qWaitFor([&] { return announcements.taken().contains(announcement); }, 30'000));
}

TEST_F(Database, ReportsFailedSavesOnceAndAsksBeforeEditsAreLost)
{
    test.make("one.tavrolind7");
    test.make("two.tavrolind7");
    test.open();
    const CatalogRef one = CatalogList::singleton().find(test.id("one.tavrolind7"));
    const CatalogRef two = CatalogList::singleton().find(test.id("two.tavrolind7"));
    ASSERT_EQ(setComment(one, "readme.txt", "not lost"), 0);
    ASSERT_EQ(setComment(two, "readme.txt", "not lost"), 0);
    QFile::rename(test.path(), test.path() + " away");
    answerWith(0);
    // Two catalogs fail in each of three rounds, yet together they may cause just one alert. The
    // short run after each wait lets a surplus alert show up.
    for (int i = 0; i < 3; ++i) {
        test.database->saveChangedCatalogs();
        EXPECT_TRUE(QTest::qWaitFor([&] { return !alerts.empty(); }, 30'000));
        RunLoop::runFor(0.05);
    }
    EXPECT_EQ(alerts.size(), 1);
    // Asks again, although the failure was already reported. The first button stays, the second
    // quits and gives up the edits.
    EXPECT_FALSE(test.database->mayQuit());
    EXPECT_EQ(alerts.size(), 2);
    answerWith(1);
    EXPECT_TRUE(test.database->mayQuit());

    QFile::rename(test.path() + " away", test.path());
    test.database->saveChangedCatalogs();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !one->needsSave() && !two->needsSave(); }, 30'000));
    alerts.clear();
    EXPECT_TRUE(test.database->mayQuit());
    EXPECT_THAT(alerts, IsEmpty());
}

TEST_F(Database, SaysThatChangesWaitForANewerVersion)
{
    QStringList told;
    const Installed<AlertAnswers> answers([&](const Alert &alert) {
        told << alert.information;
        return AlertAnswer::FirstButton;
    });
    for (const bool isReadable : {true, false}) {
        SCOPED_TRACE(isReadable);
        const QString file = isReadable ? "readable.tavrolind7" : "other format.tavrolind7";
        test.make(file);
        test.open();
        const CatalogRef one = CatalogList::singleton().find(test.id(file));
        ASSERT_EQ(setComment(one, "readme.txt", "waiting"), 0);
        saveAsNewerVersion(one->path(), isReadable);
        // A newer catalog may still be readable, and then reloading works. Saving must be refused
        // in both cases, with the same explanation.
        EXPECT_EQ(CatalogStorage::reload(*one), isReadable ? Result::Ok : Result::NewerVersion);
        test.database->saveChangedCatalogs();
        EXPECT_TRUE(QTest::qWaitFor([&] { return !told.isEmpty(); }, 30'000));
        EXPECT_THAT(std::exchange(told, {}), ElementsAre(Text::SavingNeedsNewerVersion()));
    }
}

TEST_F(Database, SaysOnceWhichKeptChangesCannotBeSaved)
{
    test.make("one.tavrolind7");
    test.open();
    const CatalogRef one = CatalogList::singleton().find(test.id("one.tavrolind7"));
    ASSERT_EQ(setComment(one, "readme.txt", "waiting"), 0);
    // Puts the edits aside while the file can still take them. Each later start tries to merge
    // them into a file that no longer accepts changes.
    ASSERT_TRUE(CatalogStorage::keepEdits(*one));
    saveAsNewerVersion(one->path());
    answerWith(0);
    bool wereMerged = false; // as far as possible
    const Installed<AfterRestoring> typedTexts([&] { wereMerged = true; });
    // Resets the flag as it reads it, so the second wait in a round needs a merge of its own and
    // isn't satisfied by the first.
    const auto awaitMerge = [&] {
        EXPECT_TRUE(QTest::qWaitFor([&] { return std::exchange(wereMerged, false); }, 30'000));
    };
    for (int start = 1; start <= 2; ++start) {
        test.open();
        awaitMerge();
        // Many shares look like another folder each time they are mounted.
        const std::string disk = test.path().toStdString(), before = disk + " " + std::to_string(start);
        // A copy takes the place of the folder, so the path is the same but the folder is another
        // one. The number keeps the originals of both rounds apart.
        std::filesystem::rename(disk, before);
        std::filesystem::copy(before, disk);
        Notifications::center().post(Notify::MountsChanged);
        awaitMerge();
        EXPECT_TRUE(QTest::qWaitFor([&] { return alerts.size() >= start; }, 30'000));
        EXPECT_EQ(alerts.size(), start);
    }
}

TEST_F(Database, SavesAtOnceIfItsDiskIsBackWhenAQuestionCloses)
{
    test.make("one.tavrolind7");
    test.open();
    const CatalogRef one = CatalogList::singleton().find(test.id("one.tavrolind7"));
    ASSERT_EQ(setComment(one, "readme.txt", "typed"), 0);
    QFile::rename(test.path(), test.path() + " away");
    {
        // While a question is open, the failed save has to wait. The folder returns before the
        // question closes, so the retry at that moment finds it.
        const RunLoop::ModalScope question;
        test.database->saveChangedCatalogs();
        RunLoop::runFor(0.3);
        QFile::rename(test.path() + " away", test.path());
    }
    constexpr int soon = 30'000; // milliseconds: the next regular save comes later
    EXPECT_TRUE(QTest::qWaitFor([&] { return !one->needsSave(); }, soon));
    EXPECT_THAT(alerts, IsEmpty());
}

TEST_F(Database, SavesSoonEvenWhilePeopleGoOnEditing)
{
    test.make("one.tavrolind7");
    test.open();
    const CatalogRef one = CatalogList::singleton().find(test.id("one.tavrolind7"));
    const platform::FileId before = one->file();
    int edits = 0;
    // Edits the catalog at every check, so it is never left in peace and needsSave() would tell
    // nothing. A save shows in the file's identity, which changes with it.
    const auto isSaved = [&] {
        EXPECT_EQ(setComment(one, "readme.txt", QByteArray::number(++edits)), 0);
        return one->file() != before;
    };
    constexpr int tooLong = 50'000; // milliseconds: then all catalogs are saved anyway
    EXPECT_TRUE(QTest::qWaitFor(isSaved, tooLong));
}

TEST_F(Database, ReportsACatalogThatIsLockedForLong)
{
    test.make("one.tavrolind7");
    test.open();
    const CatalogRef one = CatalogList::singleton().find(test.id("one.tavrolind7"));
    ASSERT_EQ(setComment(one, "readme.txt", "waiting"), 0);
    // Takes the catalog's side file as another computer would during a save, and keeps it until
    // the test ends.
    SideFile held;
    ASSERT_EQ(held.take(one->path()), 0);
    answerWith(0);
    int saves = 0;
    const auto isTold = [&] {
        ++saves;
        test.database->saveChangedCatalogs();
        return !alerts.isEmpty();
    };
    EXPECT_TRUE(QTest::qWaitFor(isTold, 60'000));
    // A lock is normally short, so the first attempts must fail quietly. Only one that lasts over
    // several saves is worth an alert.
    EXPECT_GT(saves, 3);
}

TEST_F(Database, IgnoresDamagedFilesPipesAndLinksInItsFolder)
{
    test.make("Disks/one.tavrolind7");
    test.makeFolder("Shared.Database.Information");
    // Opening a pipe for reading can block until someone writes to it, so a picture of this kind
    // must not be read like a file.
    ASSERT_EQ(::mkfifo(qPrintable(test.path("Disks/folder.png")), 0666), 0);
    const QString victim = test.path("../letter");
    ASSERT_EQ(feSaveFile(victim, "untouched"), 0);
    for (const QString name :
        {"Disks/Pellimor Folder Info", "Shared.Database.Information/XMPAnnotationFieldNames.xml"})
        ASSERT_TRUE(QFile::link(victim, test.path(name)));
    ASSERT_EQ(feSaveFile(test.path("half.tavrolind7"), QByteArray(1000, '\0')), 0);
    test.open();
    test.quit();
    test.open(); // from the cache
    test.sync();
    EXPECT_EQ(test.database->numCatalogs(), 1);

    // Both calls save to places where links lead to the letter outside the database. Writing
    // through such a link would overwrite it.
    EXPECT_EQ(dbSetCatalogFolderComment(dbFindCatFolderByName("Disks"), "note"), 0);
    ASSERT_EQ(test.database->setAnnotationFieldNames({"field"}), 0);
    QByteArray bytes;
    ASSERT_EQ(feLoadFile(victim, &bytes), 0);
    EXPECT_EQ(bytes, "untouched");
    ASSERT_EQ(feLoadFile(tavLogFilePath(), &bytes), 0);
    // The damaged file was met in two starts and a sync, but one line in the log is enough.
    EXPECT_EQ(bytes.count("damaged catalog file (2): " + test.path("half.tavrolind7").toUtf8()), 1);
}

TEST_F(Database, SaysWhichCatalogsCouldNotBeRead)
{
    test.make("good.tavrolind7");
    ASSERT_EQ(feSaveFile(test.path("empty.tavrolind7"), QByteArray()), 0);
    ASSERT_EQ(
        feSaveFile(test.path("._good.tavrolind7"), QByteArray(300, '\0')), 0); // from a zip made on a Mac
    ASSERT_EQ(feSaveFile(test.path("notes.txt"), "no catalog"), 0);
    test.makeFolder("Disks");
    ASSERT_EQ(feSaveFile(test.path("Disks/zeros.tavrolind7"), QByteArray(300, '\0')), 0);
    const QTemporaryDir elsewhere;
    // The link's target is reported by its full path, the others relative to the database. The
    // canonical form is needed because the temporary folder may itself be reached through a link.
    const QString linked = QFileInfo(elsewhere.path()).canonicalFilePath() + "/cut off.tavrolind7";
    ASSERT_EQ(feSaveFile(linked, QByteArray(300, '\0')), 0);
    ASSERT_TRUE(QFile::link(linked, test.path("link.tavrolind7")));
    QStringList told;
    const Installed<AlertAnswers> answers([&](const Alert &alert) {
        told << alert.information.section("\n\n", 0, 0);
        return 0;
    });
    test.open();
    // The hidden file and the text file don't count as catalogs, so they aren't mentioned, and
    // neither is the intact one.
    EXPECT_THAT(told,
        ElementsAre(linked
            + ": The file is damaged or incomplete.\n"
              "Disks/zeros.tavrolind7: The file is damaged or incomplete.\n"
              "empty.tavrolind7: The file is damaged or incomplete."));
}

TEST_F(Database, SaysWhichCatalogsAreDamagedAfterAStartFromTheCacheToo)
{
    test.make("good.tavrolind7");
    test.open();
    test.quit();
    ASSERT_EQ(feSaveFile(test.path("half.tavrolind7"), QByteArray(300, '\0')), 0);
    QStringList told;
    const Installed<AlertAnswers> answers([&](const Alert &alert) {
        told << alert.information.section("\n\n", 0, 0);
        return 0;
    });
    // Both starts use a cache that was written by the quit before. The damaged file must be
    // reported in each of them, not just when it is first found.
    for (int start = 1; start <= 2; ++start) {
        test.open();
        EXPECT_TRUE(QTest::qWaitFor([&] { return told.size() == start; }));
        test.quit();
    }
    EXPECT_EQ(told.first(), "half.tavrolind7: The file is damaged or incomplete.");
}

TEST_F(Database, KeepsTheNamesOfAnnotationFields)
{
    test.open();
    EXPECT_THAT(test.database->annoationsFieldNames(), IsEmpty());
    // The ampersand has a meaning of its own in XML and the umlaut takes more than one byte in
    // UTF-8, so both must survive writing and reading.
    const QStringList fields = {"Place & time", "Größe", "a"};
    ASSERT_EQ(test.database->setAnnotationFieldNames(fields), 0);
    EXPECT_EQ(test.database->annoationsFieldNames(), fields);
    QByteArray text;
    feLoadFile(test.path("Shared.Database.Information/XMPAnnotationFieldNames.xml"), &text);
    // Compares the end of the file byte by byte, including the line breaks and the spelling of the
    // tag, since both are part of the format.
    EXPECT_TRUE(text.endsWith("<name>a</name>\n</annoationFieldNames>\n</xml>\n"));
}
