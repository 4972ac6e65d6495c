#include "workbench/workbench.h"

#include "catalog/contents/statistics.h"
#include "catalog/entries/itemedits.h"
#include "cataloging/request/databasesettings.h"
#include "cataloging/update/localminutes.h"
#include "core/formats/imagedata.h"
#include "core/preferences/preferences.texts.h"
#include "metadata/client/helperconnection.h"
#include "platform/files/attributes.h"
#include "support/pictures.h"
#include "timezone.h"

#include <QCryptographicHash>
#include <QScopeGuard>
#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

using testing::HasSubstr;
using testing::UnorderedElementsAreArray;

namespace {
void writeAll(const Workbench &bench, const QStringList &names)
{
    for (const QString &name : names)
        bench.write(name);
}

bool setFinderInfo(
    const Workbench &bench, const QString &inside, quint16 flags, const char *codes = "\0\0\0\0\0\0\0")
{
    const QByteArray info = QByteArray(codes, 8) + char(flags >> 8) + char(flags) + QByteArray(22, 0);
    return platform::writeAttribute(bench.path(inside).toUtf8(), "user.com.apple.FinderInfo", info) == 0;
}

// Root can read every file, so the tests continue as another user, with a copy of the helper that this user
// can run.
class OrdinaryUser {
public:
    OrdinaryUser()
    {
        constexpr uid_t nobody = 65534;
        if (!m_wasRoot)
            return;
        const QString helper = m_folder.filePath("glintwick");
        QFile::copy(crashGuardCopyHelperAppPath(), helper);
        ::chmod(m_folder.path().toUtf8(), 0755);
        qputenv("TAVROLIND_HELPER", helper.toUtf8());
        EXPECT_EQ(::setresuid(nobody, nobody, 0), 0);
    }
    ~OrdinaryUser()
    {
        if (!m_wasRoot)
            return;
        EXPECT_EQ(::setresuid(0, 0, 0), 0);
        ::prctl(PR_SET_DUMPABLE, 1);
        qunsetenv("TAVROLIND_HELPER");
    }

private:
    const bool m_wasRoot = ::geteuid() == 0;
    QTemporaryDir m_folder;
};
}

TEST(FolderWalk, ListsHiddenItemsFirstThenFoldersAndAddsUpSizes)
{
    Workbench bench;
    writeAll(bench, {"b.txt", "B.txt", "z/deep/one", "a/", ".hidden", ".config/x"});
    bench.write("z/two", "12345");
    catSettingsBlock request = bench.request();
    request.ignoreInvisibles = false;
    const CatalogRef catalog = bench.catalog(request);
    EXPECT_EQ(pathsOf(catalog),
        QStringList({".config/", ".config/x", ".hidden", "a/", "z/", "z/deep/", "z/deep/one", "z/two",
            "B.txt", "b.txt"}));
    EXPECT_EQ(recordAt(catalog, "z/").size(), 6u);
    EXPECT_EQ(recordAt(catalog, "z/").type, 2u);
    EXPECT_EQ(recordAt(catalog, "z/two").modified, convDarwinTimeToTamblorTime(1'600'000'000));
    EXPECT_EQ(catalog->block().mNumberOfFiles, 6u);
    EXPECT_EQ(catalog->block().mNumberOfFolders, 4u);
}

TEST(FolderWalk, LeavesOutWhatOtherSystemsThrewAwayAtTheTopOfTheDisk)
{
    Workbench bench;
    writeAll(bench,
        {"$RECYCLE.BIN/S-1-5/a", "System Volume Information/b", "#recycle/c", "@recycle/d", "RECYCLER",
            "lost+found/e", "trip/#recycle/f"});
    EXPECT_EQ(pathsOf(bench.catalog()),
        QStringList(
            {"lost+found/", "lost+found/e", "trip/", "trip/#recycle/", "trip/#recycle/f", "RECYCLER"}));
}

TEST(FolderWalk, SaysNothingAboutAFolderThatOnlyTheSystemCanRead)
{
    Workbench bench;
    writeAll(bench, {"lost+found/", "trip/"});
    for (const auto &[folder, error, leftOut] :
        {std::tuple("lost+found", EACCES, 0u), {"lost+found", EIO, 1u}, {"trip", EACCES, 1u}}) {
        bench.beforeFolder([=](const QString &inside) { return inside == folder ? error : 0; });
        const CatalogingOutcome outcome = bench.run(bench.request());
        EXPECT_EQ(outcome.leftOut, leftOut) << folder << error;
        EXPECT_EQ(outcome.result, 0);
    }
}

TEST(FolderWalk, KeepsTheOrderWithMoreFoldersThanAreReadAhead)
{
    Workbench bench;
    QStringList expected;
    bench.write("file");
    for (int outer = 10; outer < 50; ++outer) {
        expected << QString("%1/").arg(outer);
        for (int inner = 100; inner < 220; ++inner) {
            const QString folder = QString("%1/%2/").arg(outer).arg(inner);
            bench.write(folder);
            ASSERT_EQ(::link(bench.path("file").toUtf8(), bench.path(folder + "f").toUtf8()), 0);
            expected << folder << folder + "f";
        }
    }
    EXPECT_TRUE(pathsOf(bench.catalog()) == expected << "file");
}

TEST(FolderWalk, TheTwoWalkersDifferInOrderAndByOneLevel)
{
    Workbench bench;
    writeAll(bench, {"a/b/c/three", "a/b/two", "a/one", "top"});
    catSettingsBlock request = bench.request();
    request.depth = 1;
    EXPECT_EQ(pathsOf(bench.catalog(request)), QStringList({"a/", "a/b/", "a/one", "top"}));
    bench.prefer("useScanEngine9", false);
    EXPECT_THAT(pathsOf(bench.catalog(request)), UnorderedElementsAreArray({"a/", "top"}));
    const CatalogRef catalog = bench.catalog();
    EXPECT_THAT(pathsOf(catalog).mid(2, 2), UnorderedElementsAreArray({"a/b/", "a/one"}));
    EXPECT_EQ(pathsOf(catalog).last(), "a/b/c/three");
    EXPECT_EQ(recordAt(catalog, "a/").size(), 3u);
}

TEST(FolderWalk, AnUpdateKeepsWhatItMayNotRead)
{
    const OrdinaryUser user;
    for (const bool isTree : {true, false}) {
        for (const mode_t rights : {0, 0400}) { // nothing, or only the names
            Workbench bench;
            bench.prefer("useScanEngine9", isTree);
            bench.writePhoto("private/deep/a:b.jpg", 70);
            bench.writePhoto("private/photo.jpg", 80);
            const CatalogRef catalog = bench.catalog();
            const quint32 item = recordAt(catalog, "private/deep/a/b.jpg").id;
            ASSERT_EQ(dbSetCatalogItemLabel(catalog->id(), item, 3), 0);
            ASSERT_EQ(dbSetCatalogItemComment(catalog->id(), item, "über"), 0);
            ASSERT_EQ(dbSetCatalogItemName(catalog->id(), item, "Lake.jpg", false), 0);
            const auto known = [&] {
                QStringList lines;
                for (const QString &path : pathsOf(catalog).filter("private/")) {
                    const ItemRecord record = recordAt(catalog, path);
                    lines << QString("%1 %2 %3 %4")
                                 .arg(path)
                                 .arg(record.size())
                                 .arg(record.flags)
                                 .arg(record.modified)
                          << QString::number(qHash(thumbnailAt(catalog, path)));
                    for (const quint32 field :
                        {ItemField::Comment, ItemField::NameOnDisk, ItemField::MediaInfo})
                        lines.last() += ' ' + fieldAt(catalog, path, field).toHex();
                }
                lines.sort();
                return lines;
            };
            const QStringList before = known();
            for (const mode_t now : {rights, mode_t(0700)}) {
                ::chmod(bench.path("private").toUtf8(), now);
                bench.writePhoto(QString("new %1/other.jpg").arg(now)); // changes all IDs
                const CatalogingOutcome outcome = bench.update(catalog);
                EXPECT_EQ(outcome.result, 0);
                EXPECT_EQ(outcome.leftOut, now == rights ? 1u : 0u);
                EXPECT_EQ(known(), before) << isTree << ' ' << now;
            }
        }
    }
}

TEST(FolderWalk, AStrangeFolderBecomesACompleteCatalogAndReportsWhatIsMissing)
{
    const OrdinaryUser user;
    for (const bool isTree : {true, false}) {
        Workbench bench;
        bench.prefer("useScanEngine9", isTree);
        const QByteArray root = bench.path().toUtf8() + '/';
        const QString longest(255, 'n');
        writeAll(bench, {"line\nbreak", longest, "a:b", "closed/secret", "listed/name", "going/file"});
        bench.writePhoto("photo.jpg");
        bench.writePhoto("private.jpg");
        ASSERT_EQ(::mkdir(root + "caf\xE9", 0755), 0);
        ::close(::creat(root + "caf\xE9/men\xFC.jpg", 0644));
        ASSERT_EQ(::symlink("nothing", root + "nowhere.jpg") | ::symlink(".", root + "circle"), 0);
        ASSERT_EQ(::mkfifo(root + "pipe.jpg", 0644) | ::mknod(root + "socket", S_IFSOCK | 0644, 0), 0);
        ::chmod(root + "private.jpg", 0);
        ::chmod(root + "closed", 0);
        ::chmod(root + "listed", 0400);
        const auto remove = qScopeGuard([&] {
            ::chmod(root + "closed", 0700);
            ::chmod(root + "listed", 0700);
            platform::runChild("rm", {"-r", bench.path()}, 60'000); // Qt cannot name all of it
        });
        bench.beforeFolder([&](const QString &folder) {
            return folder == "going" && !QDir(bench.path(folder)).removeRecursively() ? EIO : 0;
        });

        catSettingsBlock request = bench.request();
        request.ignoreAliases = false;
        request.interactive = true;
        testing::internal::CaptureStderr();
        const CatalogingOutcome outcome = bench.run(request);
        const std::string log = testing::internal::GetCapturedStderr();
        ASSERT_EQ(outcome.result, 0) << log;
        const CatalogRef catalog = CatalogList::singleton().find(outcome.catalog);
        QStringList expected{"line\nbreak", longest, "a/b", "closed/", "listed/", "listed/name", "photo.jpg",
            "private.jpg", "caf\uFFFD/", "caf\uFFFD/men\uFFFD.jpg", "nowhere.jpg", "circle"};
        if (!isTree) // this walker lists a folder before reading it
            expected << "going/";
        EXPECT_THAT(pathsOf(catalog), UnorderedElementsAreArray(expected));
        EXPECT_EQ(recordAt(catalog, "circle").flags, ItemFlag::Alias);
        EXPECT_FALSE(thumbnailAt(catalog, "photo.jpg").isEmpty());
        EXPECT_GT(recordAt(catalog, "private.jpg").size(), 0u);
        EXPECT_TRUE(thumbnailAt(catalog, "private.jpg").isEmpty());

        EXPECT_EQ(outcome.leftOut, 4u);
        for (const char *name : {"/pipe.jpg", "/socket", "/closed", "/going"})
            EXPECT_THAT(log, HasSubstr(name));
        // The settings file belongs to root, so writing it fails if the test takes a few seconds.
        bench.alerts.removeIf([](const Alert &alert) { return alert.message == Text::SettingsNotSaved(); });
        ASSERT_EQ(bench.alerts.size(), 1);
        EXPECT_TRUE(bench.alerts[0].message.endsWith(": 4"));
    }
}

TEST(FolderWalk, ContinuesWhenFilesDisappearMeanwhile)
{
    constexpr int count = 4000;
    Workbench bench;
    bench.write("stays");
    const auto name = [&](int number) { return bench.path(QString::number(number)).toUtf8(); };
    for (int number = 0; number < count; ++number)
        ASSERT_EQ(::link(bench.path("stays").toUtf8(), name(number)), 0);
    std::atomic<int> removed = 0;
    std::thread remover;
    bench.beforeFolder([&](const QString &) {
        remover = std::thread([&] {
            for (; removed < count; ++removed)
                ::unlink(name(removed));
        });
        while (removed == 0)
            std::this_thread::yield();
        return 0;
    });
    testing::internal::CaptureStderr();
    const CatalogingOutcome outcome = bench.run(bench.request());
    const QString log = QString::fromStdString(testing::internal::GetCapturedStderr());
    remover.join();
    ASSERT_EQ(outcome.result, 0);
    const CatalogRef catalog = CatalogList::singleton().find(outcome.catalog);
    EXPECT_EQ(pathsOf(catalog).last(), "stays");
    EXPECT_EQ(quint64(log.count("Error 2 while trying to read")), outcome.leftOut);
    const auto statistics = tmCatalogStatsRecord::decode(catalog->field(CatalogField::Statistics));
    EXPECT_EQ(statistics->sizeOfOtherFiles, statistics->numOtherFiles); // no item is listed without its size
}

TEST(FolderWalk, ReadsFoldersBeyondTheLongestPathAndStartsAtALink)
{
    Workbench bench;
    bench.write("real/");
    const QByteArray name(200, 'd');
    int folder = ::open(bench.path("real").toUtf8(), O_RDONLY);
    for (int level = 0; level < 45; ++level) {
        ::mkdirat(folder, name, 0755);
        ::close(std::exchange(folder, ::openat(folder, name, O_RDONLY)));
    }
    ::close(folder);
    QFile::link(bench.path("real"), bench.path("link"));
    const CatalogRef catalog = bench.catalog(bench.request("link"));
    platform::runChild("rm", {"-r", bench.path("real")}, 60'000);
    EXPECT_EQ(catalog->block().mNumberOfFolders, 45u);
    EXPECT_EQ(catalog->name(), "real");
}

TEST(FolderWalk, SkipsWhatTheSettingsAndTheDatabaseExclude)
{
    Workbench bench;
    writeAll(bench,
        {".dot", ".folder/x", "Icon\r", "CACHE/x", "cached/x", "old.BAK", "Tool.app/Contents/run",
            "Thing.odd/Contents/Info.plist", "v1.2/x", "Library/Mobile Documents/x"});
    bench.writePhoto("scan.raw.jpg");
    QFile::link("cached", bench.path("link"));
    writeFile(bench.database.path("DatabaseSettings.xml"), R"(<plist version="1.0"><dict>
        <key>pmrIgnoreFolders</key><array><string>cache</string></array>
        <key>ignoreFileWithSuffixes</key><array><string>.bak</string></array>
        <key>pmrIgnoreMetadataFileSuffixes</key><array><string>.raw.jpg</string></array></dict></plist>)");
    dbSettingsLoadSettings(bench.database.path());
    catSettingsBlock request = bench.request();
    request.bundleSizes = true;
    const CatalogRef catalog = bench.catalog(request);
    EXPECT_EQ(pathsOf(catalog),
        QStringList({"Library/", "Thing.odd/", "Tool.app/", "cached/", "cached/x", "v1.2/", "v1.2/x",
            "scan.raw.jpg"}));
    EXPECT_EQ(recordAt(catalog, "Tool.app/").flags, ItemFlag::Folder | ItemFlag::Package);
    EXPECT_EQ(recordAt(catalog, "Tool.app/").size(), 1u);
    EXPECT_EQ(recordAt(catalog, "scan.raw.jpg").flags, 0u);
    request.ignorePackageContents = false;
    EXPECT_TRUE(pathsOf(bench.catalog(request)).contains("Tool.app/Contents/run"));
}

TEST(FolderWalk, ReadsTagsAndIconsOfFileManagers)
{
    Workbench bench;
    writeAll(bench, {"alias", "hidden", "red/", "iPod_Control/Music/song"});
    bench.write("letter", QByteArray(1000, 'x'));
    if (!setFinderInfo(bench, "letter", 3 << 1, "TEXTttxt"))
        GTEST_SKIP() << "no extended attributes here";
    setFinderInfo(bench, "alias", 1 << 15);
    setFinderInfo(bench, "hidden", 1 << 14);
    setFinderInfo(bench, "iPod_Control", 1 << 14);
    setFinderInfo(bench, "red", 6 << 1);
    EXPECT_EQ(platform::writeAttribute(
                  bench.path("letter").toUtf8(), "user.com.apple.ResourceFork", QByteArray(100, 'r')),
        0);
    EXPECT_EQ(feWriteFinderComment(bench.path("red"), "Größe"), 0);
    EXPECT_EQ(feWriteItemTags(bench.path("letter"), "one\rtwo"), 0);
    catSettingsBlock request = bench.request();
    request.typeCreator = request.finderComments = request.finderTags = request.fileCheck = true;
    CatalogRef catalog = bench.catalog(request);
    EXPECT_EQ(pathsOf(catalog),
        QStringList({"iPod_Control/", "iPod_Control/Music/", "iPod_Control/Music/song", "red/", "letter"}));
    EXPECT_EQ(catalog->block().mVolumeType, 12u);
    EXPECT_EQ(labelAt(catalog, "letter"), 6u);
    EXPECT_EQ(labelAt(catalog, "red/"), 1u);
    EXPECT_EQ(recordAt(catalog, "letter").size(), 1100u);
    EXPECT_EQ(recordAt(catalog, "letter").type, fileCode("TEXT"));
    EXPECT_EQ(recordAt(catalog, "letter").creator, fileCode("ttxt"));
    EXPECT_EQ(fieldAt(catalog, "red/", ItemField::Comment), "Größe");
    EXPECT_TRUE(recordAt(catalog, "red/").flags & ItemFlag::HasComment);
    EXPECT_EQ(fieldAt(catalog, "letter", ItemField::FinderTags), "one\rtwo");
    EXPECT_EQ(fieldAt(catalog, "letter", ItemField::Checksum),
        QCryptographicHash::hash(QByteArray(1000, 'x'), QCryptographicHash::Md5));
    EXPECT_EQ(catalog->block().mFeatureFlags1, 1u);

    request = bench.request();
    request.ignoreLabels = true;
    catalog = bench.catalog(request);
    EXPECT_EQ(recordAt(catalog, "letter").flags, 0u);
    EXPECT_EQ(recordAt(catalog, "letter").size(), 1000u);
    EXPECT_TRUE(fieldAt(catalog, "red/", ItemField::Comment).isNull());
}

TEST(FolderWalk, PhotosAreReadAndKeepTheirPlaces)
{
    Workbench bench;
    QStringList expected;
    for (int i = 10; i < 50; ++i) {
        expected << QString("%1.jpg").arg(i) << QString("%1.txt").arg(i);
        bench.writePhoto(QString("%1.jpg").arg(i), 50 + i);
        bench.write(QString("%1.txt").arg(i));
    }
    const CatalogRef catalog = bench.catalog();
    ASSERT_EQ(pathsOf(catalog), expected);
    for (int i = 10; i < 50; ++i)
        EXPECT_EQ(QImage::fromData(thumbnailAt(catalog, QString("%1.jpg").arg(i))).width(), 50 + i);
    const auto statistics = tmCatalogStatsRecord::decode(catalog->field(CatalogField::Statistics));
    EXPECT_EQ(statistics->numPhotos, 40u);
    EXPECT_EQ(statistics->sizeOfOtherFiles, 40u);
}

TEST(FolderWalk, RecognizesVideoDiscsByTheirFolders)
{
    Workbench bench;
    bench.writePhoto("BDMV/META/DL/cover.jpg");
    CatalogRef catalog = bench.catalog();
    EXPECT_EQ(catalog->block().mVolumeType, 19u);
    EXPECT_EQ(
        quarterColors(imageFromData(catalog->field(CatalogField::Icon), 64).copy(0, 12, 64, 40)), "rgbw");
    bench.move("BDMV", "copy/VIDEO_TS");
    EXPECT_EQ(bench.catalog(bench.request("copy"))->block().mVolumeType, 0u); // a folder, not a volume
    bench.move("copy/VIDEO_TS", "VIDEO_TS");
    bench.write(".VolumeIcon.icns", icnsDataWithWidth(quarteredPicture(128, 128), 128));
    catalog = bench.catalog();
    EXPECT_EQ(catalog->block().mVolumeType, 8u);
    EXPECT_EQ(catalog->block().mFSType, 10u);
    EXPECT_EQ(quarterColors(imageFromData(catalog->field(CatalogField::Icon), 64)), "rgbw");
}

TEST(FolderWalk, CombinesSequencesOfNumberedFiles)
{
    const auto numbered = [](const QString &pattern, int from, int to, int digits = 4) {
        QStringList names;
        for (int i = from; i <= to; ++i)
            names << pattern.arg(i, digits, 10, QChar('0'));
        return names;
    };
    const struct {
        bool isTree;
        QStringList files;
        QStringList items; // if empty, the same as `files`
        quint64 lastSize = 1;
    } cases[] = {
        {true, numbered("frame%1.dpx", 1, 6), {"frame[0001...0006 (6)].dpx.sequence"}, 6},
        {true, numbered("frame%1.dpx", 1, 5), {}},
        {true, numbered("frame%1.png", 1, 9), {}},
        {true, numbered("f%1.dpx", 1, 9, 19), {}},
        {true, numbered("2a%1.dpx", 1, 2) + numbered("2a%1.dpx", 95, 104),
            {"2a0001.dpx", "2a0002.dpx", "2a[0095...0104 (10)].dpx.sequence"}, 10},
        {false, numbered("frame%1.dpx", 1, 6), {"frame0001.dpx", "frame[0002...0006 (5)].dpx.sequence"}, 6},
        {false, numbered("frame%1.dpx", 1, 4), {}},
    };
    for (const auto &[isTree, files, items, lastSize] : cases) {
        Workbench bench;
        bench.prefer("useScanEngine9", isTree);
        writeAll(bench, files);
        catSettingsBlock request = bench.request();
        request.detectFileSequences = true;
        const CatalogRef catalog = bench.catalog(request);
        ASSERT_EQ(pathsOf(catalog), items.isEmpty() ? files : items);
        const ItemRecord last = recordAt(catalog, pathsOf(catalog).last());
        EXPECT_EQ(last.size(), lastSize);
        EXPECT_EQ(last.type, items.isEmpty() ? 0 : fileCode("META"));
    }
}

TEST(FolderWalk, ASequenceShowsOneOfItsPictures)
{
    Workbench bench;
    for (int i = 1; i <= 6; ++i)
        bench.writePhoto(QString("s%1.jpg").arg(i), 60 + i);
    catSettingsBlock request = bench.request();
    request.detectFileSequences = true;
    EXPECT_EQ(QImage::fromData(thumbnailAt(bench.catalog(request), "s[1...6 (6)].jpg.sequence")).width(), 61);
}

TEST(FolderWalk, TheListWalkerAddsABackedUpFileOnce)
{
    Workbench bench;
    bench.prefer("useScanEngine9", false);
    bench.write("Backups.backupdb/monday/file");
    bench.write("Backups.backupdb/tuesday/");
    ASSERT_EQ(::link(bench.path("Backups.backupdb/monday/file").toUtf8(),
                  bench.path("Backups.backupdb/tuesday/file").toUtf8()),
        0);
    EXPECT_EQ(bench.catalog()->block().mNumberOfFiles, 1u);
}

TEST(LocalMinutes, AgreeWithTheTimeZoneEvenWhenClocksChange)
{
    for (const char *zone : {"CET-1CEST,M3.5.0,M10.5.0/3", "NPT-5:45"}) {
        const TimeZone here(zone);
        const LocalMinutes minutes;
        for (qint64 time = 1'577'000'000; time < 1'610'000'000; time += 3571)
            ASSERT_EQ(minutes(time), convDarwinTimeToTamblorTime(time)) << time;
        for (const qint64 time : {0ll, -86400ll, 1000ll, 2'212'000'000ll, 2'212'200'000ll, 1ll << 40})
            EXPECT_EQ(minutes(time), convDarwinTimeToTamblorTime(time)) << time;
    }
}
