/*
 * Checks that comments and labels survive when their catalog cannot be saved: they go into files
 * in the "Unsaved Changes" folder and come back when the database is next opened. A typical test
 * makes a catalog, edits it, moves the database away or makes its files refuse writing, keeps the
 * edits, changes something meanwhile and opens the database again. Edits return in the background,
 * so the tests poll with a time limit and compare other texts only once a sign of the merge is
 * there. What is on the disk is read through a separately opened catalog, because the listed one
 * also shows edits that exist only in memory.
 */
#include "catalog/contents/itemvalues.h"
#include "catalog/contents/readagain.h"
#include "catalog/fileformat/keptedits.h"
#include "catalog/fileformat/sidefile.h"
#include "catalog/fixtures/standins.h"
#include "catalog/fixtures/testdatabase.h"
#include "catalog/library/catalogactions.h"
#include "catalog/library/catalogadding.h"
#include "catalog/records/itemdetails.h"
#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/files/fileengine.h"
#include "platform/files/filelayer.h"
#include "support/alertanswers.h"
#include "support/privatemounts.h"
#include "unreliabledisk.h"

#include <QDir>
#include <QTest>
#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <gtest/gtest.h>
#include <sys/mount.h>

namespace {
// Somebody comments on a file and gives it a label, the database goes away, and the program quits.
class EditsKeeping : public testing::Test {
protected:
    // SetUp() sets this value and hasLabel() looks for it, so they have to share it.
    static constexpr int label = 4;

    // Leaves each test with no running database, with the folder at "../renamed" and with one
    // comment and one label that never reached the catalog's file by a save here.
    void SetUp() override
    {
        test.make("one.tavrolind7");
        test.open();
        const CatalogRef catalog = CatalogList::singleton().find(test.id("one.tavrolind7"));
        ASSERT_EQ(setComment(catalog, "readme.txt", "mine"), 0);
        ASSERT_EQ(setLabel(catalog, "readme.txt", label), 0);
        // Moves the whole database folder, as the empty path is the folder itself. This has to
        // happen between the edits and mayQuit(): with the folder in place, quitting could simply
        // save them, and there would be nothing to bring back.
        rename("", "../renamed");
        ASSERT_TRUE(test.database->mayQuit());
        // Ends this run of the program, so that a later test.open() counts as a new start.
        test.database.reset();
    }
    void rename(const QString &from, const QString &to) const
    {
        // Paths are relative to the database folder, so "../copy" is a folder next to it. This
        // overload throws if it fails, which stops the test before it goes on with the wrong
        // folders.
        std::filesystem::rename(test.path(from).toStdString(), test.path(to).toStdString());
    }
    // Opens the catalog as on another computer.
    CatalogRef openedElsewhere(const QString &database) const
    {
        // Goes past CatalogList and gets an object of its own, so edits held by the running
        // database don't show up here until they are saved.
        const QString path = test.path(database + "/one.tavrolind7");
        CatalogRef catalog;
        // An ASSERT macro returns without a value, which is not possible in a function that
        // returns a CatalogRef.
        EXPECT_EQ(CatalogStorage::open(path, 0, &catalog), 0);
        catalog->setPlace(0, "one.tavrolind7", path);
        return catalog;
    }
    bool hasLabel(const QString &database) const
    {
        // Opens the file again at each call, so it can be polled while the database is still
        // saving. A catalog that cannot be loaded counts as one without the label. Only the first
        // record is looked at, so readme.txt has to be the first item.
        const CatalogRef catalog = openedElsewhere(database);
        ItemData data;
        return catalog->load(&data) == 0 && labelOf(*data.recordAt(0)) == label;
    }

    TestDatabase test;
};

// Changes what was kept last.
void changeKept(const std::function<void(KeptEdits &)> &change)
{
    const QDir folder(tavLogAppSupportFolderPath() + "/Unsaved Changes");
    // The names begin with the time in milliseconds, so the last one by name is the newest as long
    // as the times have equally many digits. The folder must not be empty, because constLast()
    // needs an entry.
    const QString file = folder.filePath(folder.entryList(QDir::Files, QDir::Name).constLast());
    QByteArray bytes;
    // A failed ASSERT leaves only this function, and the calling test goes on.
    ASSERT_EQ(feLoadFile(file, &bytes), 0);
    std::optional<KeptEdits> kept = KeptEdits::decode(bytes);
    ASSERT_TRUE(kept);
    change(*kept);
    // Keeps the name of the file and with it the time that the name tells.
    ASSERT_EQ(feSaveFile(file, kept->encode()), 0);
}

// While it exists, files in this folder can only be read.
struct RefusingDisk : platform::FileLayer {
    RefusingDisk(const QString &folder, int error)
        : folder(folder.toUtf8())
        , error(error)
    {
        // The layer is global, so this affects every open() that goes through it, and two of these
        // objects must not overlap. The tests put it into a block of its own to make the disk
        // writable again at the closing brace.
        platform::setFileLayer(this);
    }
    ~RefusingDisk() override { platform::setFileLayer(nullptr); }
    int open(const char *path, int flags, mode_t mode) override
    {
        // The access mode is a field of its own within the flags: O_WRONLY | O_CREAT gives
        // O_WRONLY and is refused, O_RDONLY passes. The folder is compared as a plain prefix, so
        // paths elsewhere, such as that of the kept edits, stay writable.
        if ((flags & O_ACCMODE) == O_RDONLY || !QByteArray(path).startsWith(folder))
            return FileLayer::open(path, flags, mode);
        // Fails in the way of the system call, with -1 and the reason in errno, so that callers
        // meet the error the test has chosen.
        errno = error;
        return -1;
    }
    const QByteArray folder;
    const int error;
};
}

// Quitting keeps the edits twice, and often within the same millisecond.
TEST_F(EditsKeeping, KeepsEditsThatAreKeptTwiceAtOnce)
{
    rename("../renamed", "");
    const CatalogRef catalog = openedElsewhere("");
    ASSERT_EQ(setComment(catalog, "readme.txt", "newer"), 0);
    const QDir kept(tavLogAppSupportFolderPath() + "/Unsaved Changes");
    // SetUp() has already left a file here, and other tests may have, too, so only the difference
    // counts.
    const qsizetype before = kept.entryList(QDir::Files).size();
    // The first round may add one file, and the other 99 have to replace it. With so many rounds
    // in a row, some are likely to fall into the same millisecond, where names made from the time
    // alone would be equal.
    for (int time = 0; time < 100; ++time) {
        ASSERT_TRUE(CatalogStorage::keepEdits(*catalog));
        ASSERT_EQ(kept.entryList(QDir::Files).size(), before + 1);
    }
}

// The two edits have to be judged one by one: the label comes back, while the comment gives way to
// the newer one. What counts is when the text was typed, not when it was kept, and so the kept
// files get a later time than the other save.
TEST_F(EditsKeeping, LeavesNewerTextsOfOthersAlone)
{
    rename("../renamed", "");
    const CatalogRef theirs = openedElsewhere("");
    ASSERT_EQ(setComment(theirs, "readme.txt", "theirs"), 0);
    ASSERT_EQ(CatalogStorage::save(*theirs), 0);
    // As if the program had been quit ten minutes after that. The names of the files say when.
    constexpr qint64 later = 10 * 60 * 1000; // milliseconds
    const QDir kept(tavLogAppSupportFolderPath() + "/Unsaved Changes");
    for (const QString &file : kept.entryList(QDir::Files)) {
        // Only the number before the first space changes: "1000 x" becomes "601000 x". The list
        // was read before the loop, so no file is moved twice.
        const qint64 time = file.section(' ', 0, 0).toLongLong();
        ASSERT_TRUE(QFile::rename(
            kept.filePath(file), kept.filePath(QString::number(time + later) + ' ' + file.section(' ', 1))));
    }
    test.open();
    // The label can only come from the kept edits. Waiting for it shows that they were merged;
    // without that, "theirs" would also be found if nothing had happened at all.
    EXPECT_TRUE(QTest::qWaitFor([&] { return hasLabel(""); }, 30'000));
    EXPECT_EQ(comment(openedElsewhere(""), "readme.txt"), "theirs");
}

// People copy the database to another disk, because the old one is full. Or the copy is a backup.
TEST_F(EditsKeeping, FindsARenamedDatabaseAndReachesEachCopyOnce)
{
    using std::filesystem::copy_options;
    // Copied before the first start, so neither folder has the edits yet and each has to get them
    // separately.
    std::filesystem::copy(
        test.path("../renamed").toStdString(), test.path("../copy").toStdString(), copy_options::recursive);
    test.open("../copy");
    EXPECT_TRUE(QTest::qWaitFor([&] { return hasLabel("../copy"); }, 30'000));
    EXPECT_EQ(comment(openedElsewhere("../copy"), "readme.txt"), "mine");
    const CatalogRef copy = CatalogList::singleton().all().front();
    // Takes the comment back in this copy and saves that. The next start must not bring "mine"
    // again, as the edits have already been here.
    ASSERT_EQ(setComment(copy, "readme.txt", ""), 0);
    ASSERT_EQ(CatalogStorage::save(*copy), 0);
    test.open("../copy");
    // That something does not happen can only be seen by waiting for a while, so the check below
    // passes by running out of time.
    constexpr int longEnough = 300; // milliseconds
    EXPECT_FALSE(QTest::qWaitFor(
        [&] { return comment(CatalogList::singleton().all().front(), "readme.txt") == "mine"; }, longEnough));
    QStringList comments;
    // Has to be there before the database is opened, or the first report could be missed. It notes
    // the comment as it is at that moment, and value(0) below gives an empty text instead of
    // crashing if no report came.
    const Installed<AfterRestoring> typedTexts(
        [&] { comments << comment(CatalogList::singleton().all().front(), "readme.txt"); });
    test.open("../renamed");
    EXPECT_TRUE(QTest::qWaitFor([&] { return !comments.isEmpty(); }, 30'000));
    EXPECT_EQ(comments.value(0), "mine") << "text that was left to this start can be written now";
    EXPECT_TRUE(QTest::qWaitFor([&] { return hasLabel("../renamed"); }, 30'000));
    EXPECT_EQ(comment(openedElsewhere("../renamed"), "readme.txt"), "mine");
}

// The kept edit belongs to both folders, because the backup has the same catalog, but it cannot be
// written there. That must end without any alert.
TEST(KeptChanges, AreNoReasonToComplainAboutAWriteProtectedBackup)
{
    const bool mayMount = hasPrivateMounts();
    TestDatabase test;
    test.make("one.tavrolind7");
    const QByteArray backup = test.path("../backup").toUtf8();
    // Copies just the files directly in the folder, which is enough for a catalog at the top.
    std::filesystem::copy(test.path().toStdString(), backup.toStdString());
    // Linux ignores MS_RDONLY when it makes a bind mount, so the folder is first mounted onto
    // itself and then remounted as read-only.
    if (!mayMount || ::mount(backup, backup, nullptr, MS_BIND, nullptr) != 0
        || ::mount(nullptr, backup, nullptr, MS_REMOUNT | MS_BIND | MS_RDONLY, nullptr) != 0)
        GTEST_SKIP() << "mounting is not allowed here";
    test.open();
    const CatalogRef catalog = CatalogList::singleton().find(test.id("one.tavrolind7"));
    ASSERT_EQ(setComment(catalog, "readme.txt", "mine"), 0);
    ASSERT_TRUE(CatalogStorage::keepEdits(*catalog));
    QStringList messages;
    // Answers alerts in place of a person and collects their texts.
    const Installed<AlertAnswers> people([&](const Alert &alert) {
        messages << alert.message;
        return AlertAnswer::FirstButton;
    });
    bool isDone = false;
    // Tells that restoring has ended, even if nothing could be written. Before that, an empty list
    // of messages would prove nothing.
    const Installed<AfterRestoring> typedTexts([&] { isDone = true; });
    test.open("../backup");
    EXPECT_TRUE(QTest::qWaitFor([&] { return isDone; }, 30'000));
    EXPECT_EQ(messages, QStringList());
    // The database goes before the mount it works on. MNT_DETACH then takes the mount away even if
    // a file there is still open.
    test.database.reset();
    ::umount2(backup, MNT_DETACH);
}

// Both disks have the same name, so the backup is mounted where the original was.
TEST_F(EditsKeeping, ReachTheirOwnDiskAfterItsBackup)
{
    std::filesystem::copy(test.path("../renamed").toStdString(), test.path("").toStdString(),
        std::filesystem::copy_options::recursive);
    // Both times move by the same 600 seconds, so the edit stays as long after the catalog's date
    // as it was. Has to be done before the first start, which reads the kept file.
    changeKept([](KeptEdits &kept) { // as if the backup had been made before the last save
        constexpr int later = 10 * 60; // seconds
        kept.editTimes.last += later;
        kept.before.block.mCatalogModified += later;
        kept.startedSave = kept.editedSave = "later";
    });
    // The first round meets the backup, moves it to "../after the backup" and puts the original in
    // its place. The second round meets the original, and then "../renamed" is gone, so nothing
    // follows. The edits must still be there for the second disk after they have reached the
    // first.
    for (const char *disk : {"the backup", "the original"}) {
        SCOPED_TRACE(disk);
        test.open();
        EXPECT_TRUE(QTest::qWaitFor([&] { return hasLabel(""); }, 30'000));
        EXPECT_EQ(comment(openedElsewhere(""), "readme.txt"), "mine");
        test.database.reset();
        rename("", QString("../after ") + disk);
        if (QFileInfo::exists(test.path("../renamed")))
            rename("../renamed", "");
    }
}

// People pull out the disk before everything is saved, and connect its backup while the program is running.
TEST(KeptChanges, WaitForTheirOwnDiskIfTheyAreSavedOnItsBackup)
{
    namespace fs = std::filesystem;
    // The catalog's file can have the same number and date on both disks.
    for (const bool haveSameNumbers : {false, true}) {
        TestDatabase test;
        test.make("one.tavrolind7");
        const std::string disk = test.path().toStdString(), original = disk + " original",
                          backup = disk + " backup", file = "/one.tavrolind7";
        fs::copy(disk, backup);
        // A little more than a second, so the edit is later than the file even where times are
        // counted in whole seconds.
        constexpr int untilTheEditIsNewer = 1100; // milliseconds
        QTest::qWait(untilTheEditIsNewer);
        test.open();
        const CatalogRef catalog = CatalogList::singleton().find(test.id("one.tavrolind7"));
        ASSERT_EQ(setComment(catalog, "readme.txt", "mine"), 0);
        if (haveSameNumbers) {
            // Renaming keeps the inode number and the date of a file. After these steps, the
            // backup holds the very file that the program has opened, and the original disk holds
            // its copy with the same date, so neither number nor date tells the disks apart.
            fs::last_write_time(backup + file, fs::last_write_time(disk + file));
            fs::rename(disk + file, disk + "/moved");
            fs::rename(backup + file, disk + file);
            fs::rename(disk + "/moved", backup + file);
        }
        // The old disk has to leave the path before the new one can take it. Renaming folders
        // mounts nothing, so the notification is posted by hand.
        const auto exchange = [&](const std::string &oldPlace, const std::string &newDisk) {
            fs::rename(disk, oldPlace);
            fs::rename(newDisk, disk);
            Notifications::center().post(Notify::MountsChanged);
        };
        exchange(original, backup);
        // This save succeeds, but it lands on the backup. The edit must therefore not count as
        // done for the original.
        ASSERT_EQ(CatalogStorage::save(*catalog), 0);
        EXPECT_EQ(comment(catalog, "readme.txt"), "mine");
        exchange(backup, original);
        // The original has never got the comment, so after reading it again the text can only come
        // from what was kept. Waiting until needsSave() is false makes sure that it is written
        // there, not just shown.
        ASSERT_EQ(CatalogStorage::reload(*catalog), 0);
        EXPECT_TRUE(QTest::qWaitFor(
            [&] { return comment(catalog, "readme.txt") == "mine" && !catalog->needsSave(); }, 30'000));
    }
}

// The disk is away, so people decide not to quit, and take their comment back.
TEST(KeptChanges, DoNotReturnIfTheyAreUndoneInTheRunningProgram)
{
    TestDatabase test;
    test.make("one.tavrolind7");
    test.open();
    const CatalogRef catalog = CatalogList::singleton().find(test.id("one.tavrolind7"));
    ASSERT_EQ(setComment(catalog, "readme.txt", "mine"), 0);
    ASSERT_TRUE(CatalogStorage::keepEdits(*catalog));
    // Comes after keepEdits(), so what was kept says "mine" while the newer state in memory is
    // empty.
    ASSERT_EQ(setComment(catalog, "readme.txt", ""), 0);
    bool isDone = false;
    // Merges without a new start. The callback is needed because the expected result is that
    // nothing changes, which gives no other sign of the end.
    CatalogStorage::mergeKeptEdits([&](const QStringList &) { isDone = true; });
    EXPECT_TRUE(QTest::qWaitFor([&] { return isDone; }, 30'000));
    EXPECT_EQ(comment(catalog, "readme.txt"), "");
}

// The server can hang in the middle of a save. Whoever reads the catalog next may finish that save.
TEST(KeptChanges, AreNewerThanTheLastSaveWhereverThatEnded)
{
    bool isSaved = false;
    // Each round takes a new database and lets the power cut come one call later, until a save
    // gets through. So the edit that follows is tried after a save that stopped at each of these
    // points, and after a complete one.
    for (int calls = 0; !isSaved; ++calls) {
        SCOPED_TRACE(calls);
        TestDatabase test;
        test.make("one.tavrolind7");
        test.open();
        const CatalogRef catalog = CatalogList::singleton().find(test.id("one.tavrolind7"));
        ASSERT_EQ(setComment(catalog, "readme.txt", "first"), 0);
        {
            // The block ends the trouble with the disk before the second comment is kept and the
            // database is opened again.
            UnreliableDisk disk(test.path());
            disk.failAfter(calls, UnreliableDisk::Failure::PowerCut);
            isSaved = CatalogStorage::save(*catalog) == 0;
        }
        ASSERT_EQ(setComment(catalog, "readme.txt", "second"), 0);
        ASSERT_TRUE(CatalogStorage::keepEdits(*catalog));
        test.open();
        EXPECT_TRUE(QTest::qWaitFor(
            [&] {
                // On a busy computer, it may only be listed once the interrupted save is finished.
                const CatalogRef found = CatalogList::singleton().find(test.id("one.tavrolind7"));
                return found && comment(found, "readme.txt") == "second" && !found->needsSave();
            },
            30'000));
    }
}

// People comment on a photo, another computer does so, too, and ten minutes later people go on with the next
// one.
TEST(KeptChanges, DoNotBecomeNewerWithEditsOfOtherItems)
{
    TestDatabase test;
    test.make("one.tavrolind7");
    test.open();
    const CatalogRef ours = CatalogList::singleton().find(test.id("one.tavrolind7"));
    // Saved before the edits, so both computers know this item and can comment on it.
    ASSERT_EQ(addFile(ours, "", "later.txt", 1), 0);
    ASSERT_EQ(CatalogStorage::save(*ours), 0);
    ASSERT_EQ(setComment(ours, "readme.txt", "ours"), 0);
    {
        // The failed save leaves the comment on readme.txt waiting, with its own time, when the
        // other item is edited.
        const RefusingDisk disk(test.path(), ENOSPC);
        ASSERT_NE(CatalogStorage::save(*ours), 0);
    }
    ASSERT_EQ(setComment(ours, "later.txt", "ours"), 0);
    ASSERT_TRUE(CatalogStorage::keepEdits(*ours));
    test.database.reset();

    // Moves the time of later.txt and the time of the last edit, but not that of readme.txt. In
    // seconds, our readme.txt is at about 0, their two comments come shortly after, and our
    // later.txt is at about 600. If the last edit alone decided, our older comment on readme.txt
    // would win, too.
    changeKept([&](KeptEdits &kept) {
        constexpr qint64 pause = 10 * 60; // seconds
        kept.editTimes.last += pause;
        // The catalog is still held by this test, so the item can be looked up although the
        // database is closed.
        kept.editTimes.items[itemAt(ours, "later.txt")] += pause;
    });

    CatalogRef theirs;
    ASSERT_EQ(CatalogStorage::open(test.path("one.tavrolind7"), 0, &theirs), 0);
    theirs->setPlace(0, "one.tavrolind7", test.path("one.tavrolind7"));
    for (const char *name : {"readme.txt", "later.txt"})
        ASSERT_EQ(setComment(theirs, name, "theirs"), 0);
    ASSERT_EQ(CatalogStorage::save(*theirs), 0);
    test.open();
    const CatalogRef found = CatalogList::singleton().find(test.id("one.tavrolind7"));
    // Waits for the text that has to change, which shows that the merge is over before the one
    // that must stay is compared.
    EXPECT_TRUE(QTest::qWaitFor([&] { return comment(found, "later.txt") == "ours"; }, 30'000));
    EXPECT_EQ(comment(found, "readme.txt"), "theirs");
}

// Quitting is fine as long as the edits can be kept and have a catalog to return to. The last part
// removes that catalog's file, and then saveForQuitting() has to say no.
TEST(KeptChanges, ReturnAfterAnyFailedSaveUnlessTheirCatalogWasDeleted)
{
    TestDatabase test;
    test.make("one.tavrolind7");
    // Looks the catalog up at each use, because the database is opened again in every round and an
    // older reference would belong to the previous start.
    const auto catalog = [&] { return CatalogList::singleton().find(test.id("one.tavrolind7")); };
    for (const int error : {ENOSPC, EROFS}) {
        SCOPED_TRACE(error);
        // Each round types a different text, so the second one cannot pass with what the first has
        // left in the catalog.
        const QByteArray typed = QByteArray::number(error);
        test.open();
        ASSERT_TRUE(QTest::qWaitFor([&] { return bool(catalog()); }, 30'000)); // it may still be being saved
        ASSERT_EQ(setComment(catalog(), "readme.txt", typed), 0);
        {
            const RefusingDisk disk(test.path(), error);
            // True although the catalog still needs saving: the edits were kept in the other
            // folder instead.
            EXPECT_TRUE(test.database->saveForQuitting());
            EXPECT_TRUE(catalog()->needsSave());
        }
        test.open();
        EXPECT_TRUE(QTest::qWaitFor(
            [&] { return comment(catalog(), "readme.txt") == typed && !catalog()->needsSave(); }, 30'000));
    }
    ASSERT_EQ(setComment(catalog(), "readme.txt", "lost"), 0);
    ASSERT_TRUE(QFile::remove(test.path("one.tavrolind7")));
    EXPECT_FALSE(test.database->saveForQuitting());
}

// Our comment is always typed before theirs and saved after it. Without an error it is our first
// save, and "ours" replaces the newer text. After a failed save it has been waiting, so the time
// of typing decides and "theirs" stays.
TEST(UnsavedChanges, ReplaceNewerTextsOnlyIfTheyAreSavedAtOnce)
{
    for (const int error : {0, ENOSPC, EROFS}) {
        SCOPED_TRACE(error);
        TestDatabase test;
        test.make("one.tavrolind7");
        test.open();
        const CatalogRef ours = CatalogList::singleton().find(test.id("one.tavrolind7"));
        CatalogRef theirs;
        ASSERT_EQ(CatalogStorage::open(test.path("one.tavrolind7"), 0, &theirs), 0);
        ASSERT_EQ(setComment(ours, "readme.txt", "ours"), 0);
        if (error) {
            {
                const RefusingDisk disk(test.path(), error);
                ASSERT_NE(CatalogStorage::save(*ours), 0);
            }
            SideFile theirSave; // when the disk is back, they are the first to save
            // While this is held, our save gets Busy, so our edit is still waiting when the block
            // ends and they can save.
            ASSERT_EQ(theirSave.take(ours->path()), 0);
            ASSERT_EQ(CatalogStorage::save(*ours), Result::Busy);
        }
        ASSERT_EQ(setComment(theirs, "readme.txt", "theirs"), 0);
        ASSERT_EQ(CatalogStorage::save(*theirs), 0);
        ASSERT_EQ(CatalogStorage::save(*ours), 0);
        EXPECT_EQ(comment(ours, "readme.txt"), error ? "theirs" : "ours");
        // Having lost once must not count against later edits: this one is newer than theirs and
        // has to win in all three cases.
        ASSERT_EQ(setComment(ours, "readme.txt", "newest"), 0);
        ASSERT_EQ(CatalogStorage::save(*ours), 0);
        // Their object still has the state of its own save and sees ours only after reading the
        // file again.
        EXPECT_EQ(CatalogStorage::reload(*theirs), 0);
        EXPECT_EQ(comment(theirs, "readme.txt"), "newest");
    }
}

// Somebody catalogs a disk in the folder "Trips" and comments on one of its photos, but the database is away.
TEST(KeptNewCatalogs, GoWhereTheyBelong)
{
    struct Case {
        const char *meanwhile;
        std::function<void(const TestDatabase &)> change;
        QString file; // where the catalog must be then
    };
    const auto move = [](const TestDatabase &test, const QString &from, const QString &to) {
        std::filesystem::rename(test.path(from).toStdString(), test.path(to).toStdString());
    };
    const Case cases[] = {
        {"nothing", [](const TestDatabase &) {}, "Trips/Disk.tavrolind7"},
        {"the folder was renamed",
            [&](const TestDatabase &test) {
                // A new folder takes over the old name, so the catalog goes to the wrong place if
                // it looks for its folder by name.
                move(test, "Trips", "Journeys");
                test.makeFolder("Trips");
            },
            "Journeys/Disk.tavrolind7"},
        {"the folder was deleted", [&](const TestDatabase &test) { move(test, "Trips", "../Trips"); },
            "Disk.tavrolind7"},
        {"somebody made a catalog of this name",
            [](const TestDatabase &test) { test.make("Trips/Disk.tavrolind7"); }, "Trips/Disk 1.tavrolind7"},
    };
    for (const Case &one : cases) {
        SCOPED_TRACE(one.meanwhile);
        TestDatabase test;
        test.makeFolder("Trips");
        test.open();
        // The folder leaves before the catalog is added, so the catalog has never had a file and
        // exists only in memory until quitting keeps it.
        move(test, "", "../away");
        NewCatalog fresh;
        fresh.block.mCatFolderID = CatalogFolders::singleton().all().front().id;
        fresh.fields.insert(CatalogField::Name, "Disk");
        fresh.data = sampleItems({{"photo.jpg"}});
        ItemRecord photo = *fresh.data.recordAt(0);
        // Claims blocks that this data doesn't bring along. The restored catalog must have dropped
        // the flag and say that the thumbnail is missing, so that the photo is read again.
        photo.flags |= ItemFlag::HasBlocks;
        memSetItem(fresh.data.items, 0, &photo);
        quint32 id;
        // Adding reports an error because nothing could be written, yet it fills in the id and
        // lists the catalog, which the next line relies on.
        ASSERT_NE(lsAddNewCatalog(std::move(fresh), &id), 0);
        ASSERT_EQ(setComment(CatalogList::singleton().find(id), "photo.jpg", "mine"), 0);
        ASSERT_TRUE(test.database->mayQuit());
        test.database.reset();

        move(test, "../away", "");
        // Runs with the database back in place but not yet open, so the program finds the change
        // at its next start.
        one.change(test);
        // The first start brings the catalog back. The second must find it as it was and not add
        // it once more, which the count by UUID shows.
        for (int start = 0; start < 2; ++start) {
            test.open();
            const auto isSaved = [&] {
                const CatalogRef found = CatalogList::singleton().findByPath(test.path(one.file));
                return found && !found->needsSave();
            };
            ASSERT_TRUE(QTest::qWaitFor(isSaved, 30'000)) << qPrintable(test.contents().join('\n'));
            const CatalogRef found = CatalogList::singleton().findByPath(test.path(one.file));
            ItemData data;
            ASSERT_EQ(found->load(&data), 0);
            EXPECT_EQ(comment(found, "photo.jpg"), "mine");
            EXPECT_FALSE(data.recordAt(0)->flags & ItemFlag::HasBlocks);
            const QByteArray details =
                fieldOfItem(data, data.recordAt(0)->id, ItemField::Details).toByteArray();
            EXPECT_EQ(ItemDetails::decode(details).view(mustBeReadAgain), thumbnailIsMissing);
            EXPECT_EQ(CatalogList::singleton()
                          .allByUuid(QString::fromUtf8(found->field(CatalogField::Uuid)))
                          .size(),
                1u);
        }
    }
}

// The new catalog is kept before people are asked, so its file is there even if they then stay in
// the program. Deleting the catalog has to remove that file, or the next start would bring it
// back.
TEST(KeptNewCatalogs, DoNotComeBackIfPeopleDeleteThemInsteadOfQuitting)
{
    const auto keptFiles = [] {
        return QDir(tavLogAppSupportFolderPath() + "/Unsaved Changes").entryList(QDir::Files).size();
    };
    const qsizetype keptBefore = keptFiles();
    TestDatabase test;
    test.open();
    ASSERT_TRUE(QFile::rename(test.path(), test.path() + " away"));
    quint32 id;
    ASSERT_NE(lsAddNewCatalog(newDisk(), &id), 0);
    const Installed<AlertAnswers> people([](const Alert &) { return AlertAnswer::FirstButton; });
    // The first button stands for not quitting, so the program goes on with the catalog still in
    // memory.
    ASSERT_FALSE(test.database->mayQuit());
    EXPECT_EQ(keptFiles(), keptBefore + 1);
    ASSERT_TRUE(QFile::rename(test.path() + " away", test.path()));
    EXPECT_TRUE(killCatalog(id, true));
    EXPECT_EQ(keptFiles(), keptBefore);
}
