// Deleting duplicates on a real volume with several overlapping catalogs. The last copy must always stay.
#include "cataloging/workbench/workbench.h"

#include "catalog/fixtures/samplecatalog.h"
#include "catalog/library/catalogadding.h"
#include "cataloging/modelservices.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "core/desktop/fileinfo.h"
#include "core/feedback/modalprogress.h"
#include "helper/archives/fixtures/samplearchives.h"
#include "inspector/commands/copynotes.h"
#include "inspector/commands/vextaldelegate.h"
#include "organize/albums/albumsmanager.h"
#include "search/findduplicates.h"
#include "support/hangingserver.h"
#include "support/privatemounts.h"

#include <QDir>
#include <QDirIterator>
#include <QScopeGuard>
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <unistd.h>

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsSupersetOf;
using testing::Not;

namespace {
class LastCopies : public testing::Test {
protected:
    LastCopies()
    {
        // These have the same name and the same eight bytes, so they form one group: a catalog of
        // the whole bench has one head and two twins. Files that other tests add join this group
        // if they are also named "a" and have eight bytes.
        for (const char *file : {"box/a", "box/copies/a", "tin/a"})
            bench.write(file, "the same");
        // Questions are answered with this button, so trash() goes ahead unless a test sets
        // another one.
        alerts.button = "Move to Trash";
    }

    // Items by their paths, with the first letter of their catalog in front.
    void find(const std::vector<CatalogRef> &catalogs, bool sameSize = true)
    {
        dupSearchParamBlock what = {.sameSize = sameSize};
        for (const CatalogRef &catalog : catalogs)
            what.catalogs.push_back(catalog->id());
        findDuplicatesSearch(what);
    }
    // Every call reads the current results, so a list taken before another search or deletion can
    // differ from one taken after it. A head is itself one of the duplicates: twins() alone leaves
    // one row of each group unselected.
    static ItemList heads() { return DuplicateItems::singleton().root()->subNodes(); }
    static ItemList twins()
    {
        ItemList all;
        for (const ItemRef &head : heads())
            all += head->subNodes();
        return all;
    }
    static ItemList ofCatalog(const CatalogRef &catalog)
    {
        ItemList all = heads() + twins();
        // For these items, itemID() is the ID of the catalog, not that of the file within it.
        all.removeIf([&](const ItemRef &item) { return item->itemID() != catalog->id(); });
        return all;
    }
    // Without this ID, nothing in the catalogs shows that they list the same files.
    static void seemToBeOfOtherVolumes(const std::vector<CatalogRef> &catalogs)
    {
        for (const CatalogRef &catalog : catalogs) {
            const auto edit = [&](dbmemCatBlock &, CatalogFields &fields) {
                // Each catalog gets its own ID as its serial number, so no two of them match.
                fields.insert(CatalogField::SerialNumber, QByteArray::number(catalog->id()));
                return 0;
            };
            ASSERT_EQ(catalog->editFields(edit), 0);
        }
    }
    static QStringList chosenByCommand() // "Select All Duplicates"
    {
        // One object judges all groups, and it is asked about the head before the other rows. The
        // order of the result is therefore the order of the rows, which the tests compare too.
        CopiesToKeep kept;
        QStringList chosen;
        for (const ItemRef &head : heads()) {
            for (const ItemRef &item : ItemList{head} + head->subNodes()) {
                // The last two parts of the path tell the copies apart: "box/copies/a" becomes
                // "copies/a".
                if (!kept.contains(dynamic_cast<const VextalItemDuplicate &>(*item)))
                    chosen << item->currentPath(false).section('/', -2);
            }
        }
        return chosen;
    }
    void trash(const ItemList &items) { VXVextalDelegate::sharedDelegate().deleteItems(items, true); }
    QStringList onDisk() const
    {
        QStringList paths;
        for (QDirIterator file(bench.path(), QDir::Files, QDirIterator::Subdirectories); file.hasNext();)
            paths << QDir(bench.path()).relativeFilePath(file.next());
        // The iterator has no fixed order, but tests compare whole lists with ElementsAre.
        paths.sort();
        return paths;
    }

    // The bench is built before the services and destroyed after them.
    Workbench bench;
    const ModelServices services;
    AnsweredAlerts alerts;
};
}

TEST_F(LastCopies, OneFileOfEachGroupStaysHoweverManyCatalogsListIt)
{
    const CatalogRef box = bench.catalog(bench.request("box")), all = bench.catalog(),
                     copies = bench.catalog(bench.request("box/copies"));
    seemToBeOfOtherVolumes({box, all, copies});
    find({box, all, copies});
    ASSERT_EQ(heads().size(), 1);
    // There are six rows for three files: two in `box`, three in `all` and one in `copies`. One of
    // them is the head.
    ASSERT_EQ(twins().size(), 5);
    trash(twins());
    EXPECT_EQ(onDisk().size(), 1);
    // This fits box/copies/a as the file that stays: it has a row in all three catalogs, one as
    // the head and two among the selected twins.
    EXPECT_THAT(alerts.shown.value(0).information.toStdString(), HasSubstr("2 duplicates will be kept"));
    // Neither the rows that are left nor those of a new search may lead to the last file.
    trash(twins());
    find({box, all, copies});
    trash(twins());
    EXPECT_EQ(onDisk().size(), 1);
}

TEST_F(LastCopies, FilesStayIfTheirCopiesAreGoneOrHaveChanged)
{
    const CatalogRef box = bench.catalog(bench.request("box")), tin = bench.catalog(bench.request("tin"));
    // Neither catalog knows this file, because it is written after both were made.
    bench.write("box/b", "1");
    find({box, tin});
    QFile::remove(bench.path("box/a"));
    bench.write("box/copies/a", "changed since");
    // The catalogs still list two copies of tin/a, but one is gone and the other has new contents.
    // Only a look at the disk can show that.
    trash({heads()[0]->subNodes().last()});
    EXPECT_THAT(onDisk(), Contains("tin/a"));
    trash(twins()); // including the one that is no longer a copy
    EXPECT_THAT(onDisk(), ElementsAre("box/b", "box/copies/a", "tin/a"));
}

// This happens on a case-insensitive USB stick that was cataloged before and after a name was changed.
TEST_F(LastCopies, StayIfTheirDuplicateIsTheSameFileUnderAnotherName)
{
    struct OneFile : platform::FileLayer {
        int look(int folder, const char *path, int flags, unsigned wanted, struct statx *found) override
        {
            const int answer = FileLayer::look(folder, path, flags, wanted, found);
            // Folders keep their own numbers, and a failed call leaves nothing to change. All
            // regular files now look like hard links to one file.
            if (answer == 0 && S_ISREG(found->stx_mode))
                found->stx_ino = 1;
            return answer;
        }
    };
    const CatalogRef box = bench.catalog(bench.request("box")), tin = bench.catalog(bench.request("tin"));
    find({box, tin});
    OneFile disk;
    // The layer is set after cataloging, so only the deletion sees the equal numbers. It must be
    // reset before `disk` goes out of scope, because the layer is passed as a plain pointer.
    platform::setFileLayer(&disk);
    trash(twins());
    platform::setFileLayer(nullptr);
    EXPECT_EQ(onDisk().size(), 3);
}

// Overlapping shares and pools of disks give files other numbers than the disk itself. When a file has left
// the first disk of a pool, one with the same path on the second disk takes its place.
TEST_F(LastCopies, StayIfTheirDuplicateIsTheSameFileOnAnotherMount)
{
    struct Pool : platform::FileLayer {
        static QByteArray onDisk(const char *path)
        {
            // While tin/a exists, "pool/a" is found through the mount. Once it is deleted, the
            // same path leads to "second disk/a", so a check made after the deletion would still
            // find a file there.
            const bool isOnFirst = ::access(path, F_OK) == 0;
            return isOnFirst ? QByteArray(path) : QByteArray(path).replace("/pool/", "/second disk/");
        }
        int open(const char *path, int flags, mode_t mode) override
        {
            return FileLayer::open(onDisk(path), flags, mode);
        }
        int look(int folder, const char *path, int flags, unsigned wanted, struct statx *found) override
        {
            const int answer = FileLayer::look(folder, onDisk(path), flags, wanted, found);
            // An empty path asks about the open descriptor itself, so its name has to come from
            // /proc.
            const QString item =
                *path ? path : QFile::symLinkTarget("/proc/self/fd/" + QString::number(folder));
            // The same file has one number through "tin" and another one through "pool", so
            // comparing numbers can't reveal that both are one file.
            found->stx_ino += item.contains("/pool") ? 1'000'000 : 0;
            return answer;
        }
    };
    bench.write("tin/trip/photo", "12345");
    // This has eight bytes like the file that it replaces, so its size doesn't give it away.
    bench.write("second disk/a", "not same");
    bench.write("pool/");
    const QByteArray tin = QFile::encodeName(bench.path("tin")), pool = QFile::encodeName(bench.path("pool"));
    // The mount is tried only if this process has mounts of its own. Otherwise, the `||` ends
    // before the call.
    if (!hasPrivateMounts() || ::mount(tin.constData(), pool.constData(), nullptr, MS_BIND, nullptr) != 0)
        GTEST_SKIP() << "may not mount anything";
    // This also runs if an assertion leaves the test early, and before the fixture destroys the
    // bench. MNT_DETACH works even while something in the folder is still open.
    const auto unmount = qScopeGuard([&] { ::umount2(pool.constData(), MNT_DETACH); });
    const CatalogRef disk = bench.catalog(bench.request("tin")), all = bench.catalog(bench.request("pool"));
    seemToBeOfOtherVolumes({disk, all});
    Pool files;
    platform::setFileLayer(&files);
    for (const bool ofFolders : {false, true}) {
        findDuplicatesSearch(
            {.catalogs = {disk->id(), all->id()}, .foldersOnly = ofFolders, .sameSize = true});
        EXPECT_FALSE(twins().isEmpty());
        trash(ofCatalog(disk));
        // The section drops the first word, which is the count: "One duplicate was kept." becomes
        // "duplicate was kept."
        EXPECT_EQ(alerts.shown.last().message.section(' ', 1),
            ofFolders ? "duplicate was kept." : "duplicates were kept.");
        EXPECT_THAT(onDisk(), IsSupersetOf({"tin/a", "tin/trip/photo"}));
        // The rows must stay as well, not just the files.
        EXPECT_THAT(pathsOf(disk), IsSupersetOf({"a", "trip/photo"}));
    }
    platform::setFileLayer(nullptr);
}

TEST_F(LastCopies, StayInACloudStoreToo)
{
    const CatalogRef box = bench.catalog(bench.request("box"));
    NewCatalog stored;
    // The name and the eight bytes match those of box/a, so the entry joins its group though no
    // such file is on the disk.
    stored.data = sampleItems({{"a", 8}});
    stored.fields = {{CatalogField::Name, "Bucket"}, {CatalogField::BackblazeId, "bucket"}};
    stored.block.mNumberOfFiles = 1;
    quint32 id = 0;
    ASSERT_EQ(lsAddNewCatalog(std::move(stored), &id), 0);
    const CatalogRef bucket = CatalogList::singleton().find(id);
    find({box, bucket});
    trash(ofCatalog(bucket));
    ASSERT_EQ(alerts.shown.size(), 1);
    EXPECT_THAT(alerts.shown[0].message.toStdString(), HasSubstr("?"));

    // Now the stored file has no copy left in the searched catalogs. tin/a still exists, but it
    // isn't in either of them.
    QFile::remove(bench.path("box/a"));
    QFile::remove(bench.path("box/copies/a"));
    trash(ofCatalog(bucket));
    ASSERT_EQ(alerts.shown.size(), 2);
    EXPECT_THAT(alerts.shown[1].message.toStdString(), HasSubstr("stay in the cloud store"));
}

// Otherwise, the other catalog's rows would lose their files too.
TEST_F(LastCopies, ChoosingAllOfOneCatalogKeepsTheFilesOfTheOther)
{
    const CatalogRef all = bench.catalog(), box = bench.catalog(bench.request("box"));
    seemToBeOfOtherVolumes({all, box});
    find({all, box});
    // `box` lists box/a and box/copies/a. tin/a would remain as a copy of both, but `all` has rows
    // for these two files that were not selected.
    trash(ofCatalog(box));
    EXPECT_EQ(onDisk().size(), 3);
    trash(heads() + twins()); // a whole group is deleted if people choose it
    EXPECT_EQ(onDisk().size(), 0);
}

TEST_F(LastCopies, TheQuestionSaysIfAllCopiesAreSelected)
{
    const CatalogRef box = bench.catalog(bench.request("box")), tin = bench.catalog(bench.request("tin"));
    find({box, tin});
    // Nothing is deleted, so the second question is about the same complete group as the first.
    alerts.button = "Cancel";
    trash(twins());
    trash(heads() + twins());
    ASSERT_EQ(alerts.shown.size(), 2);
    EXPECT_FALSE(alerts.shown[0].information.contains("copy left"));
    EXPECT_TRUE(alerts.shown[1].information.contains("copy left"));
}

TEST_F(LastCopies, TheQuestionSaysWhereTheFilesAre)
{
    const CatalogRef all = bench.catalog();
    const auto whereAreThose = [&](const ItemList &items) {
        alerts.button = "Cancel";
        trash(items);
        // The first line is dropped, and the bench's folder, which can differ from run to run,
        // gets a fixed name.
        return alerts.shown.last().information.section('\n', 1).replace(bench.path(), "DISK").toStdString();
    };
    find({all});
    EXPECT_EQ(whereAreThose(heads()), "It's in 'DISK/box/copies'.");
    EXPECT_EQ(whereAreThose(twins()), "One is in 'DISK/box'.\nOne is in 'DISK/tin'.");
    for (int day = 1; day < 9; ++day) {
        // Duplicates need the same name here, so this adds two groups, one of eight files named
        // "a" and one of eight named "b".
        for (const char *folder : {"/a", "/b"})
            bench.write(QString("trip/%1%2").arg(day).arg(folder), "of every day");
    }
    bench.update(all);
    find({all});
    // Each new group has one head and seven twins, which makes 14. The new files named "a" stay
    // out of the old group because they have 12 bytes instead of eight.
    EXPECT_EQ(whereAreThose(twins()), "One is in 'DISK/box'.\nOne is in 'DISK/tin'.\n14 are in 'DISK/trip'.");
}

TEST_F(LastCopies, FoldersWithTheOnlyOtherCopyStay)
{
    bench.write("a/a/file", "1");
    const CatalogRef all = bench.catalog();
    dupSearchParamBlock what = {.catalogs = {all->id()}, .foldersOnly = true};
    findDuplicatesSearch(what);
    // The folders "a" and "a/a" are a pair because of their names, though one is inside the other.
    // Deleting either of them would take the only file from both.
    ASSERT_EQ(heads().size(), 1);
    trash(heads()); // the outer folder, which contains the other one
    EXPECT_THAT(onDisk(), Contains("a/a/file"));
    trash(twins()); // nothing else is in the outer folder
    EXPECT_THAT(onDisk(), Contains("a/a/file"));
}

TEST_F(LastCopies, FilesStayIfTheirCopyIsDeletedDuringTheQuestion)
{
    find({bench.catalog(bench.request("box"))});
    // This happens after the duplicates were found but before the question is answered, so a check
    // made before the question would come too late to help.
    alerts.meanwhile = [&] { QFile::remove(bench.path("box/a")); };
    trash(twins());
    EXPECT_THAT(onDisk(), Contains("box/copies/a"));
}

TEST_F(LastCopies, FilesStayIfPeopleStopTheSearchForTheirCopies)
{
    find({bench.catalog(bench.request("box"))});
    const QStringList before = onDisk();
    std::optional<HangingServer> server;
    alerts.meanwhile = [&] {
        // The server starts during the question, so that the search after it is what hangs. The
        // progress is then canceled from the run loop while trash() is still waiting.
        server.emplace();
        RunLoop::after(
            0.1, qApp, [] { VXModalProgress::sharedProgress().cancelTheProgress(); },
            RunLoop::During::Always);
    };
    trash(twins());
    server.reset();
    // The question is the only alert: people who stop the search get no report about it.
    EXPECT_EQ(alerts.shown.size(), 1);
    EXPECT_EQ(onDisk(), before);
}

TEST_F(LastCopies, NoOtherFileIsDeletedIfAnUpdateEndsDuringTheSearchForTheirCopies)
{
    const CatalogRef box = bench.catalog(bench.request("box")), all = bench.catalog();
    // The comma operator makes this return 0, which stands for success, after it has moved the
    // date.
    const auto renew = [](dbmemCatBlock &block, CatalogFields &) { return block.mCatalogUpdated += 60, 0; };
    ASSERT_EQ(box->editFields(renew), 0); // files in both are listed under the newer one
    find({box, all});
    for (const char *file : {"a/1", "a/2", "a/3", "a/4"}) // will get the IDs of the duplicates in `all`
        bench.write(file, file);
    const QStringList before = onDisk();
    std::optional<HangingServer> server(std::in_place);
    const auto update = [&] {
        server.reset();
        bench.update(all);
    };
    // This is queued first because trash() returns only when it is done. The update then runs
    // within it, while the search waits for the server.
    RunLoop::after(0, qApp, update, RunLoop::During::Always);
    trash(ofCatalog(box));
    EXPECT_EQ(onDisk(), before);
    // People are not even asked, because the update ends the search before the question.
    ASSERT_EQ(alerts.shown.size(), 1);
    EXPECT_EQ(alerts.shown[0].message, "Nothing was moved to the Trash.");
}

TEST_F(LastCopies, EntriesStayIfTheirDiskIsUnpluggedDuringTheSearchForTheirFiles)
{
    const CatalogRef all = bench.catalog();
    const ItemRef file = VextalItem::itemWithCatItem(all->id(), recordAt(all, "tin/a").id);
    std::optional<HangingServer> server(std::in_place);
    const auto unplug = [&] {
        // The folder has to be gone before the server lets the search continue, or the search
        // could still find the file.
        QDir().rename(bench.path(), bench.path() + "-gone");
        server.reset();
    };
    RunLoop::after(0, qApp, unplug, RunLoop::During::Always);
    // The disk returns with the alert, so the file can be checked below. The entry must not be
    // dropped just because its file was out of reach for a while.
    alerts.meanwhile = [&] { QDir().rename(bench.path() + "-gone", bench.path()); };
    trash({file});
    EXPECT_TRUE(pathsOf(all).contains("tin/a"));
    EXPECT_THAT(onDisk(), Contains("tin/a"));
}

TEST_F(LastCopies, AnEmptiedFolderIsNotACopy)
{
    for (const char *file : {"one/trip/photo", "two/trip/photo"})
        bench.write(file, "12345");
    const CatalogRef all = bench.catalog();
    dupSearchParamBlock what = {.catalogs = {all->id()}, .foldersOnly = true};
    findDuplicatesSearch(what);
    ASSERT_EQ(twins().size(), 1);
    // The catalog still shows a photo in both folders, but the one in "two" is now the last.
    QFile::remove(bench.path("one/trip/photo"));
    trash(twins());
    EXPECT_THAT(onDisk(), Contains("two/trip/photo"));
}

TEST_F(LastCopies, AFileInTheTrashIsNotACopyButCanBeDeleted)
{
    // These are three kinds of trash folders, and the rule has to hold for each of them.
    for (const std::string folder : {".Trash-7/files", "$Recycle.Bin/S-1-5", "#recycle/tin"}) {
        const QString thrownAway = QString::fromStdString(folder + "/b");
        bench.write(thrownAway, "thrown away");
        bench.write("tin/b", "thrown away");
        catSettingsBlock request = bench.request();
        // Otherwise, folders whose names start with a dot would not be cataloged, and their files
        // could not be found as duplicates.
        request.ignoreInvisibles = false;
        find({bench.catalog(request)});
        const auto deleteFile = [this](const QString &name) {
            ItemList files = heads() + twins();
            files.removeIf([&](const ItemRef &item) { return item->currentPath(false) != bench.path(name); });
            ASSERT_EQ(files.size(), 1);
            trash(files);
        };
        // The order matters: tin/b has to survive the first attempt, since its only copy is in a
        // trash folder, and then it is the copy that lets the other one go.
        deleteFile("tin/b");
        EXPECT_THAT(onDisk(), Contains("tin/b")) << folder;
        deleteFile(thrownAway);
        EXPECT_THAT(onDisk(), Not(Contains(thrownAway))) << folder;
    }
}

TEST_F(LastCopies, ALinkAndItsFileCanBothBeDeleted)
{
    // Reading the link gives the contents of tin/a, but deleting the link loses nothing, and the
    // link alone keeps nothing. So neither may hold back the other.
    ASSERT_TRUE(QFile::link(bench.path("tin/a"), bench.path("tin/0")));
    catSettingsBlock request = bench.request("tin");
    request.ignoreAliases = false;
    const CatalogRef tin = bench.catalog(request);
    ItemList both;
    // The IDs in a new catalog run from 1 without gaps.
    for (quint32 id = 1; id <= pathsOf(tin).size(); ++id)
        both << VextalItem::itemWithCatItem(tin->id(), id);
    ASSERT_EQ(both.size(), 2);
    trash(both);
    EXPECT_THAT(onDisk(), ElementsAre("box/a", "box/copies/a"));
}

TEST_F(LastCopies, RemovingMembersFromACatalogDoesNotChangeTheirArchive)
{
    const QByteArray bag = zipOf({{"b", "12"}, {"c", "123"}});
    bench.write("all/bag.zip", bag);
    bench.write("all/a/b", "12"); // the copy is in the archive
    bench.write("all/d/c", "123"); // a copy of the one in the archive
    catSettingsBlock request = bench.request("all");
    request.zipArchives = true;
    find({bench.catalog(request)}, true);
    ASSERT_EQ(heads().size(), 2);
    ASSERT_EQ(twins().size(), 2);
    ItemList chosen = heads() + twins();
    // What remains is "b" from the archive, whose copy is all/a/b, and all/d/c, whose copy is in
    // the archive.
    chosen.removeIf([](const ItemRef &item) {
        return item->currentPath(false).endsWith("a/b")
            || (item->name() == "c" && item->fileIsInsideArchive());
    });
    ASSERT_EQ(chosen.size(), 2);
    // The new archive lacks "c", so all/d/c is the last one although the catalog still lists both.
    bench.write("all/bag.zip", zipOf({{"b", "12"}}));
    trash(chosen);
    EXPECT_THAT(onDisk(), Contains("all/d/c")) << "the archive has changed";
    bench.write("all/bag.zip", bag);
    trash(chosen);
    EXPECT_THAT(onDisk(), IsSupersetOf({"all/a/b", "all/d/c", "all/bag.zip"}))
        << "files in an archive can't be compared";
}

TEST_F(LastCopies, AFileInSeveralCatalogsCountsOnceAndIsRemovedFromAll)
{
    bench.write("box/copies/only", "1");
    const CatalogRef all = bench.catalog(), copies = bench.catalog(bench.request("box/copies"));
    find({all, copies});
    ASSERT_EQ(heads().size(), 1);
    // `all` lists three files named "a", and `copies` lists one of them again. That row is not
    // counted twice, since nothing makes the catalogs look like different volumes here, so there
    // are one head and two twins.
    EXPECT_EQ(twins().size(), 2);
    // "only" has a row in both catalogs and still counts as unique, because both rows mean one
    // file.
    findDuplicatesSearch({.catalogs = {all->id(), copies->id()}, .uniqueOnly = true});
    ASSERT_EQ(heads().size(), 1);
    EXPECT_EQ(heads()[0]->name(), "only");

    find({all, copies});
    ItemList inCopies = heads() + twins();
    inCopies.removeIf([](const ItemRef &item) { return !item->currentPath(false).endsWith("copies/a"); });
    trash(inCopies);
    EXPECT_THAT(onDisk(), ElementsAre("box/a", "box/copies/only", "tin/a"));
    EXPECT_FALSE(pathsOf(all).contains("box/copies/a"));
    EXPECT_FALSE(pathsOf(copies).contains("a"));
}

// All have the same size and date, like files after a power cut or from two cameras.
TEST_F(LastCopies, FilesAreDeletedOnlyIfTheSameBytesRemain)
{
    struct DamagedDisk : platform::FileLayer {
        int open(const char *path, int flags, mode_t mode) override
        {
            // Just opening this file fails. It can still be listed and its size is known, so it
            // looks like any other duplicate until its bytes are needed.
            if (QByteArrayView(path).endsWith("unreadable/a")) {
                errno = EIO;
                return -1;
            }
            return FileLayer::open(path, flags, mode);
        }
    };
    // Eight zero bytes have the same size as "the same", so all six files end up in one group
    // although they have three different fates.
    for (const char *file : {"zeros/a", "zeros/more/a"})
        bench.write(file, QByteArray(8, '\0'));
    bench.write("unreadable/a", "the same");
    const CatalogRef all = bench.catalog();
    find({all});
    ASSERT_EQ(twins().size(), 5);
    DamagedDisk disk;
    platform::setFileLayer(&disk);
    trash(twins());
    platform::setFileLayer(nullptr);
    // Of the five twins, box/a and tin/a go because box/copies/a has their bytes. One of the two
    // files of zeros must stay although the head remains, and the unreadable one can't be
    // compared. That makes two kept.
    EXPECT_THAT(onDisk(), ElementsAre("box/copies/a", "unreadable/a", "zeros/more/a"));
    EXPECT_EQ(alerts.shown.last().message, "2 duplicates were kept.");
    EXPECT_TRUE(pathsOf(all).contains("zeros/more/a"));
}

TEST_F(LastCopies, OverwrittenFilesAndHardLinksStay)
{
    bench.write("hard/b", "1");
    bench.write("hard/link/");
    // Both names lead to one file, so one of them is no copy of the other.
    ASSERT_EQ(
        ::link(QFile::encodeName(bench.path("hard/b")), QFile::encodeName(bench.path("hard/link/b"))), 0);
    const CatalogRef all = bench.catalog();
    find({all});
    ASSERT_EQ(heads().size(), 2);
    // The new text is as long as the old one, so the size alone would not show the change.
    bench.write("tin/a", "new work");
    trash(twins());
    EXPECT_THAT(onDisk(), ElementsAre("box/copies/a", "hard/b", "hard/link/b", "tin/a"));
}

TEST_F(LastCopies, AFolderIsDeletedOnlyIfTheOtherHasAllItsContents)
{
    for (const char *file : {"one/trip/day/photo", "two/trip/day/photo"})
        bench.write(file, "12345");
    const CatalogRef all = bench.catalog();
    const auto trashSecond = [&] {
        // The search is repeated for each attempt, because the results must match what is left in
        // the catalog.
        findDuplicatesSearch({.catalogs = {all->id()}, .foldersOnly = true});
        ItemList second = twins();
        second.removeIf([](const ItemRef &item) { return !item->currentPath(false).endsWith("two/trip"); });
        ASSERT_EQ(second.size(), 1);
        trash(second);
    };
    // The catalog isn't updated, so only the disk shows that the second folder has more than the
    // first.
    bench.write("two/trip/day/new", "since then");
    trashSecond();
    EXPECT_THAT(onDisk(), IsSupersetOf({"two/trip/day/photo", "two/trip/day/new"}));
    EXPECT_EQ(alerts.shown.last().message, "One duplicate was kept.");

    bench.write("one/trip/day/new", "since then");
    annotate(all, "two/trip/day/photo", 3);
    trashSecond();
    EXPECT_THAT(onDisk(), Contains("two/trip/day/photo")) << "its label would be lost";

    // With the same label on the other photo, nothing is lost anymore, and the folder can go.
    annotate(all, "one/trip/day/photo", 3);
    trashSecond();
    EXPECT_FALSE(onDisk().contains("two/trip/day/photo"));
    EXPECT_THAT(onDisk(), IsSupersetOf({"one/trip/day/photo", "one/trip/day/new"}));
}

TEST_F(LastCopies, OneCopyKeepsEverythingThatPeopleAdded)
{
    bench.write("films/one/film.mov", "film");
    bench.write("films/two/film.mov", "film");
    bench.write("films/two/film.xmp", "<stars/>");
    for (const char *sidecar : {"sidecars/one/b.xmp", "sidecars/two/b.xmp"}) // belong to different photos
        bench.write(sidecar, "<three stars/>");
    const CatalogRef all = bench.catalog();
    find({all});
    // The film in "two" is kept for its sidecar. The two b.xmp files are not chosen at all, though
    // their names and contents match.
    EXPECT_THAT(chosenByCommand(), ElementsAre("box/a", "tin/a", "one/film.mov"));
    annotate(all, "tin/a", 2);
    // The label on tin/a moves the choice: box/copies/a, which was kept before, is now chosen, and
    // tin/a no longer is.
    EXPECT_THAT(chosenByCommand(), ElementsAre("copies/a", "box/a", "one/film.mov"));

    QDir(bench.path("sidecars")).removeRecursively();
    trash(twins()); // people may choose the other copies
    EXPECT_THAT(onDisk(),
        ElementsAre(
            "box/copies/a", "films/one/film.mov", "films/two/film.mov", "films/two/film.xmp", "tin/a"));
    // One is tin/a with its label, the other is the film with the sidecar. box/a has nothing of
    // its own and is deleted.
    EXPECT_EQ(alerts.shown.last().message, "2 duplicates were kept.");
    EXPECT_THAT(alerts.shown.last().information.toStdString(), HasSubstr("no remaining copy has"));
}

TEST_F(LastCopies, TheCopyOnTheComputersOwnDiskStays)
{
    bench.volumes.makeFolder("card");
    writeFile(bench.volumes.path("card/a"), "the same");
    // Of these two volumes, the card is the one that can be ejected, so its copy is the one to
    // give up.
    ASSERT_TRUE(bench.volumes.write(R"([{"mountPath": "DIR/disk", "name": "Disk", "totalBytes": 5000000},
        {"mountPath": "DIR/card", "name": "Card", "totalBytes": 64000, "ejectable": true}])"));
    catSettingsBlock request = bench.request();
    request.sourcePath = bench.volumes.path("card");
    setupCatalogingPrefs(request);
    const CatalogRef card = bench.catalog(request), tin = bench.catalog(bench.request("tin"));
    find({card, tin}, false);
    ASSERT_EQ(twins().size(), 1);
    EXPECT_THAT(chosenByCommand(), ElementsAre("card/a"));
}

TEST_F(LastCopies, TheCopyInAnAlbumStays)
{
    const Installed<VXAlbumsManager> albums;
    albums->load();
    const CatalogRef all = bench.catalog();
    const ItemRef photo = VextalItem::itemWithCatItem(all->id(), recordAt(all, "tin/a").id);
    pmrToken album;
    ASSERT_EQ(albums->newAlbum("Best", 0, {photo}, &album), 0);
    find({all});
    // Without the album, box/copies/a would be kept and tin/a chosen.
    EXPECT_THAT(chosenByCommand(), ElementsAre("copies/a", "box/a"));
    trash(twins());
    EXPECT_THAT(onDisk(), ElementsAre("box/copies/a", "tin/a"));
}

TEST_F(LastCopies, CommentsFromTheFileManagerStay)
{
    for (const char *film : {"trips/one/in/film.mov", "trips/two/in/film.mov"})
        bench.write(film, "film");
    const CatalogRef trips = bench.catalog(bench.request("trips"));
    for (const bool ofFolders : {false, true}) {
        findDuplicatesSearch({.catalogs = {trips->id()}, .foldersOnly = ofFolders, .sameSize = true});
        ASSERT_EQ(twins().size(), 1);
        // In the second round, the twin is the folder "in", and the comment belongs to the film
        // inside it.
        const QString film = twins()[0]->currentPath(false) + (ofFolders ? "/film.mov" : "");
        // The comment is written after cataloging, so the catalog can't know about it. As it saves
        // the film in the first round, there is still a pair of folders for the second.
        ASSERT_EQ(feWriteFinderComment(film, "written since"), 0);
        trash(twins());
        EXPECT_TRUE(QFile::exists(film)) << ofFolders;
    }
}

TEST_F(LastCopies, RedoComparesTheFilesAgain)
{
    find({bench.catalog(bench.request("box"))});
    trash(twins());
    ASSERT_EQ(onDisk().size(), 2);
    UndoManager::singleton().undo();
    ASSERT_EQ(onDisk().size(), 3);
    // The text has the same length as before, and it replaces one of the two copies after the
    // undo. Repeating the earlier deletion without a new comparison would lose the last file with
    // the old contents.
    bench.write("box/copies/a", "new work");
    UndoManager::singleton().redo();
    EXPECT_THAT(onDisk(), ElementsAre("box/a", "box/copies/a", "tin/a"));
    EXPECT_EQ(alerts.shown.last().message, "One duplicate was kept.");
}

TEST_F(LastCopies, ARedoThatPeopleStopCanBeRepeated)
{
    find({bench.catalog(bench.request("box"))});
    trash(twins());
    UndoManager &history = UndoManager::singleton();
    history.undo();
    ASSERT_EQ(onDisk().size(), 3);
    // The server starts after the first deletion and the undo, so these two are not held up. The
    // cancellation is queued before redo() because that call waits for the search.
    std::optional<HangingServer> server(std::in_place);
    RunLoop::after(
        0, qApp, [] { VXModalProgress::sharedProgress().cancelTheProgress(); }, RunLoop::During::Always);
    history.redo();
    server.reset();
    EXPECT_EQ(onDisk().size(), 3);
    // The stopped attempt must leave its step in the history, or this call would have nothing to
    // redo and three files would remain.
    history.redo();
    EXPECT_EQ(onDisk().size(), 2);
}
