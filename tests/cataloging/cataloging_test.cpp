/*
 * Drives cataloging runs from start to end against a scratch disk and database held by a
 * Workbench. Starting a run merely returns whether it began. The outcome is collected later with
 * waitForEnd, and the tests then look at the catalog list, the database files, the alerts and the
 * process counts. The helper classes make timing repeatable: they hold background threads at a
 * folder, an fsync or a file lookup while the main thread acts. A file layer is global, so its
 * helper installs itself on construction and takes itself out on destruction, and must live as
 * long as the run it slows down.
 */
#include "workbench/workbench.h"

#include "catalog/hooks/albums.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/library/folderactions.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogfolders.h"
#include "cataloging/modelservices.h"
#include "cataloging/request/keywordlists.h"
#include "cataloging/request/questions.h"
#include "cataloging/update/foundfolder.h"
#include "cataloging/volumes/diskid.h"
#include "cataloging/workbench/answeredquestions.h"
#include "cataloging/workbench/keptupdaterlog.h"
#include "core/base/bytes.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/programend.h"
#include "core/base/runloop.h"
#include "core/feedback/modalprogress.h"
#include "core/feedback/multiprogress.h"
#include "core/feedback/resulttext.h"
#include "platform/volumes/volumes.h"
#include "search/findengine.h"
#include "search/found/founditems.h"
#include "support/filecontent.h"
#include "support/hangingserver.h"
#include "support/pictures.h"

#include <QDirIterator>
#include <QSemaphore>
#include <QTest>
#include <atomic>
#include <sys/wait.h>

namespace {
// Maps each file path below the folder, hidden files included, to its bytes, so that comparing two
// results finds added, removed and changed files alike. A file that can't be opened counts as
// empty.
QMap<QString, QByteArray> filesOf(const QString &folder)
{
    QMap<QString, QByteArray> files;
    for (QDirIterator at(folder, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories); at.hasNext();) {
        QFile file(at.next());
        files.insert(file.fileName(), file.open(QFile::ReadOnly) ? file.readAll() : QByteArray());
    }
    return files;
}

// Makes two files per album. A run also visits the folder above the albums, so 12 albums mean 13
// folders and 24 files.
void writeAlbums(const Workbench &bench, int count)
{
    for (int i = 0; i < count; ++i) {
        bench.writePhoto(QString("album %1/photo.jpg").arg(i));
        bench.write(QString("album %1/notes.txt").arg(i));
    }
}

// Linux lists children under the thread that started them, so the lists of all threads have to be
// joined. Splitting at spaces also yields an empty entry, for an empty list as well as for the
// space at its end. Callers therefore compare two results by subtraction, which removes that
// entry, and don't test one result for emptiness.
QSet<QByteArray> childProcesses()
{
    QSet<QByteArray> ids;
    for (const QString &thread : QDir("/proc/self/task").entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        for (const QByteArray &id : contentOf("/proc/self/task/" + thread + "/children").split(' '))
            ids += id;
    }
    return ids;
}

// Recognizes the threads by the name the kernel keeps for them. Reading it from /proc adds a
// newline, which has to be part of the comparison.
bool hasCatalogingThreads()
{
    return std::ranges::any_of(
        QDir("/proc/self/task").entryList(QDir::Dirs | QDir::NoDotAndDotDot), [](const QString &thread) {
            return contentOf("/proc/self/task/" + thread + "/comm") == "cataloging\n";
        });
}

// While this exists, every run waits at its first folder.
class Gate {
public:
    explicit Gate(Workbench &bench)
    {
        // The callback holds its own reference to the semaphore, so it remains usable after the
        // Gate is gone.
        bench.beforeFolder([open = m_open](const QString &) {
            // Taking the permit and giving it back at once makes a turnstile: a single release
            // lets through all waiting runs, one after the other, and their later folders too.
            open->acquire();
            open->release();
            return 0;
        });
    }
    // Runs still waiting would otherwise be stuck for good. Opening a second time just adds a
    // spare permit.
    ~Gate() { open(); }
    void open() { m_open->release(); }

private:
    std::shared_ptr<QSemaphore> m_open = std::make_shared<QSemaphore>();
};

// Delays a save until the main thread has shown a panel and done something behind it.
class SlowDisk : public platform::FileLayer {
public:
    explicit SlowDisk(std::function<void()> meanwhile)
    {
        // The save blocks its own thread, so the main thread has to notice the panel by polling.
        // The timer must also fire while the panel is open, hence During::Always.
        RunLoop::every(
            0.005, &m_context,
            [this, meanwhile] {
                if (!VXModalProgress::sharedProgress().isPanelOpen() || wasWaitedFor)
                    return;
                // The flag is set after the action has returned, because setting it releases the
                // waiting save.
                meanwhile();
                wasWaitedFor = true;
            },
            RunLoop::During::Always);
        platform::setFileLayer(this);
    }
    ~SlowDisk() override { platform::setFileLayer(nullptr); }

    std::atomic<bool> wasWaitedFor = false;

private:
    // Holds back every fsync outside the main thread until the flag is set; later ones pass at
    // once. The main thread must not wait here, since it runs the timer that sets the flag.
    int fsync(int file) override
    {
        while (!RunLoop::isMainThread() && !wasWaitedFor)
            QThread::msleep(1);
        return FileLayer::fsync(file);
    }

    QObject m_context;
};

// Whoever waits until the server with the database answers has to wait, except the main thread.
class HangingDatabase : public platform::FileLayer {
public:
    explicit HangingDatabase(const QString &folder)
        : m_question(folder.toUtf8() + "/.tavrolind-copy-")
    {
        platform::setFileLayer(this);
    }
    // The order matters. Waiting threads are first told to go on, then counted out, because they
    // still read members of this object, and the normal file layer returns last.
    ~HangingDatabase() override
    {
        answers = true;
        EXPECT_TRUE(QTest::qWaitFor([this] { return m_waiting == 0; }, 30'000));
        platform::setFileLayer(nullptr);
    }

    // The test sets answers to let the waiting threads go. isAsked tells it that at least one
    // thread has got as far as waiting, and is never reset.
    std::atomic<bool> answers = false, isAsked = false;

private:
    // Holds a lookup if its path begins with m_question and it comes from a background thread.
    // Other lookups pass straight through, so the rest of the database stays reachable.
    int look(int folder, const char *path, int flags, unsigned wanted, struct statx *found) override
    {
        if (!RunLoop::isMainThread() && QByteArrayView(path).startsWith(m_question)) {
            ++m_waiting;
            isAsked = true;
            while (!answers)
                QThread::msleep(1);
            --m_waiting;
        }
        return FileLayer::look(folder, path, flags, wanted, found);
    }

    const QByteArray m_question;
    std::atomic<int> m_waiting = 0;
};

// Writes what it is told into a list owned by the test. ToldKeywords can share that list, which
// makes the order of calls across both visible. The list is kept by reference and has to outlive
// both objects.
class ToldAlbums : public Albums {
public:
    explicit ToldAlbums(QStringList &told)
        : m_told(told)
    {
    }
    void addToAlbumGroups(quint32, quint32 item, const QStringList &groups) override
    {
        // Item 1 with the groups Holidays and Family becomes "1 Holidays+Family".
        m_told << QString::number(item) + ' ' + groups.join('+');
    }

private:
    QStringList &m_told;
};

class ToldKeywords : public KeywordLists {
public:
    explicit ToldKeywords(QStringList &told)
        : m_told(told)
    {
    }
    void addKeywordsFromCatalog(quint32) override { m_told << "keywords"; }

private:
    QStringList &m_told;
};
}

TEST(Cataloging, TheCatalogOfAVolumeDescribesItAndIsSaved)
{
    Workbench bench;
    bench.mount(R"(, "serial": "S123", "solidState": true)");
    bench.prefer("catalogNextSerial", 7);
    bench.write("file", "12345");
    const quint32 folder = lsCreateNewCatalogFolder(0, "Shelf");
    ASSERT_EQ(doCatalog(bench.path(), folder, false, 3, "a comment", "attic"), 0);
    // The 0 above just means that the run has begun. It still counts as running until its end has
    // been collected.
    EXPECT_EQ(catalogingProcessCount(), 1);
    const CatalogingOutcome outcome = bench.waitForEnd();
    EXPECT_EQ(outcome.result, 0);
    EXPECT_EQ(outcome.sourcePath, bench.path());
    EXPECT_EQ(catalogingProcessCount() + multiProgressGetProcessCount() + bench.alerts.size(), 0);

    bench.database.open(); // read the catalog from its file
    const CatalogRef catalog = CatalogList::singleton().find(bench.database.id("Shelf/Disk.tavrolind7"));
    ASSERT_TRUE(catalog);
    EXPECT_EQ(pathsOf(catalog), QStringList("file"));
    const dbmemCatBlock block = catalog->block();
    // Bits 8 to 11 are masked out and may have any value here; the other bits must be exactly
    // 0x1000.
    EXPECT_EQ(block.mMoreFlags & ~0xF00u, 0x1000u);
    EXPECT_EQ(block.mTheLabel, 3);
    EXPECT_EQ(block.mSizeOfVolume, 5'000'000u);
    EXPECT_EQ(block.mFreeSpaceOnVolume, 1'000'000u);
    EXPECT_EQ(block.mVolumeType, 31u);
    EXPECT_EQ(block.mVolumeCreated, convTamblorTime2MacTime(convDarwinTimeToTamblorTime(1'500'000'000)));
    EXPECT_EQ(block.mLastUpdatedVersionInfo, thisVersionInfo);
    EXPECT_EQ(catalog->field(CatalogField::VolumeName), "Disk");
    EXPECT_EQ(catalog->field(CatalogField::Comment), "a comment");
    EXPECT_EQ(catalog->field(CatalogField::Location), "attic");
    EXPECT_EQ(catalog->field(CatalogField::SerialNumber), "S123");
    // The 7 is the serial number preset above through the preferences.
    EXPECT_TRUE(catalog->field(CatalogField::OwnSerialNumber).contains('7'));
    EXPECT_EQ(catalog->field(CatalogField::DiskId).size(), 36);
    EXPECT_EQ(catalog->field(CatalogField::DiskId), soCopyDeviceIDString(bench.path()).toUtf8());
    EXPECT_EQ(catalog->field(CatalogField::Settings).size(), 92);
    EXPECT_EQ(catalog->field(CatalogField::Statistics).size(), 96);
    // These two fields belong to catalogs of a single folder, as the next test shows, and must be
    // absent for a whole volume.
    EXPECT_FALSE(catalog->fields().contains(CatalogField::FolderPath));
    EXPECT_FALSE(catalog->fields().contains(CatalogField::ContentSize));
}

TEST(Cataloging, TheCatalogOfAFolderHasItsPathSizeAndServer)
{
    Workbench bench;
    bench.mount(R"(, "network": true, "server": "nas", "remountUrl": "smb://nas/disk")");
    bench.write("work/a:b/sub/file", "12345");
    const CatalogRef catalog = bench.catalog(bench.request("work/a:b/"));
    EXPECT_EQ(catalog->name(), "a:b");
    EXPECT_EQ(catalog->block().mMoreFlags, 0x9000u);
    // The stored path separates folders with colons, so a colon within a name is stored as a
    // slash: "work/a:b" becomes "work:a/b". The slash at the end of the request leaves no trace in
    // the name or the path.
    EXPECT_EQ(catalog->field(CatalogField::FolderPath), "work:a/b");
    // Two 64-bit numbers: the 5 bytes of the one file, followed by 0.
    EXPECT_EQ(catalog->field(CatalogField::ContentSize), ByteWriter().u64(5).u64(0).result());
    EXPECT_EQ(catalog->field(CatalogField::MountInformation), "nas");
    EXPECT_EQ(catalog->field(CatalogField::VolumeAlias), "smb://nas/disk");
}

TEST(Cataloging, RefusesImpossibleRequests)
{
    Workbench bench;
    bench.write("file");
    // This catalog is what the request with DuplicateMode::Refuse collides with.
    bench.catalog();
    // Each case changes a fresh request, so the cases don't influence one another. The number of
    // alerts is 0 unless given; the interactive request is the one that expects an alert.
    const struct {
        std::function<void(catSettingsBlock &)> change;
        int result;
        int alerts = 0;
    } cases[] = {
        {[](auto &request) { request.targetFolderID = 99; }, -108},
        {[](auto &request) { request.sourcePath += "/missing"; }, -35},
        {[](auto &request) { request.sourcePath += "/file"; }, -35},
        {[](auto &request) { request.sourcePath = ".", request.interactive = true; }, -35, 1},
        {[](auto &request) { request.duplicateMode = DuplicateMode::Refuse; }, -128},
        {[](auto &request) { request.isUpdate = true, request.catalogID = 99; }, -2},
    };
    for (const auto &[change, result, alerts] : cases) {
        catSettingsBlock request = bench.request();
        change(request);
        EXPECT_EQ(caPBCatalog(request), result);
        // A cancellation is also noted in the request itself. For the other refusals the request
        // keeps 0, and just the returned value tells what happened.
        EXPECT_EQ(request.result, result == -128 ? -128 : 0);
        // Taking the alerts out lets the next case count from zero.
        EXPECT_EQ(std::exchange(bench.alerts, {}).size(), alerts);
        EXPECT_EQ(catalogingProcessCount(), 0);
    }
}

TEST(Cataloging, MakesNoSecondCatalogWhileTheFirstIsBeingMade)
{
    Workbench bench;
    bench.write("Photos/file");
    bench.write("Other/file");
    // The copy is made before the first run starts, so it carries nothing that starting may have
    // written into the request.
    catSettingsBlock first = bench.request("Photos"), again = first;
    ASSERT_EQ(caPBCatalog(first), 0);
    again.duplicateMode = DuplicateMode::Refuse;
    EXPECT_EQ(caPBCatalog(again), Result::Cancelled);
    // There is no finished catalog to update yet, so allowing an update changes the answer from
    // Cancelled to UpdateRunning.
    again.updateExisting = true;
    EXPECT_EQ(caPBCatalog(again), Result::UpdateRunning);
    EXPECT_EQ(bench.alerts.size(), 0);
    // The same refusal comes with an alert when it goes through doCatalog, whereas the requests
    // above were refused silently.
    EXPECT_EQ(doCatalog(bench.path("Photos"), 0), Result::Cancelled);
    EXPECT_EQ(bench.alerts.size(), 1);
    catSettingsBlock other = bench.request("Other");
    other.duplicateMode = DuplicateMode::Refuse;
    EXPECT_EQ(caPBCatalog(other), 0);
    EXPECT_EQ(caPBCatalog(first), 0); // the request allows a second catalog
    // Three runs were accepted: Photos, Other, and Photos once more. The refused ones leave no
    // outcome to collect.
    for (int run = 0; run < 3; ++run)
        EXPECT_EQ(bench.waitForEnd().result, 0);
    EXPECT_EQ(CatalogList::singleton().all().size(), 3u);
}

TEST(Cataloging, AsksForSettingsOnlyIfSomebodyIsThere)
{
    Workbench bench;
    bench.prefer("catalogAskSettings", true);
    bench.write(".hidden");
    bool agrees = false;
    const Installed<AnsweredQuestions> people;
    // The change to the settings is made whether or not the person agrees. The returned value
    // decides whether the run takes place; false ends it with -128.
    people->onEditSettings = [&](catSettingsBlock &settings) {
        settings.ignoreInvisibles = false;
        return agrees;
    };
    catSettingsBlock request = bench.request();
    request.interactive = true;
    EXPECT_EQ(bench.run(request).result, -128);
    agrees = true;
    EXPECT_EQ(pathsOf(bench.catalog(request)), QStringList(".hidden"));
    // This request isn't interactive, so nobody is asked in spite of the preference, and the
    // hidden file stays out.
    EXPECT_EQ(pathsOf(bench.catalog()), QStringList());
}

TEST(Cataloging, TellsTheRestOfTheProgram)
{
    Workbench bench;
    bench.writePhoto("photo.jpg");
    setTags(
        bench.path("photo.jpg"), {"-XMP-mediapro:CatalogSets=Holidays", "-XMP-mediapro:CatalogSets=Family"});
    QStringList told;
    QObject observer;
    // The names of the notifications go into the same list as the albums, keywords and log
    // entries, so one comparison checks the order of them all.
    for (const NotificationName &name : std::initializer_list<NotificationName>{
             Notify::CatalogCreated, Notify::CatalogWillUpdate, Notify::CatalogUpdated})
        Notifications::center().observe({name}, &observer, [&, name] { told << name.text; });
    const Installed<ToldAlbums> albums(told);
    const Installed<ToldKeywords> keywords(told);
    const Installed<KeptUpdaterLog> log(told);
    bench.update(bench.catalog());
    // Keeps the log entry up to its second comma; what follows is not compared.
    told.last() = told.last().section(',', 0, 1);
    // The first three entries come from making the catalog, the others from the update. The update
    // passes the keywords on again but not the album groups.
    EXPECT_EQ(told,
        QStringList({"1 Holidays+Family", "keywords", "8", "catWillUpdate", "keywords", "catUpdated",
            "AutoUpdate completed for 'Disk'\n        (1 files, 0 folders"}));
}

// Otherwise the library selects it, and their next key acts on another disk.
TEST(Cataloging, ANewCatalogIsOnlyShownToPeopleWhoStillWait)
{
    Workbench bench;
    bench.writePhoto("photo.jpg");
    int shown = 0;
    QObject window;
    Notifications::center().observe(Notify::CatalogCreated, &window, [&] { ++shown; });
    WaitingPeople::watchForPresses(&window);
    // The request has to exist before the key is pressed. The press then counts as the person
    // having moved on, and the catalog is made without the notification.
    const catSettingsBlock request = bench.request();
    QEvent press(QEvent::KeyPress);
    QCoreApplication::sendEvent(&window, &press);
    bench.catalog(request);
    EXPECT_EQ(shown, 0);
    // This request is made after the press, so its catalog is shown again.
    bench.catalog(bench.request());
    EXPECT_EQ(shown, 1);
}

TEST(Cataloging, NobodyWaitsForAnUnattendedUpdate)
{
    Workbench bench;
    const CatalogRef catalog = bench.catalog();
    QList<bool> awaited;
    QObject window;
    // The question is put while the notification is being delivered, which is when a window would
    // need the answer.
    Notifications::center().observe(Notify::CatalogUpdated, &window,
        [&](const pmrToken &updated) { awaited << isUpdateAwaited(updated.catID); });
    for (const bool unattended : {false, true})
        EXPECT_EQ(bench.update(catalog, unattended).result, 0);
    EXPECT_EQ(awaited, QList({true, false}));
}

TEST(Cataloging, EjectsWhatCanBeEjectedAndQuitsAfterTheLastRun)
{
    Workbench bench;
    struct CountedEnds : ProgramEnd {
        // Adds 1 for quitting with no run left, and 10 more for each run still counted. Quitting
        // beside one remaining run would give 11 and quitting twice 2, so a total of 1 proves a
        // single quit after the last run.
        void quit() override { quits += 1 + 10 * catalogingProcessCount(); }
        int quits = 0;
    };
    const Installed<CountedEnds> program;
    catSettingsBlock request = bench.request();
    request.ejectAfterwards = request.quitAfterwards = true;
    // A single bar evaluates both calls, where a double bar could skip the second. The sum of bits
    // is 0 only if both results are.
    ASSERT_EQ(caPBCatalog(request) | caPBCatalog(request), 0);
    EXPECT_EQ(bench.waitForEnd().result | bench.waitForEnd().result, 0);
    EXPECT_TRUE(QTest::qWaitFor([&] { return program->quits == 1; }));
    // This volume isn't ejectable, so the wish to eject it is passed over and the volume stays
    // usable.
    EXPECT_TRUE(catalogingIsSuitableVolume(bench.path()));

    bench.mount(R"(, "ejectable": true)");
    bench.run(request);
    EXPECT_TRUE(QTest::qWaitFor([] { return platform::mountedVolumes().isEmpty(); }, 60'000));
}

TEST(Cataloging, CancelingAtAnyMomentLeavesTheDatabaseUnchanged)
{
    constexpr int albums = 12;
    Workbench bench;
    writeAlbums(bench, albums);
    const CatalogRef catalog = bench.catalog();
    bench.writePhoto("album 3/new.jpg");
    const auto files = filesOf(bench.database.path());
    const QByteArray contents = description(catalog);
    // Moments 0 to 12 cancel at that folder, counted from 0: the top folder and the 12 albums.
    // Moment 13 is never reached by the folder counter and cancels during the save instead.
    for (int moment = 0; moment <= albums + 1; ++moment) {
        for (const bool isUpdate : {false, true}) {
            std::atomic<int> folders = 0;
            // For the last moment the run is held at its folder until the main thread is ready to
            // watch for the save.
            std::atomic<bool> mayGoOn = moment <= albums;
            bench.beforeFolder([&](const QString &) {
                if (folders++ == moment)
                    cancelEverything();
                while (!mayGoOn)
                    QThread::msleep(1);
                return 0;
            });
            catSettingsBlock request = bench.request();
            ASSERT_EQ(isUpdate ? caDoUpdate(catalog->id(), false, false) : caPBCatalog(request), 0);
            if (moment > albums) { // everything has been read and waits to be saved
                EXPECT_TRUE(QTest::qWaitFor([&] { return folders > 0; }, 60'000));
                mayGoOn = true;
                // Sleeps without running the event loop, so that nothing depending on the main
                // thread can complete the run before it is canceled.
                while (multiProgressStates().first().prompt != "Saving the catalog")
                    QThread::msleep(1);
                cancelEverything();
            }
            EXPECT_EQ(bench.waitForEnd().result, -128);
            // Canceling a new catalog is reported with one alert, canceling an update with none.
            EXPECT_EQ(std::exchange(bench.alerts, {}).size(), isUpdate ? 0 : 1);
            // The callback refers to variables of this pass and must be gone before they are.
            bench.beforeFolder({});
        }
        EXPECT_EQ(CatalogList::singleton().all().size(), 1);
        EXPECT_EQ(description(catalog), contents);
        ASSERT_TRUE(filesOf(bench.database.path()) == files) << moment;
    }
    // After all those cancellations the catalog can still be updated normally.
    EXPECT_EQ(bench.update(catalog).result, 0);
}

TEST(Cataloging, PartOfACatalogCanBeKept)
{
    Workbench bench;
    for (int i = 100; i < 200; ++i)
        bench.write(QString("a/%1/file").arg(i), "12");
    bench.answer = 1000;
    bench.write("a/120/m.zip", "1");
    catSettingsBlock request = bench.request();
    request.zipArchives = true;
    // The run waits for the archive's list, because this helper never answers.
    const QTemporaryDir tools;
    // Creates "silent.started" beside itself as a sign that the run has reached the archive. With
    // exec the sleep takes over the shell's process, so ending that one process ends the helper.
    writeFile(tools.filePath("silent"), "#!/bin/sh\ntouch \"$0.started\"\nexec sleep 600\n");
    QFile::setPermissions(tools.filePath("silent"), QFile::ReadOwner | QFile::ExeOwner);
    qputenv("TAVROLIND_HELPER", tools.filePath("silent").toUtf8());
    ASSERT_EQ(caPBCatalog(request), 0);
    // Also stops when the run has ended early, so a failure shows up below and doesn't hang the
    // test.
    while (!QFile::exists(tools.filePath("silent.started")) && catalogingProcessCount() > 0)
        RunLoop::runFor(0.002);
    qunsetenv("TAVROLIND_HELPER");
    cancelEverything();
    const CatalogingOutcome outcome = bench.waitForEnd();
    ASSERT_EQ(outcome.result, 0);
    const CatalogRef catalog = CatalogList::singleton().find(outcome.catalog);
    const ItemRecord folder = recordAt(catalog, "a/");
    // For a folder, type holds the number of items in it: the folders 100 to 120 make 21.
    EXPECT_EQ(folder.type, 21u);
    EXPECT_EQ(pathsOf(catalog).last(), "a/120/m.zip");
    // The 21 kept files have 2 bytes each and the archive has 1, so the size is 2 * 21 + 1 = 43.
    EXPECT_EQ(folder.size(), 2 * folder.type + 1);
}

TEST(Cataloging, QuittingLeavesNoTraceOfAnUnfinishedRun)
{
    const QSet<QByteArray> earlier = childProcesses(); // other tests may have left helpers for the next photo
    const auto hasChildProcesses = [&] { return !(childProcesses() - earlier).isEmpty(); };
    std::atomic<bool> hasQuit = false;
    Workbench bench;
    writeAlbums(bench, 60);
    bench.answer = 1000; // not needed, since nothing may be asked
    bench.beforeFolder([&](const QString &) { // so that quitting comes before the end
        constexpr int milliseconds = 100;
        for (int i = 0; i < milliseconds && !hasQuit; ++i)
            QThread::msleep(1);
        return 0;
    });
    catSettingsBlock request = bench.request();
    ASSERT_EQ(caPBCatalog(request) | caPBCatalog(request), 0);
    // Quitting has to end a paused run as well as a working one.
    multiProgressSetPaused(multiProgressStates().last().id, true);
    // Waits until a helper process is running, so that quitting has something to clear away.
    while (!hasChildProcesses())
        QThread::msleep(1);
    hasQuit = true;
    caCancelAllRuns();
    // Checked without running the event loop in between: the runs must be gone when
    // caCancelAllRuns returns.
    EXPECT_EQ(catalogingProcessCount() + multiProgressGetProcessCount(), 0);
    EXPECT_EQ(bench.waitForEnd().result, -128);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !hasChildProcesses() && !hasCatalogingThreads(); }, 60'000));
    // Gives late events a chance to do harm before the database is inspected.
    RunLoop::runFor(0.05);
    EXPECT_TRUE(filesOf(bench.database.path()).isEmpty());
    EXPECT_TRUE(CatalogList::singleton().all().empty());
    EXPECT_TRUE(bench.alerts.isEmpty());
}

TEST(Cataloging, ALongSaveContinuesBehindAPanelAndIsFinishedBeforeQuitting)
{
    for (const bool quits : {false, true}) {
        Workbench bench;
        for (const bool isUpdate : {false, true}) {
            // The first pass makes a catalog with second.jpg, and the second pass adds first.jpg
            // by an update.
            const QString photo = isUpdate ? "first.jpg" : "second.jpg";
            bench.writePhoto(photo);
            const SlowDisk disk([=] { quits ? caCancelAllRuns() : void(); });
            catSettingsBlock request = bench.request();
            // With this the same request makes a new catalog in the first pass and updates it in
            // the second.
            request.updateExisting = true;
            // Quitting reports the run as canceled even though its save is completed. The checks
            // below hold in both cases: the catalog is listed, saved and has the new thumbnail.
            EXPECT_EQ(bench.run(request).result, quits ? -128 : 0);
            EXPECT_TRUE(disk.wasWaitedFor);
            EXPECT_FALSE(VXModalProgress::sharedProgress().isVisible());
            ASSERT_EQ(CatalogList::singleton().all().size(), 1);
            const CatalogRef catalog = CatalogList::singleton().all().front();
            EXPECT_FALSE(catalog->needsSave());
            EXPECT_FALSE(thumbnailAt(catalog, photo).isEmpty());
        }
    }
}

TEST(Cataloging, QuittingKeepsACatalogThatOnlyWaitsForTheServer)
{
    Workbench bench;
    bench.writePhoto("photo.jpg");
    setTags(bench.path("photo.jpg"), {"-XMP-mediapro:CatalogSets=Holidays"});
    QStringList told;
    const Installed<ToldAlbums> albums(told);
    const Installed<ToldKeywords> keywords(told);
    HangingDatabase server(bench.database.path());
    catSettingsBlock request = bench.request();
    ASSERT_EQ(caPBCatalog(request), 0);
    // Both conditions are needed: the prompt shows that reading is over, and isAsked that a
    // background thread is held at the server.
    const auto isFinished = [&] {
        return server.isAsked && multiProgressStates().last().prompt == "Saving the catalog";
    };
    ASSERT_TRUE(QTest::qWaitFor(isFinished, 30'000));
    // Puts the catalog into the list although its file can't be written yet. The run is over with
    // that, but the catalog remains marked as unsaved.
    caListFinishedCatalogs();
    EXPECT_EQ(catalogingProcessCount(), 0);
    ASSERT_EQ(CatalogList::singleton().all().size(), 1);
    const CatalogRef catalog = CatalogList::singleton().all().front();
    EXPECT_TRUE(catalog->needsSave());
    EXPECT_TRUE(CatalogStorage::keepEdits(*catalog));
    // Albums and keywords must not hear of a catalog before it has been saved.
    EXPECT_TRUE(told.isEmpty());
    server.answers = true;
    const ModelServices services;
    // Announces a change and lets the run loop work for 0.1 seconds, so that whatever follows from
    // it has happened before the list is checked.
    const auto passOn = [&] {
        announce(Notify::CatalogDataChanged, dbGetCatalogToken(catalog->id()));
        RunLoop::runFor(0.1);
    };
    passOn();
    EXPECT_TRUE(told.isEmpty()) << "the catalog has no file yet";
    EXPECT_EQ(CatalogStorage::save(*catalog), 0);
    EXPECT_EQ(pathsOf(catalog), QStringList("photo.jpg"));
    // The second announcement must add nothing: albums and keywords are told once per catalog, not
    // once per change.
    for (int i = 0; i < 2; ++i)
        passOn();
    EXPECT_EQ(told, QStringList({"1 Holidays", "keywords"}));
}

TEST(Cataloging, DoesNotStartWhileTheDatabaseFolderIsMissing)
{
    Workbench bench;
    bench.database.make("known.tavrolind7");
    bench.database.sync();
    const QString database = bench.database.path();
    // An empty folder now stands at the database's path, so the path exists although the known
    // catalog isn't there. Starting has to notice the difference.
    ASSERT_TRUE(QFile::rename(database, database + " away") && QDir().mkdir(database));
    catSettingsBlock request = bench.request();
    request.interactive = true;
    EXPECT_EQ(caPBCatalog(request), Result::NoSuchVolume);
    EXPECT_EQ(bench.alerts.size(), 1);
}

TEST(Cataloging, DoesNotStartWhileTheServerWithTheDatabaseHangs)
{
    Workbench bench;
    const HangingServer server;
    catSettingsBlock request = bench.request();
    request.interactive = true;
    // Has to be set up beforehand, because the call below keeps the main thread busy until someone
    // cancels the panel. During::Always lets the timer fire in that time.
    RunLoop::after(
        0.3, qApp, [] { VXModalProgress::sharedProgress().cancelTheProgress(); }, RunLoop::During::Always);
    EXPECT_EQ(caPBCatalog(request), Result::NoSuchVolume);
    EXPECT_EQ(bench.alerts.size(), 1);
}

TEST(Cataloging, TheDatabaseCanBeEditedSearchedAndSavedMeanwhile)
{
    Workbench bench;
    writeAlbums(bench, 20);
    const CatalogRef catalog = bench.catalog();
    const QByteArray thumbnail = thumbnailAt(catalog, "album 7/photo.jpg");
    bench.writePhoto("a new one.jpg");
    bench.writePhoto("album 0/first.jpg");
    initFoundItemsEngine();
    initFindEngine();
    findQueryRecord query = findPrepareFindQuery(FindSource::All, false, false, true);
    findAddStringParamToQuery(query, FindKind::Name, FindText::Is, "notes.txt");

    Gate gate(bench);
    catSettingsBlock request = bench.request();
    // The update and the new catalog both begin now and wait at the gate.
    ASSERT_EQ(caDoUpdate(catalog->id(), true, false) | caPBCatalog(request), 0);
    EXPECT_EQ(caDoUpdate(catalog->id(), true, false), Result::UpdateRunning);
    // The database can't be moved to another folder while runs are working with it.
    EXPECT_NE(bench.database.database->changePathTo(bench.path()), 0);
    const QByteArray longComment(50'000, 'c'); // so long that the thumbnails in the file have to move
    // Rounds 0 to 4 edit, save and search while both runs are held; rounds 5 to 9 do so while the
    // runs read and save.
    for (int round = 0; round < 10; ++round) {
        if (round == 5)
            gate.open();
        EXPECT_EQ(setComment(catalog, QString("album %1/notes.txt").arg(round), longComment), 0);
        EXPECT_EQ(lsSaveCatalogs(), 0);
        EXPECT_EQ(find(query, false), 0);
        // Each catalog has 20 files named notes.txt. The search finds 20 until the second catalog
        // is listed and 40 from then on.
        EXPECT_TRUE(dbFoundItemsGetAmount() == 20 || dbFoundItemsGetAmount() == 40);
        dbFoundItemsDeleteAll();
    }
    EXPECT_EQ(bench.waitForEnd().result | bench.waitForEnd().result, 0);
    disposeFindEngine();
    disposeFoundItemsEngine();
    // The update must not bring back the state from before the edits, so all ten comments have to
    // survive it.
    for (int round = 0; round < 10; ++round)
        EXPECT_TRUE(comment(catalog, QString("album %1/notes.txt").arg(round)) == longComment) << round;
    EXPECT_EQ(thumbnailAt(catalog, "album 7/photo.jpg"), thumbnail);
    // 20 albums with 2 files each, plus the two photos added before the update.
    EXPECT_EQ(catalog->block().mNumberOfFiles, 42u);
}

TEST(Cataloging, ReportsThatTheDatabaseHasNoFolder)
{
    Workbench bench;
    CatalogFolders::singleton().setDatabase({}, {}); // like with a read-only home folder
    // The returned code and the alert differ: the cause, AccessDenied, appears in the alert's
    // text.
    EXPECT_EQ(doCatalog(bench.path(), 0), Result::OutOfMemory);
    ASSERT_EQ(bench.alerts.size(), 1);
    EXPECT_TRUE(bench.alerts[0].information.contains(resultText(Result::AccessDenied)));
}
