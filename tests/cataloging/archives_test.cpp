/*
 * Catalogs archives and disk images that are made on the spot, and checks how their members are
 * listed and what an update keeps. Most tests write files through the bench, catalog them,
 * annotate some items, change the files, update, and compare paths and annotations. In these
 * paths, a slash at the end marks a folder: an archive with listed contents is "x.zip/", and one
 * that stays a plain file is "x.zip". The fixture gives each test its own temporary folder, so
 * leftovers can be found.
 */
#include "workbench/workbench.h"

#include "catalog/changes/itemjob.h"
#include "catalog/contents/itemvalues.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itemedits.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/cataloglookups.h"
#include "cataloging/archives/diskimage.h"
#include "cataloging/archives/foldercache.h"
#include "cataloging/modelservices.h"
#include "cataloging/request/questions.h"
#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/files/fileengine.h"
#include "core/text/common.texts.h"
#include "helper/archives/fixtures/samplearchives.h"
#include "metadata/client/helperclient.h"
#include "metadata/client/helperconnection.h"
#include "support/pictures.h"

#include <QCryptographicHash>
#include <QDirIterator>
#include <gmock/gmock.h>

namespace {
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

// The flags of an archive whose contents are listed, without the number of its kind. Members of a
// zip, tar or rar have Archive too, but not ArchiveFile.
constexpr quint32 archiveItem = ItemFlag::Folder | ItemFlag::Archive | ItemFlag::ArchiveFile;

// Requests that list every kind of archive, with a separate temporary folder.
class Archives : public testing::Test {
protected:
    Archives()
    {
        // With a separate folder, temporaryFiles sees only what the current test leaves behind.
        // The log is deleted for the same reason, so that logged returns only its lines.
        setTemporaryFolder(m_temporary.path());
        QFile::remove(tavLogFilePath());
    }
    // Runs before the members are destroyed, so the setting no longer leads to the separate folder
    // when that is deleted.
    ~Archives() override { setTemporaryFolder(m_usualTemporary); }

    catSettingsBlock request() const
    {
        catSettingsBlock all = bench.request();
        all.zipArchives = all.tarArchives = all.rarArchives = all.stuffItArchives = all.diskImages = true;
        return all;
    }
    // Updates with other settings by answering a question: the preference makes the update ask,
    // and editSettings applies the change and returns true to go on. The answering object lives
    // only for this call, while the preference stays on for the rest of the test.
    CatalogingOutcome updateWith(const CatalogRef &catalog, std::function<void(catSettingsBlock &)> change)
    {
        struct Changing : CatalogingQuestions {
            std::function<void(catSettingsBlock &)> change;
            bool editSettings(catSettingsBlock &settings) override { return change(settings), true; }
        };
        const Installed<Changing> changing;
        changing->change = std::move(change);
        bench.prefer("catalogAskSettings", true);
        return bench.update(catalog, false);
    }
    QStringList temporaryFiles() const
    {
        const auto all = QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot;
        const QDir ofHelpers(crashGuardTemporaryFolder());
        QStringList files = QDir(m_temporary.path()).entryList(all) + ofHelpers.entryList(all);
        // The helpers' folder may itself lie in the temporary folder. It is allowed to stay; only
        // what is in it counts as a leftover.
        files.removeOne(ofHelpers.dirName());
        return files;
    }
    static std::string logged()
    {
        QByteArray log;
        EXPECT_EQ(feLoadFile(tavLogFilePath(), &log), 0);
        return log.toStdString();
    }

    // Must be initialized before the constructor's body sets another folder, because the
    // destructor puts this one back.
    const QString m_usualTemporary = feCopyOfficialTempFolder();
    const QTemporaryDir m_temporary;
    Workbench bench;
};

QByteArray smallPhoto(int width = 64)
{
    return savedAs(quarteredPicture(width, 48), "jpg");
}

// A sidecar with a rating of 4, which has to appear on the photo that it lies next to.
QByteArray ratingSidecar()
{
    return R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">)"
           R"(<rdf:Description xmlns:xmp="http://ns.adobe.com/xap/1.0/" xmp:Rating="4"/></rdf:RDF></x:xmpmeta>)";
}

TEST(FolderCache, MakesEachFolderOnceAndAfterItsParents)
{
    QStringList made;
    // The root has ID 7 and the separator is a backslash. Names are added to the list before the
    // ID is calculated, so new folders get 10, 11, 12 and so on.
    folderCache2 cache('\\', 7, [&](QByteArrayView, QByteArrayView name, quint32 parent) {
        made << QString::fromUtf8(name) + " in " + QString::number(parent);
        return quint32(9 + made.size());
    });
    cache.folderCache2AddFolder(8, "own");
    EXPECT_EQ(cache.folderCache2GetParentIDAndCreate(""), 7u);
    // Makes a as 10, b as 11 and c as 12, each in the one before. The next call finds b again and
    // makes nothing.
    EXPECT_EQ(cache.folderCache2GetParentIDAndCreate("a\\b\\c"), 12u);
    EXPECT_EQ(cache.folderCache2GetParentIDAndCreate("a\\b"), 11u);
    // The slash is not the separator here, so "a/b" is a single name in the folder 8 that was
    // added by hand.
    EXPECT_EQ(cache.folderCache2GetParentIDAndCreate("own\\a/b"), 13u);
    EXPECT_EQ(cache.folderCache2GetItemID("A"), std::nullopt);
    EXPECT_THAT(made, ElementsAre("a in 7", "b in 10", "c in 11", "a/b in 8"));
}

TEST_F(Archives, BecomeFoldersWithTheirMembers)
{
    const PackedFiles files = {{"a/b/c.txt", "123"}, {"a/d.txt", "12"}, {"e", "1"}};
    const struct {
        QString name;
        QByteArray bytes;
        quint32 kind, count, countOfA;
    } cases[] = {
        {"x.ZIP", zipOf(files, "said"), 4, 3, 2},
        {"x.cbr", rar5Of(files), 10, 3, 2},
        {"x.rar", rar4Of(files), 10, 3, 2},
        {"x.tar", tarOf(PackedFiles{{"./"}, {"./a/b/"}} + files + PackedFiles{{"/a/"}}), 8, 2, 3},
    };
    for (const auto &row : cases)
        bench.write("in/" + row.name, row.bytes);
    bench.write("x.sit", stuffItOf({{"one/two", "1"}}));
    // With this mix of capitals, the suffix doesn't count as that of an archive: x.Zip stays a
    // plain file without flags, while x.ZIP is opened.
    bench.write("x.Zip", zipOf(files));
    // Both ways of walking the disk must give the same catalog.
    for (const bool walksAsTree : {true, false}) {
        bench.prefer("useScanEngine9", walksAsTree);
        const CatalogRef catalog = bench.catalog(request());
        quint64 onDisk = 0;
        for (const auto &row : cases) {
            SCOPED_TRACE(qPrintable(row.name));
            const QString top = "in/" + row.name + '/';
            EXPECT_THAT(pathsOf(catalog).filter(top).replaceInStrings(top, ""),
                ElementsAre("", "a/", "a/b/", "a/b/c.txt", "a/d.txt", "e"));
            const ItemRecord archive = recordAt(catalog, top), folder = recordAt(catalog, top + "a/"),
                             file = recordAt(catalog, top + "a/b/c.txt");
            // The comment flag is ignored, because only the zip was made with a comment.
            EXPECT_EQ(archive.flags & ~ItemFlag::HasComment, archiveItem | row.kind);
            EXPECT_EQ(archive.size(), quint64(row.bytes.size()));
            EXPECT_EQ(archive.type, row.count);
            EXPECT_EQ(folder.flags, ItemFlag::Folder | ItemFlag::Archive | row.kind);
            // The sizes of all files below it: 3 bytes of c.txt and 2 of d.txt.
            EXPECT_EQ(folder.size(), 5u);
            EXPECT_EQ(folder.type, row.countOfA);
            EXPECT_EQ(file.flags, ItemFlag::Archive | row.kind);
            EXPECT_EQ(file.modified, makeTamblorFullDateTime(2021, 7, 3, 14, 25, 0));
            onDisk += archive.size();
        }
        // A folder on the disk counts an archive with the size of its file, not with the sizes of
        // its members, which would count the same data twice.
        EXPECT_EQ(recordAt(catalog, "in/").size(), onDisk);
        EXPECT_EQ(fieldAt(catalog, "in/x.ZIP/", ItemField::Comment), "said");
        EXPECT_EQ(recordAt(catalog, "x.sit/one/two").type, fileCode("TEXT"));
        EXPECT_EQ(recordAt(catalog, "x.Zip").flags, 0u);
    }
}

TEST_F(Archives, CompressedTarsAreListedButOtherCompressedFilesAreNot)
{
    const QStringList archives = {"a.tgz", "b.tar.gz", "c.TAR.BZ2", "d.1.tar.xz", "e.tar.zst", "f.txz"};
    // Names that come close but don't match: no .tar before .gz, "star" instead of "tar",
    // something after the suffix, and nothing in front of it. All files have the same bytes, so
    // only the name can decide.
    const QStringList files = {"g.gz", "h.star.gz", "i.tar.gz.sig", "tar.gz"};
    for (const QString &name : archives + files)
        bench.write(name, tarOf({{"m", "1"}}));
    QStringList expected;
    for (const QString &name : archives)
        expected << name + '/' << name + "/m";
    EXPECT_EQ(pathsOf(bench.catalog(request())), expected + files);
}

TEST_F(Archives, StayFilesIfTheSettingsSaySo)
{
    for (const char *name : {"a.jar", "b.zip", "deep/c.zip", "d.tar", "e.cdr"})
        bench.write(name, zipOf({{"m", "1"}}));
    catSettingsBlock some = request();
    some.jarIsZip = some.tarArchives = false;
    // In b.zip, the member is on the second level and is listed. In deep/c.zip, it would be on the
    // third, so that zip stays a file.
    some.depth = 2;
    EXPECT_THAT(pathsOf(bench.catalog(some)),
        ElementsAre("deep/", "deep/c.zip", "a.jar", "b.zip/", "b.zip/m", "d.tar", "e.cdr"));
}

TEST_F(Archives, DiskImagesAreReadLikeFolders)
{
    const QString photo = bench.path("tagged.jpg");
    // Tags can only be set in a file on the disk, so the photo is written, tagged, loaded and
    // deleted again. The catalog then has it only from within the images.
    bench.writePhoto("tagged.jpg");
    setTags(photo, {"-IFD0:Make=Maker"});
    QByteArray tagged;
    ASSERT_EQ(feLoadFile(photo, &tagged), 0);
    QFile::remove(photo);
    // The hidden file and the link must not be listed, and the package only without its contents.
    // The zip inside the image is opened in turn.
    const QByteArray iso = isoOf({{"pics/a.jpg", tagged}, {"pics/a.XMP", ratingSidecar()}, {".hidden", "1"},
        {"link.jpg", "->/etc/passwd"}, {"Tool.thing/Contents/Info.plist", "123"},
        {"in.zip", zipOf({{"m", "1"}})}});
    bench.write("x.iso", iso);
    // The same image in another wrapping, so both are held to the same expectations below.
    writePacked(bench.path("y.sparsebundle"), sparseBundleOf(iso));
    for (const bool walksAsTree : {true, false}) {
        bench.prefer("useScanEngine9", walksAsTree);
        catSettingsBlock all = request();
        all.fileCheck = all.bundleSizes = true;
        const CatalogRef catalog = bench.catalog(all);
        for (const QString top : {"x.iso/", "y.sparsebundle/"}) {
            SCOPED_TRACE(qPrintable(top));
            EXPECT_THAT(pathsOf(catalog).filter(top).replaceInStrings(top, ""),
                UnorderedElementsAre(
                    "", "Tool.thing/", "pics/", "pics/a.XMP", "pics/a.jpg", "in.zip/", "in.zip/m"));
            EXPECT_EQ(recordAt(catalog, top).flags, archiveItem | 9);
            EXPECT_EQ(recordAt(catalog, top + "Tool.thing/").size(), 3u);
            const QString inside = top + "pics/a.jpg";
            // Unlike members of a zip, files of an image have no archive flags; they are treated
            // as files of an ordinary folder, with thumbnails, tags, ratings and checksums.
            EXPECT_FALSE(recordAt(catalog, inside).flags & (ItemFlag::Archive | ItemFlag::ContainerKind));
            EXPECT_EQ(recordAt(catalog, inside).modified, makeTamblorFullDateTime(2021, 7, 3, 14, 25, 0));
            EXPECT_EQ(quarterColors(QImage::fromData(thumbnailAt(catalog, inside))), "rgbw");
            EXPECT_TRUE(fieldAt(catalog, inside, ItemField::Exif).contains("Maker"));
            EXPECT_EQ(VextalItem::itemWithCatItem(catalog->id(), recordAt(catalog, inside).id)->rating(), 4);
            EXPECT_EQ(fieldAt(catalog, inside, ItemField::Checksum),
                QCryptographicHash::hash(tagged, QCryptographicHash::Md5));
        }
        EXPECT_EQ(recordAt(catalog, "x.iso/").size(), quint64(iso.size()));
        // Files were unpacked for their thumbnails and checksums, and they must be gone when the
        // cataloging ends.
        EXPECT_THAT(temporaryFiles(), IsEmpty());
    }
}

TEST_F(Archives, UnchangedOnesAreNotOpenedByAnUpdateAndKeepEverything)
{
    const QByteArray fat = fatOf({{"a/p.jpg", smallPhoto()}});
    bench.write("x.zip", zipOf({{"z", "1"}, {"a/p.jpg", "12"}}, "said"));
    bench.write("x.img", fat);
    writePacked(bench.path("x.sparsebundle"), sparseBundleOf(fat));
    bench.setModified("x.sparsebundle", 1'600'000'000);
    const CatalogRef catalog = bench.catalog(request());
    const QStringList names = {"x.zip", "x.img", "x.sparsebundle"};
    for (const QString &name : names) {
        annotate(catalog, name + '/', 1);
        annotate(catalog, name + "/a/p.jpg", 2);
    }
    // A value that members never get when an archive is listed.
    const quint32 member = recordAt(catalog, "x.zip/z").id;
    ASSERT_EQ(dbChangeCatItemExtraNameData(catalog->id(), member, ItemField::MoreText, "more"), 0);
    const QStringList paths = pathsOf(catalog);
    const QByteArray thumbnail = thumbnailAt(catalog, "x.img/a/p.jpg");
    ASSERT_FALSE(thumbnail.isEmpty());
    // Nothing has changed, so the update must not open one archive, and the list of paths stays as
    // it was.
    EXPECT_THAT(openedByUpdate(bench, catalog), IsEmpty());
    EXPECT_EQ(pathsOf(catalog), paths);

    // Renames all three between updates. They must be recognized in their new folder, again
    // without being opened, and bring their members and annotations along.
    for (const QString &name : names)
        bench.move(name, "moved/" + name);
    EXPECT_THAT(openedByUpdate(bench, catalog), IsEmpty());
    for (const QString &name : names) {
        EXPECT_EQ(annotation(catalog, "moved/" + name + '/'), 1) << qPrintable(name);
        EXPECT_EQ(annotation(catalog, "moved/" + name + "/a/p.jpg"), 2) << qPrintable(name);
    }
    // The archive was not read again, so this value can only be there if the old members were
    // taken over as they were.
    EXPECT_EQ(fieldAt(catalog, "moved/x.zip/z", ItemField::MoreText), "more");
    EXPECT_EQ(recordAt(catalog, "moved/x.zip/").type, 2u);
    EXPECT_EQ(recordAt(catalog, "moved/x.zip/a/").size(), 2u);
    EXPECT_EQ(thumbnailAt(catalog, "moved/x.sparsebundle/a/p.jpg"), thumbnail);

    updateWith(catalog, [](catSettingsBlock &settings) {
        settings.regeneratePhotoThumbs = true;
        settings.photoThumbSize = 32;
    });
    // The photo is 64 pixels wide, so a width of 32 shows that its thumbnail was made with the new
    // size. The label must survive that.
    EXPECT_EQ(QImage::fromData(thumbnailAt(catalog, "moved/x.img/a/p.jpg")).width(), 32);
    EXPECT_EQ(annotation(catalog, "moved/x.img/a/p.jpg"), 2);

    // The bundle is moved and reading of images is switched off in the same update. The labeled
    // member must still be there afterwards.
    bench.move("moved/x.sparsebundle", "x.sparsebundle");
    updateWith(catalog, [](catSettingsBlock &settings) { settings.diskImages = false; });
    EXPECT_EQ(annotation(catalog, "x.sparsebundle/a/p.jpg"), 2);
}

TEST_F(Archives, RenumberedOnesWithTheSameMembersKeepTheirOwnLabelsAndComments)
{
    // The order matters: 2.zip has to become 3.zip before 1.zip can take its name.
    const std::vector<std::pair<QString, QString>> renamed = {
        {"2.zip", "3.zip"}, {"1.zip", "2.zip"}, {"2.img", "3.img"}, {"1.img", "2.img"}};
    const PackedFiles files = {{"a/one", "1"}};
    int number = 0;
    for (const auto &[before, now] : renamed) {
        bench.write(before, before.endsWith("zip") ? zipOf(files) : fatOf(files));
        // All zips have the same members, and so have all images, so the dates tell them apart;
        // they are an hour apart. Going by the name would give the new 2.zip the labels of the old
        // one.
        bench.setModified(before, 1'600'000'000 + 3600 * ++number);
    }
    const CatalogRef catalog = bench.catalog(request());
    number = 0;
    for (const auto &[before, now] : renamed) {
        annotate(catalog, before + '/', ++number);
        annotate(catalog, before + "/a/one", ++number);
        bench.move(before, now);
    }
    ASSERT_EQ(bench.update(catalog).result, 0);
    number = 0;
    for (const auto &[before, now] : renamed) {
        // Counts as above: the first archive has 1 and its member 2, the second one 3 and 4. So
        // 3.zip must now have what was given to 2.zip.
        EXPECT_EQ(annotation(catalog, now + '/'), ++number) << qPrintable(now);
        EXPECT_EQ(annotation(catalog, now + "/a/one"), ++number) << qPrintable(now);
    }
}

TEST_F(Archives, KeepTheirLabelsAndCommentsWhenTheCatalogBeginsOrStopsToShowTheirContents)
{
    struct Move {
        QString from, to;
        int label;
    };
    // Again a chain of names, in which 2.zip must move away before 1.zip takes its place. The
    // label also sets the length of the member, 10, 20 or 30 bytes, so the archives differ.
    std::vector<Move> moves = {{"2.zip", "3.zip", 1}, {"1.zip", "2.zip", 2}, {"a.zip", "sub/a.zip", 3}};
    bench.writePhoto("photo.jpg"); // otherwise, the update would doubt that this is the same disk
    bench.write("changed.zip", zipOf({{"one", "1"}}));
    writePacked(bench.path("x.sparsebundle"), sparseBundleOf(fatOf({{"one", "1"}}))); // a folder on the disk
    for (const auto &[from, to, label] : moves)
        bench.write(from, zipOf({{"one", QByteArray(10 * label, 'x')}}));
    // The usual settings don't list the contents of archives, so the zips begin as plain files,
    // without a slash at the end.
    const CatalogRef catalog = bench.catalog();
    annotate(catalog, "changed.zip", 4);
    annotate(catalog, "x.sparsebundle/", 5);
    for (const auto &[from, to, label] : moves)
        annotate(catalog, from, label);
    // The first round turns the files into folders and the second turns them back. Moved, changed
    // and unchanged archives must keep their labels both times.
    for (const bool showsContents : {true, false}) {
        const QString end = showsContents ? "/" : "";
        // Gets other contents in each round, so it can be recognized by its name but not as an
        // unchanged file.
        bench.write("changed.zip", zipOf({{"one", "1"}, {"new", showsContents ? "12" : "123"}}));
        for (const auto &[from, to, label] : moves)
            bench.move(from, to);
        updateWith(catalog,
            [&](catSettingsBlock &settings) { settings.zipArchives = settings.diskImages = showsContents; });
        EXPECT_EQ(annotation(catalog, "changed.zip" + end), 4);
        EXPECT_EQ(annotation(catalog, "x.sparsebundle/"), 5);
        for (const auto &[from, to, label] : moves)
            EXPECT_EQ(annotation(catalog, to + end), label) << qPrintable(to);
        // Undoing has to go backwards too: 2.zip becomes 1.zip again before 3.zip takes back the
        // name 2.zip.
        std::ranges::reverse(moves); // back to their old names
        for (Move &move : moves)
            std::swap(move.from, move.to);
    }
}

TEST_F(Archives, MembersOfAChangedOneKeepTheirLabelsAndComments)
{
    const auto writeAll = [&](const PackedFiles &files, qint64 time) {
        const QByteArray fat = fatOf(files);
        bench.write("x.zip", zipOf(files));
        bench.write("x.img", fat);
        writePacked(bench.path("x.sparsebundle"), sparseBundleOf(fat)); // in place, and as large as before
        // In the bundle, the date is set on the file with the data and not on the bundle's folder,
        // so the update has to look inside to notice the change.
        for (const char *name : {"x.zip", "x.img", "x.sparsebundle/bands/0"})
            bench.setModified(name, time);
    };
    const QStringList tops = {"x.zip/", "x.img/", "x.sparsebundle/"};
    writeAll({{"a/one", "1"}, {"b/one", "1"}, {"gone", "1"}}, 1'900'000'000);
    const CatalogRef catalog = bench.catalog(request());
    for (const QString &top : tops) {
        annotate(catalog, top + "a/one", 3);
        // Renames the folder in the catalog only. The archive still calls it "a", and the update
        // must match "a/one" from the archive with "mine/one" in the catalog.
        ASSERT_EQ(dbSetCatalogItemName(catalog->id(), recordAt(catalog, top + "a/").id, "mine", false), 0);
    }
    // The members come in another order, with a new one in front, so their position can't serve to
    // recognize them. One is missing and two have grown.
    writeAll({{"new", "1"}, {"b/one", "12"}, {"a/one", "123"}}, 1'900'000'100);
    ASSERT_EQ(bench.update(catalog).result, 0);
    for (const QString &top : tops) {
        SCOPED_TRACE(qPrintable(top));
        EXPECT_THAT(pathsOf(catalog).filter(top).replaceInStrings(top, ""),
            UnorderedElementsAre("", "new", "b/", "b/one", "mine/", "mine/one"));
        EXPECT_EQ(annotation(catalog, top + "mine/one"), 3);
        EXPECT_EQ(recordAt(catalog, top + "mine/one").size(), 3u);
        EXPECT_EQ(annotation(catalog, top + "b/one"), 0);
    }
}

TEST_F(Archives, KeepTheirOldContentsWhileNewOnesCannotBeRead)
{
    bench.write("dear.zip", zipOf({{"old", "1"}}));
    bench.write("plain.zip", zipOf({{"old", "1"}}));
    bench.write("x.img", fatOf({{"old", "1"}}));
    const CatalogRef catalog = bench.catalog(request());
    const QStringList paths = pathsOf(catalog);
    annotate(catalog, "dear.zip/old", 4);
    // These bytes are no archive of any kind. The update counts both files as unread and keeps the
    // members it knew.
    bench.write("plain.zip", "damaged");
    bench.write("x.img", "damaged");
    EXPECT_EQ(bench.update(catalog).unreadArchives, 2u);
    EXPECT_EQ(pathsOf(catalog), paths);

    // Now there is a new member, but the next update has zips switched off and so doesn't list it.
    bench.write("dear.zip", zipOf({{"old", "1"}, {"new", "1"}}));
    updateWith(
        catalog, [](catSettingsBlock &settings) { settings.zipArchives = settings.diskImages = false; });
    // Without the setting, archives become plain files again, except dear.zip: one of its members
    // has a label, which would be lost.
    EXPECT_THAT(pathsOf(catalog), ElementsAre("dear.zip/", "dear.zip/old", "plain.zip", "x.img"));

    // The file hasn't changed since the last update, but since its members were last listed.
    updateWith(catalog, [](catSettingsBlock &settings) { settings.zipArchives = true; });
    EXPECT_THAT(pathsOf(catalog).filter("dear"), ElementsAre("dear.zip/", "dear.zip/old", "dear.zip/new"));
    EXPECT_EQ(annotation(catalog, "dear.zip/old"), 4);
}

// Another attempt to read a damaged disc may get more of it.
TEST_F(Archives, ADamagedOneIsListedAgainOnlyIfItHasMoreThanBefore)
{
    const QByteArray zip = zipOf({{"inner", "1"}});
    const QByteArray disc = isoOf({{"a/first", "1"}, {"a/in.zip", zip}, {"b/second", "1"}, {"c/third", "1"}});
    const auto writeWithout = [&](const QByteArrayList &unreadable) {
        // Static, so that each version of the disc gets a later date than the one before.
        static qint64 time = 1'900'000'000;
        constexpr qsizetype sector = 2048;
        QByteArray copy = disc;
        // Finds the name in the disc's directory and fills its whole sector with zeros, so that
        // the folder holding it can't be listed. An offset of 5000, for example, is rounded down
        // to 4096, where its sector begins.
        for (const QByteArray &name : unreadable)
            copy.replace(disc.lastIndexOf(name) / sector * sector, sector, QByteArray(sector, '\0'));
        bench.write("x.iso", copy);
        bench.setModified("x.iso", time += 100);
    };
    writeWithout({"second", "third"});
    const CatalogRef catalog = bench.catalog(request());
    // Keeps the paths that don't end in a slash, which are those of files.
    const auto files = [&] { return pathsOf(catalog).filter(QRegularExpression("[^/]$")); };
    annotate(catalog, "x.iso/a/first", 4);
    EXPECT_THAT(files(), ElementsAre("x.iso/a/first", "x.iso/a/in.zip/inner"));
    // In the first round, "second" can be read in addition, so the disc is listed again. In the
    // second, "third" is readable but "second" isn't; that is no more than before, so the old list
    // stays and "third" doesn't appear.
    for (const char *unreadable : {"third", "second"}) {
        writeWithout({unreadable});
        EXPECT_EQ(bench.update(catalog).unreadArchives, 1u);
        EXPECT_THAT(files(), UnorderedElementsAre("x.iso/a/first", "x.iso/a/in.zip/inner", "x.iso/b/second"));
        EXPECT_EQ(annotation(catalog, "x.iso/a/first"), 4);
    }
}

TEST_F(Archives, AFolderThatReplacesOneIsRead)
{
    bench.write("x.zip", zipOf({{"a/old", "1"}, {"gone", "1"}}));
    const CatalogRef catalog = bench.catalog(request());
    annotate(catalog, "x.zip/a/old", 4);
    // A real folder with the same name takes the place of the zip. The file at the same path keeps
    // its label, and what was only in the zip disappears.
    ASSERT_TRUE(QFile::remove(bench.path("x.zip")));
    bench.write("x.zip/a/old");
    bench.write("x.zip/new");
    ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_THAT(pathsOf(catalog), ElementsAre("x.zip/", "x.zip/a/", "x.zip/a/old", "x.zip/new"));
    EXPECT_EQ(annotation(catalog, "x.zip/a/old"), 4);
}

TEST_F(Archives, APackageShownAsAFileIsRecognizedByItsSizeToo)
{
    const QStringList names = {"same.pxd", "grown.pxd"};
    for (const QString &name : names)
        bench.write(name + "/deep/data", "123");
    const CatalogRef catalog = bench.catalog();
    for (const QString &name : names) {
        annotate(catalog, name, 5);
        const quint32 id = recordAt(catalog, name).id;
        // Set by hand, so it shows whether an item was taken over unchanged. A label is kept even
        // when the package has changed, but this value is not.
        ASSERT_EQ(dbChangeCatItemExtraNameData(catalog->id(), id, ItemField::MoreText, "more"), 0);
        bench.move(name, "moved/" + name);
    }
    // One more byte deep inside. Both packages were moved, so this growth is what distinguishes
    // them.
    bench.write("moved/grown.pxd/deep/data", "1234");
    ASSERT_EQ(bench.update(catalog).result, 0);
    for (const QString &name : names) {
        // Looks for the name anywhere, so that the checks also report a package that was not found
        // where it was moved.
        const QString path = pathsOf(catalog).filter(name).value(0);
        EXPECT_EQ(annotation(catalog, path), 5) << qPrintable(name);
        EXPECT_EQ(fieldAt(catalog, path, ItemField::MoreText) == "more", name == "same.pxd");
    }
}

TEST_F(Archives, APackageShownAsAFolderStaysOneWhileItsFilesHaveLabelsOrComments)
{
    for (const bool walksAsTree : {true, false}) {
        bench.prefer("useScanEngine9", walksAsTree);
        bench.write("dear.lmnr/deep/data");
        bench.write("plain.lmnr/deep/data");
        catSettingsBlock withoutPhotos = request();
        // With these settings, such packages are cataloged as folders. The update below switches
        // photoMeta on, which turns them into files unless something inside has a label.
        withoutPhotos.photoMeta = false;
        const CatalogRef catalog = bench.catalog(withoutPhotos);
        annotate(catalog, "dear.lmnr/deep/data", 6);
        updateWith(catalog, [](catSettingsBlock &settings) { settings.photoMeta = true; });
        EXPECT_THAT(pathsOf(catalog),
            UnorderedElementsAre("dear.lmnr/", "dear.lmnr/deep/", "dear.lmnr/deep/data", "plain.lmnr"));

        bench.move("dear.lmnr", "moved/dear.lmnr");
        ASSERT_EQ(bench.update(catalog, false).result, 0);
        EXPECT_EQ(annotation(catalog, "moved/dear.lmnr/deep/data"), 6);

        // Without the labeled file, nothing holds the package open any longer, and it becomes a
        // file like the other one.
        ASSERT_TRUE(QFile::remove(bench.path("moved/dear.lmnr/deep/data")));
        for (int updates = 0; updates < 2; ++updates) // the first one finds it deleted
            ASSERT_EQ(bench.update(catalog, false).result, 0);
        EXPECT_THAT(pathsOf(catalog), UnorderedElementsAre("moved/", "moved/dear.lmnr", "plain.lmnr"));
        // The next round begins with the packages in their first place.
        ASSERT_TRUE(QDir(bench.path("moved")).removeRecursively());
    }
}

TEST_F(Archives, MaliciousOnesAreLimitedLoggedAndCounted)
{
    QByteArray nested = fatOf({{"core", "1"}}).first(8192);
    // Wraps an image in four others. nested.iso and three images within it are opened, and the
    // innermost one stays a file, which the log mentions.
    for (int depth = 0; depth < 4; ++depth)
        nested = isoOf({{"in.iso", nested}}, {"-R", "-no-pad"});
    bench.write("nested.iso", nested);
    // The first member lies 30,000 folders deep and is left out. The other two try to lead out of
    // the archive, and must end up inside it as "up" and "etc/abs".
    bench.write("deep.zip", zipOf({{QByteArray("d/").repeated(30'000) + "f"}, {"../../up"}, {"/etc/./abs"}}));
    // A header and the padded data take 512 bytes each, so the first member ends at 1024. The cut
    // at 1100 falls into the header of the second, and only the first can be listed.
    bench.write("cut.tar", tarOf({{"first", "1"}, {"second", "2"}}).first(1100));
    bench.write("locked.dmg", "encrcdsa");
    catSettingsBlock asked = request();
    asked.interactive = true;
    const CatalogingOutcome outcome = bench.run(asked);
    ASSERT_EQ(outcome.result, 0);
    EXPECT_THAT(pathsOf(CatalogList::singleton().find(outcome.catalog)),
        ElementsAre("cut.tar/", "cut.tar/first", "deep.zip/", "deep.zip/up", "deep.zip/etc/",
            "deep.zip/etc/abs", "locked.dmg/", "nested.iso/", "nested.iso/in.iso/",
            "nested.iso/in.iso/in.iso/", "nested.iso/in.iso/in.iso/in.iso/",
            "nested.iso/in.iso/in.iso/in.iso/in.iso"));
    for (const char *line : {"cut.tar could not be read: it is damaged", "deep.zip: members deeper than 256",
             "locked.dmg could not be read: it is encrypted",
             "nested.iso/in.iso/in.iso/in.iso/in.iso was not opened"})
        EXPECT_THAT(logged(), HasSubstr(line));
    ASSERT_EQ(bench.alerts.size(), 1);
    // One for each of the four archives, which also have a line each in the log.
    EXPECT_THAT(bench.alerts.first().message.toStdString(), testing::EndsWith("'Disk': 4"));
    EXPECT_THAT(temporaryFiles(), IsEmpty());
}

TEST_F(Archives, ManyFilesOfAnImageAreUnpackedInBatches)
{
    PackedFiles files;
    // Each file contains its own name, so the name alone tells which checksum it must have. A file
    // mixed up with another one between batches would be noticed.
    for (int i = 0; i < 4200; ++i)
        files.append({QByteArray::number(i % 10) + '/' + QByteArray::number(i), QByteArray::number(i)});
    bench.write("x.iso", isoOf(files));
    catSettingsBlock all = request();
    all.fileCheck = true;
    ItemData data;
    ASSERT_EQ(bench.catalog(all)->load(&data), 0);
    int checked = 0;
    for (quint32 id = 1; id <= data.count(); ++id) {
        checked += fieldOfItem(data, id, ItemField::Checksum)
            == QCryptographicHash::hash(itemName(data, id), QCryptographicHash::Md5);
    }
    EXPECT_EQ(checked, 4200);
}

TEST_F(Archives, CancelingLeavesNothingInTheTemporaryFolder)
{
    bench.write("x.sparseimage", sparseImageOf(isoOf({{"a.jpg", smallPhoto()}})));
    catSettingsBlock all = request();
    ASSERT_EQ(caPBCatalog(all), 0);
    bool wasSeen = false;
    // Runs the event loop for a millisecond at a time until the first unpacked file appears, so
    // the cancellation comes while there is something to delete. It also ends if the cataloging is
    // over before that.
    while (!wasSeen && catalogingProcessCount() > 0) {
        RunLoop::runFor(0.001);
        wasSeen = QDirIterator(m_temporary.path(), QDir::Files, QDirIterator::Subdirectories).hasNext();
    }
    cancelEverything();
    // The folder may be checked only after the processes have ended, since they could still be
    // writing or deleting until then.
    bench.waitForEnd();
    EXPECT_THAT(temporaryFiles(), IsEmpty());
}

TEST_F(Archives, AMemberOfAnImageIsUnpackedWhenItsFileIsNeeded)
{
    const ModelServices services;
    // Has the same path, a/one, as a file in the outer image, but other contents. So the test
    // notices if the wrong image is read.
    const QByteArray inner = fatOf({{"a/one", "inner"}});
    const QByteArray iso =
        isoOf({{"a/one", "outer"}, {"a/two", "2"}, {"in.img", inner}, {"in.zip", zipOf({{"m"}})}});
    writePacked(bench.path("x.sparsebundle"), sparseBundleOf(iso));
    const CatalogRef catalog = bench.catalog(request());
    const auto item = [&](const QString &path) {
        return VextalItem::itemWithCatItem(catalog->id(), recordAt(catalog, "x.sparsebundle/" + path).id);
    };
    const auto contentOf = [](const QString &path) {
        QFile file(path);
        return file.open(QFile::ReadOnly) ? file.readAll() : "missing";
    };
    const QString one = item("a/one")->currentPath(true);
    EXPECT_EQ(contentOf(one), "outer");
    // A change to the unpacked copy would not reach the image, so the copy can't be written to.
    EXPECT_FALSE(QFile::permissions(one) & QFile::WriteOwner);
    // Only the file asked for is unpacked, not its neighbor "two". Asking for the folder, as
    // below, brings its contents too.
    EXPECT_THAT(QFileInfo(one).dir().entryList(QDir::Files), ElementsAre("one"));
    EXPECT_EQ(contentOf(item("a/")->currentPath(true) + "/two"), "2");
    EXPECT_EQ(contentOf(item("in.img/a/one")->currentPath(true)), "inner");
    // Members of a zip are not unpacked. The path leads to the zip itself, which had to be
    // unpacked from the image.
    EXPECT_EQ(contentOf(item("in.zip/m")->currentPath(true)), zipOf({{"m"}}));

    EXPECT_EQ(item("in.img/a/one")->writePromiseToPath(bench.path("copy")), 0);
    EXPECT_EQ(contentOf(bench.path("copy")), "inner");
    // A copy made for the user can be edited, although the unpacked file that it comes from can't.
    EXPECT_TRUE(QFile::permissions(bench.path("copy")) & QFile::WriteOwner);
    // There is no file for the member of a zip, and copying the whole zip under the member's name
    // would be wrong, so this fails.
    EXPECT_EQ(item("in.zip/m")->writePromiseToPath(bench.path("other")), Result::NoPath);

    // Unpacked files stay for as long as the program runs, and this message makes it delete them.
    Notifications::center().post(Notify::Quitting);
    EXPECT_THAT(temporaryFiles(), IsEmpty());
}

// Earlier versions cut names off after 64 characters.
TEST_F(Archives, AMemberCatalogedWithACutNameIsFoundInItsImage)
{
    const QByteArray name(100, 'n'), twin(70, 't');
    bench.write("x.iso", isoOf({{name + "/is it?.txt", "1"}, {twin + '1', "2"}, {twin + '2', "3"}}));
    const CrashGuard helper = crashGuardSimpleInit();
    DiskImage image;
    ASSERT_EQ(image.open(*helper, bench.path("x.iso"), [] {}).reason(), "no error");
    // The second path is the cut form of the first: the folder has 64 of its 100 letters, and the
    // question mark has become an underscore. Both must lead to the same file.
    for (const QByteArray &path : {name + "/is it?.txt", name.first(64) + "/is it_.txt"})
        EXPECT_EQ(image.findCataloged(path), image.find(name + "/is it?.txt")) << path.constData();
    // Nothing is found if there is doubt: the first 64 letters fit both twins, the next name is
    // whole but doesn't exist, and 63 letters are too short for a name that was cut.
    for (const QByteArray &path : {twin.first(64), twin + '3', name.first(63), QByteArray("other")})
        EXPECT_FALSE(image.findCataloged(path)) << path.constData();
}

TEST_F(Archives, AnUpdateRestoresTheFullNamesOfAnUnchangedImage)
{
    const QByteArray name = QByteArray(100, 'n') + ".jpg", folder(100, 'f');
    const PackedFiles files = {{folder + '/' + name, smallPhoto()}, {"other", "1"}};
    const QByteArray now = isoOf(files, {"-J", "-R"});
    const auto write = [&](const QByteArray &iso) {
        // Fills the shorter image with zeros up to the length of the other one. With the same size
        // and date, the update takes the image for unchanged although its names are different.
        bench.write("x.iso", iso.leftJustified(now.size(), 0, true));
        bench.setModified("x.iso", 1'600'000'000);
    };
    write(isoOf(files, {"-J"})); // has only the short names that earlier versions used
    const CatalogRef catalog = bench.catalog(request());
    const QString cut = "x.iso/" + folder.first(64) + '/';
    annotate(catalog, cut, 1);
    // The 64 letters don't include ".jpg", so the file was not known as a photo at first. With its
    // full name it is one, and the update must also make its thumbnail.
    annotate(catalog, cut + name.first(64), 2);
    annotate(catalog, "x.iso/other", 3);
    write(now);
    ASSERT_EQ(bench.update(catalog).result, 0);
    const QString whole = "x.iso/" + folder + '/';
    EXPECT_THAT(pathsOf(catalog), UnorderedElementsAre("x.iso/", whole, whole + name, "x.iso/other"));
    EXPECT_EQ(annotation(catalog, whole), 1);
    EXPECT_EQ(annotation(catalog, whole + name), 2);
    EXPECT_EQ(annotation(catalog, "x.iso/other"), 3);
    EXPECT_FALSE(thumbnailAt(catalog, whole + name).isEmpty());
}

TEST_F(Archives, ToolsNeverChangeOneToEditAMember)
{
    const ModelServices services;
    bench.write("x.zip", zipOf({{"m", "1"}}));
    bench.write("x.img", fatOf({{"m", "1"}}));
    const CatalogRef catalog = bench.catalog(request());
    ItemList members;
    for (const char *path : {"x.zip/m", "x.img/m"})
        members << VextalItem::itemWithCatItem(catalog->id(), recordAt(catalog, path).id);
    QStringList handedOut;
    // The job wants to change files, and a member has no file of its own that could be changed. So
    // the function must never be called, and the run reports failure.
    EXPECT_FALSE(runOnItems(members, {Text::Stop, Text::Stop, ItemJob::Files::Changed, ItemJob::Thread::Main},
        [&](const VextalItem &, const QString &path) { return handedOut << path, Result::Ok; }));
    EXPECT_THAT(handedOut, IsEmpty());
    for (const ItemRef &member : members)
        EXPECT_EQ(dbSetCatalogItemName(catalog->id(), member->itemSubID(), "other", true), 0);
    EXPECT_THAT(QDir(bench.path()).entryList(QDir::Files), ElementsAre("x.img", "x.zip"));
    EXPECT_THAT(pathsOf(catalog), ElementsAre("x.img/", "x.img/other", "x.zip/", "x.zip/other"));
}
}
