/*
 * Interrupts saves of sample catalogs on a simulated disk that fails after a chosen number of
 * calls, reopens what is left and compares its description with those from before and after an
 * undisturbed save. SetUp runs the change once without a failure to learn both descriptions and
 * the number of disk calls, and the parameterized tests derive their points of failure from that
 * number. The later tests turn to the side file and its journal: cut-off contents, foreign objects
 * under its name, a lost lock and processes killed during a save.
 */
#include "catalog/fixtures/samplecatalog.h"
#include "catalog/storage/cataloglist.h"
#include "support/filecontent.h"
#include "support/newprocess.h"
#include "support/otherfilesystem.h"
#include "unreliabledisk.h"

#include "core/files/fileengine.h"
#include "platform/files/attributes.h"

#include <QDir>
#include <QFileInfo>
#include <cerrno>
#include <csignal>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

// Whatever goes wrong while a catalog is being saved, afterwards it has either all its old contents or all
// its new ones.
namespace {
using Unflushed = UnreliableDisk::Unflushed;
const QString name = "disk.tavrolind7";

// File i lies in folder i % 3 and has size i, so file 38 is in Folder 2, and file 37 is in Folder
// 1 with size 37. The tests spell out such paths, so another count or divisor breaks them.
std::vector<SampleFile> manyFiles()
{
    std::vector<SampleFile> files;
    for (int i = 0; i < 40; ++i)
        files.push_back({QString("Folder %1/file %2.jpg").arg(i % 3).arg(i), quint64(i)});
    return files;
}

struct Change {
    const char *name;
    int (*save)(const CatalogRef &catalog);
};

int changeInPlace(const CatalogRef &catalog)
{
    setComment(catalog, "Folder 0/file 0.jpg", "a comment that moves everything behind it");
    remove(catalog, "Folder 1/file 1.jpg");
    return CatalogStorage::save(*catalog);
}

int outgrowLandingArea(const CatalogRef &catalog)
{
    setComment(catalog, "Folder 0/file 0.jpg", QByteArray(20'000, 'c'));
    return CatalogStorage::save(*catalog);
}

// Replaces the whole contents by a single file but keeps the old block and fields. The -1 for a
// block store that can't be opened is one of the results LosesNothingOnAFullDisk accepts.
int update(const CatalogRef &catalog)
{
    NewCatalog fresh = {catalog->block(), catalog->fields(), sampleItems({{"new.jpg", 5}}), nullptr};
    fresh.blocks = BLOBWriterRef::dbBlockStoreOpen(QFileInfo(catalog->path()).path(), true);
    if (!fresh.blocks)
        return -1;
    fresh.blocks->dbBlockStoreAddBlock(1, BlockType::Thumbnail, sampleThumbnail(1));
    return CatalogStorage::replace(catalog, fresh);
}

// Needs no separate save: the replacement itself must reach the disk, because SetUp opens the file
// again and expects another description.
int changeThumbnail(const CatalogRef &catalog)
{
    const quint32 item = itemAt(catalog, "Folder 0/file 0.jpg");
    return CatalogStorage::dbBlockIndexReplaceBlockData(catalog, item, BlockType::Thumbnail, "another");
}

class Saving : public testing::TestWithParam<Change> {
protected:
    void SetUp() override
    {
        // The catalog is opened before the disk is simulated, and the calls are counted before it
        // is opened again, so m_calls stands for the save alone.
        SharedFolder shared;
        m_before = description(shared.create(name, sampleItems(manyFiles()), true));
        const CatalogRef catalog = shared.open(name);
        UnreliableDisk disk(shared.folder());
        ASSERT_EQ(GetParam().save(catalog), 0);
        m_calls = disk.calls();
        m_after = description(shared.open(name));
        // With equal descriptions the comparisons in expectOldOrNew would prove nothing. The tests
        // also subtract up to 4 from m_calls, which must stay positive.
        ASSERT_NE(m_before, m_after);
        ASSERT_GT(m_calls, 5);
    }

    // Changes the folder it checks, by a further edit, a save and a cleanup, so it needs a folder
    // that isn't used afterwards. The two flags add up over all calls within one test.
    void expectOldOrNew(const SharedFolder &found)
    {
        const QByteArray text = description(found.open(name));
        EXPECT_TRUE(text == m_before || text == m_after) << text.constData();
        m_sawBefore = m_sawBefore || text == m_before;
        m_sawAfter = m_sawAfter || text == m_after;
        // The catalog can also be edited and saved.
        const CatalogRef catalog = found.open(name);
        EXPECT_EQ(addFile(catalog, "", "after the crash", 1), 0);
        EXPECT_EQ(CatalogStorage::save(*catalog), 0);
        EXPECT_EQ(description(found.open(name)), description(catalog));
        std::vector<platform::FolderItem> items;
        platform::listFolder(found.folder().toUtf8(), &items);
        // Files are dated far back before the cleanup, so that leftovers of the interrupted save
        // don't pass for recent ones. Then the catalog must be the only file, even among hidden
        // ones.
        for (const platform::FolderItem &item : items)
            ASSERT_EQ(platform::setModificationDate(found.folder().toUtf8() + '/' + item.name, 1), 0);
        SideFile::removeAbandoned(found.folder(), items);
        EXPECT_EQ(QDir(found.folder()).entryList(QDir::Files | QDir::Hidden), QStringList(name));
    }

    QByteArray m_before;
    QByteArray m_after;
    int m_calls = 0;
    bool m_sawBefore = false;
    bool m_sawAfter = false;
};
INSTANTIATE_TEST_SUITE_P(, Saving,
    testing::Values(Change{"InPlace", changeInPlace}, Change{"Outgrown", outgrowLandingArea},
        Change{"Update", update}, Change{"Thumbnail", changeThumbnail}),
    [](const auto &info) { return info.param.name; });
}

TEST_P(Saving, SurvivesAPowerCutAfterEveryCall)
{
    std::mt19937 random(1);
    // Includes m_calls itself, so the last round lets the whole save through and the new contents
    // are sure to turn up. The first round stops at once and leaves the old ones.
    for (int calls = 0; calls <= m_calls; ++calls) {
        SCOPED_TRACE(calls);
        SharedFolder shared;
        shared.create(name, sampleItems(manyFiles()), true);
        const CatalogRef catalog = shared.open(name);
        std::vector<SharedFolder> found(4);
        {
            UnreliableDisk disk(shared.folder());
            disk.failAfter(calls, UnreliableDisk::Failure::PowerCut);
            const int result = GetParam().save(catalog);
            // If an undisturbed save takes 12 calls, a cut after 0 to 9 of them must be reported
            // as a failure, while from 10 on the save may also return 0.
            EXPECT_TRUE(result != 0 || calls >= m_calls - 2); // the last calls only delete temporary files
            disk.restart(found[0].folder(), Unflushed::Lost, random);
            disk.restart(found[1].folder(), Unflushed::Kept, random);
            disk.restart(found[2].folder(), Unflushed::Mixed, random);
            disk.restart(found[3].folder(), Unflushed::Mixed, random);
        }
        for (const SharedFolder &folder : found)
            expectOldOrNew(folder);
    }
    EXPECT_TRUE(m_sawBefore);
    EXPECT_TRUE(m_sawAfter);
}

TEST_P(Saving, LosesNothingOnAFullDisk)
{
    for (int calls = 0; calls < m_calls; ++calls) {
        SCOPED_TRACE(calls);
        SharedFolder shared;
        shared.create(name, sampleItems(manyFiles()), true);
        const CatalogRef catalog = shared.open(name);
        int result;
        {
            UnreliableDisk disk(shared.folder());
            disk.failAfter(calls, UnreliableDisk::Failure::Full);
            result = GetParam().save(catalog);
        }
        if (result != 0) {
            // A save may also succeed in spite of the full disk, and then there is nothing to
            // compare. The -1 comes from update().
            EXPECT_TRUE(result == Result::DiskFull || result == -1) << result;
            expectOldOrNew(shared);
        }
    }
}

// For example, on servers mounted by GNOME.
TEST_P(Saving, WorksWhereOnlyNewFilesCanBeWritten)
{
    SharedFolder shared, theirs, stopped;
    shared.create(name, sampleItems(manyFiles()), true);
    const CatalogRef catalog = shared.open(name);
    {
        OtherFileSystem server;
        server.canChangeFiles = false;
        EXPECT_EQ(GetParam().save(catalog), 0);
        EXPECT_EQ(description(shared.open(name)), m_after);
        EXPECT_EQ(addFile(catalog, "", "another", 1), 0);
        EXPECT_EQ(CatalogStorage::save(*catalog), 0);
    }
    EXPECT_EQ(description(shared.open(name)), description(catalog));

    // A computer that can change existing files has crashed there.
    theirs.create(name, sampleItems(manyFiles()), true);
    std::mt19937 random(1);
    const CatalogRef saving = theirs.open(name);
    {
        UnreliableDisk disk(theirs.folder());
        // Late in the save, but before the last two calls, whose failure may go unreported: of 12
        // calls, 8 succeed. So the save must return an error and leave unfinished work for the
        // restricted server below.
        disk.failAfter(m_calls - 4, UnreliableDisk::Failure::PowerCut);
        EXPECT_NE(GetParam().save(saving), 0);
        disk.restart(stopped.folder(), Unflushed::Kept, random);
    }
    OtherFileSystem server;
    server.canChangeFiles = false;
    expectOldOrNew(stopped);
}

TEST(FullDisk, TheNextSaveWritesEveryEditOnce)
{
    // Allows one more call in each round until the first save succeeds; the -1 merely lets the
    // first round start. The second save runs after the simulated disk is gone, so it must always
    // work.
    for (int calls = 0, result = -1; result != 0; ++calls) {
        SCOPED_TRACE(calls);
        SharedFolder shared;
        shared.create(name, sampleItems(manyFiles()), true);
        const CatalogRef catalog = shared.open(name);
        ASSERT_EQ(addFile(catalog, "Folder 1", "added", 7), 0);
        {
            UnreliableDisk disk(shared.folder());
            disk.failAfter(calls, UnreliableDisk::Failure::Full);
            result = CatalogStorage::save(*catalog);
        }
        EXPECT_EQ(catalog->needsSave(), result != 0);
        ASSERT_EQ(CatalogStorage::save(*catalog), 0);
        EXPECT_EQ(description(shared.open(name)).count("/Folder 1/added size 7"), 1);
    }
}

// Deleting catalogs makes room, so it must work.
TEST(FullDisk, CatalogsCanStillBeRemovedAndRenamed)
{
    SharedFolder shared;
    const CatalogRef catalog = shared.create(name, sampleItems(manyFiles()), true);
    UnreliableDisk disk(shared.folder());
    disk.failAfter(0, UnreliableDisk::Failure::Full);
    EXPECT_EQ(CatalogFileHold(catalog).result(), 0);
}

namespace {
// Takes the first hidden file, so it expects no other one in the folder. Without a hidden file,
// value(0) yields an empty name instead of failing.
QString sideFileIn(const SharedFolder &shared)
{
    return shared.path(QDir(shared.folder()).entryList({".*"}, QDir::Files | QDir::Hidden).value(0));
}
}

TEST(SideFile, MayBeTruncatedAtAnyByte)
{
    // Find the last moment before the catalog itself changes.
    QByteArray before, journal;
    QString sideName;
    std::mt19937 random(1);
    // Ends by itself, since a save with enough calls changes the catalog. If the file first
    // differs after 9 calls, the variables keep the state after 8: an untouched catalog beside a
    // side file that is ready to be applied.
    for (int calls = 0;; ++calls) {
        SharedFolder shared, stopped;
        shared.create(name, sampleItems(manyFiles()), true);
        const CatalogRef catalog = shared.open(name);
        const QByteArray original = contentOf(shared.path(name));
        {
            UnreliableDisk disk(shared.folder());
            disk.failAfter(calls, UnreliableDisk::Failure::PowerCut);
            changeInPlace(catalog);
            disk.restart(stopped.folder(), Unflushed::Kept, random);
        }
        if (contentOf(stopped.path(name)) != original)
            break;
        before = original;
        journal = contentOf(sideFileIn(stopped));
        sideName = QFileInfo(sideFileIn(stopped)).fileName();
    }
    ASSERT_GT(journal.size(), 1000);

    SharedFolder shared;
    writeFile(shared.path(name), before);
    // Every length short of the whole journal must leave the catalog as it was. The side file is
    // written anew each time, so it doesn't matter what opening did to the previous one.
    for (qsizetype size = 0; size < journal.size(); ++size) {
        writeFile(shared.path(sideName), journal.first(size));
        ASSERT_TRUE(shared.open(name));
        ASSERT_EQ(contentOf(shared.path(name)), before) << size;
    }
    writeFile(shared.path(sideName), journal);
    EXPECT_EQ(comment(shared.open(name), "Folder 0/file 0.jpg"), "a comment that moves everything behind it");
    EXPECT_FALSE(feFileExists(shared.path(sideName)));
}

// For example, this computer was asleep and another one took over the lock.
TEST(SaveJournal, StopsWritingOnceTheLockIsLost)
{
    SharedFolder shared;
    // Four pieces of three bytes would turn the nine bytes into twelve. The refused grow() must
    // leave the size alone, and isAllowed says yes once, so apply() replaces just the first "old"
    // before it gives up.
    const SaveJournal journal = {{}, {}, {{0, "new"}, {3, "new"}, {6, "new"}, {9, "new"}}, 12};
    writeFile(shared.path(name), "oldoldold");
    int file, piecesLeft = 1;
    ASSERT_EQ(feOpenExistingFilePath(shared.path(name), &file, true), 0);
    const auto isAllowed = [&] { return piecesLeft-- > 0; };
    EXPECT_EQ(journal.grow(file, [] { return false; }), EBUSY);
    EXPECT_EQ(journal.apply(file, isAllowed), EBUSY);
    feCloseFile(file);
    EXPECT_EQ(contentOf(shared.path(name)), "newoldold");
}

// The name is looked up while the side file is still held, because the result is built before side
// is destroyed. The intruders need the path to be free again afterwards.
static QString sidePathOf(const SharedFolder &shared)
{
    SideFile side;
    EXPECT_EQ(side.take(shared.path(name)), 0);
    return sideFileIn(shared);
}

TEST(SideFile, OtherThingsWithItsNamePreventNeitherReadingNorSaving)
{
    // A dangling link, a link to a real file, a pipe that could block whoever opens it, an empty
    // folder, and a folder that can't be removed without emptying it first.
    const std::function<bool(const QString &)> intruders[] = {
        [](const QString &path) { return QFile::link("nowhere", path); },
        [](const QString &path) { return QFile::link("bystander", path); },
        [](const QString &path) { return ::mkfifo(qPrintable(path), 0666) == 0; },
        [](const QString &path) { return QDir().mkdir(path); },
        [](const QString &path) { return QDir().mkpath(path + "/inside"); },
    };
    for (const auto &intrude : intruders) {
        SCOPED_TRACE(&intrude - intruders);
        SharedFolder shared;
        shared.create(name, sampleItems(manyFiles()), false);
        writeFile(shared.path("bystander"), "untouched");
        ASSERT_TRUE(intrude(sidePathOf(shared)));
        const CatalogRef catalog = shared.open(name);
        ASSERT_TRUE(catalog);
        EXPECT_EQ(changeInPlace(catalog), 0);
        EXPECT_EQ(description(shared.open(name)), description(catalog));
        EXPECT_EQ(contentOf(shared.path("bystander")), "untouched");
    }
}

TEST(SideFile, IsAppliedOnlyToItsOwnCatalog)
{
    SharedFolder elsewhere;
    elsewhere.create(name, sampleItems(manyFiles()), false);
    const QByteArray catalog = contentOf(elsewhere.path(name)), header = catalog.first(200);
    const QByteArray letter(500, 'x');
    // Each journal would write "overwritten" at the start of the victim, but something is wrong
    // with each: no headers at all (twice), a letter as the old contents, a letter as the new
    // ones, or, in the last case, matching headers but a catalog reached through a link.
    const struct {
        QByteArray victim;
        bool isLinked;
        QByteArray before, after;
    } cases[] = {
        {letter, true, {}, {}},
        {letter, false, {}, {}},
        {letter, false, letter.first(200), header},
        {catalog, false, header, letter.first(200)},
        {catalog, true, header, header},
    };
    for (const auto &one : cases) {
        SharedFolder shared;
        const QString victim = one.isLinked ? elsewhere.path("victim") : shared.path(name);
        writeFile(victim, one.victim);
        ASSERT_TRUE(!one.isLinked || QFile::link(victim, shared.path(name)));
        const SaveJournal journal = {one.before, one.after, {{0, "overwritten"}}, 11};
        ASSERT_EQ(feSaveFile(sidePathOf(shared), [&](int file) { return journal.write(file); }), 0);
        shared.open(name);
        EXPECT_EQ(contentOf(victim), one.victim) << &one - cases;
    }
}

TEST(SideFile, SavingDoesNotFollowALinkThatReplacedTheCatalog)
{
    SharedFolder shared, elsewhere;
    const CatalogRef catalog = shared.create(name, sampleItems(manyFiles()), true);
    const QByteArray before = contentOf(shared.path(name));
    ASSERT_TRUE(QFile::rename(shared.path(name), elsewhere.path(name)));
    ASSERT_TRUE(QFile::link(elsewhere.path(name), shared.path(name)));
    EXPECT_EQ(changeInPlace(catalog), Result::FileNotFound);
    const quint32 item = itemAt(catalog, "Folder 0/file 0.jpg");
    EXPECT_NE(CatalogStorage::dbBlockIndexReplaceBlockData(catalog, item, BlockType::Thumbnail, "x"), 0);
    EXPECT_EQ(contentOf(elsewhere.path(name)), before);
}

// Kills one process after another in the middle of a save. Each finds at least what the one before has saved.
static void killWhileSaving(SharedFolder &shared)
{
    constexpr int kills = 300;
    std::mt19937 random(1);
    int last = 0;
    for (int i = 0; i < kills; ++i) {
        int numbers[2]; // the one in the catalog, then each saved one, or -1 if something is wrong
        ASSERT_EQ(::pipe(numbers), 0);
        const pid_t child = ::fork();
        if (child == 0) {
            const CatalogRef catalog = shared.open(name);
            QByteArray text = comment(catalog, "Folder 0/file 0.jpg");
            // One save writes both comments, so different texts mean that half of it arrived. The
            // -1 then fails the parent's comparison with last, which starts at 0.
            int n = comment(catalog, "Folder 2/file 38.jpg") == text ? text.replace('.', "").toInt() : -1;
            // A number is sent only after its save has returned 0, so whatever the parent has read
            // is a lower bound for what the next process must find.
            while (::write(numbers[1], &n, sizeof n) == sizeof n && n >= 0) {
                ++n;
                // Padding makes the catalog grow and shrink: 7 becomes seven dots and a 7, while
                // 2000 gets a width of 1 and stays as it is. Reading removes the dots again.
                text = QByteArray::number(n).rightJustified(1 + n % 2000, '.');
                if (setComment(catalog, "Folder 0/file 0.jpg", text) != 0
                    || setComment(catalog, "Folder 2/file 38.jpg", text) != 0
                    || CatalogStorage::save(*catalog) != 0)
                    n = -1;
            }
            ::_exit(1);
        }
        ::close(numbers[1]);
        const auto read = [&] {
            int number = 0;
            if (::read(numbers[0], &number, sizeof number) != sizeof number)
                return false;
            EXPECT_GE(number, last);
            last = number;
            return true;
        };
        // Some processes must save something, however busy the computer is.
        ASSERT_TRUE(i % 3 != 0 || (read() && read()));
        ::usleep(random() % 20'000);
        ::kill(child, SIGKILL);
        int status = 0;
        ::waitpid(child, &status, 0);
        // A child that had left through _exit would have no signal here. Numbers it sent before it
        // was killed are still in the pipe and are read next.
        ASSERT_EQ(WTERMSIG(status), SIGKILL); // it hasn't crashed before
        while (read()) { }
        ::close(numbers[0]);
        ASSERT_FALSE(testing::Test::HasFailure()) << "round " << i;
    }
    // Every third round, 100 of the 300, waits for a number and then for a saved one that is
    // higher by 1. So last should reach 100 or more, well above the 75 demanded.
    EXPECT_GT(last, kills / 4);
}

TEST(SideFile, SurvivesKilledProcesses)
{
    SharedFolder shared;
    ASSERT_EQ(inNewProcess([&] { return shared.create(name, sampleItems(manyFiles()), true) ? 0 : 1; }), 0);
    // Failures in the new process don't reach this one, so they are passed on as its exit code.
    const auto kill = [&] {
        killWhileSaving(shared);
        return int(HasFailure());
    };
    EXPECT_EQ(inNewProcess(kill), 0);
    EXPECT_TRUE(description(shared.open(name)).contains("/Folder 1/file 37.jpg size 37"));
}
