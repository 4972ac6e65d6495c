/*
 * Updates catalogs of real folders and checks what they keep, read again, ask or refuse. A typical
 * test writes files with the workbench, catalogs them, gives entries labels and comments with
 * annotate(), changes the disk and updates. It then looks the entries up by their new paths with
 * annotation(), fieldAt() or thumbnailAt(). An update with false as its second argument may ask
 * people; the bench answers with a chosen button and collects the alerts. Otherwise it has to
 * decide alone, and it reports a result where people would have been asked. Some tests need dates
 * of birth, attributes or mounts and skip themselves without them.
 */
#include "workbench/workbench.h"

#include "catalog/changes/itemchange.h"
#include "catalog/contents/itemvalues.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itemedits.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogactions.h"
#include "catalog/library/catalogadding.h"
#include "catalog/library/catalogdata.h"
#include "catalog/media/mediainfo.h"
#include "catalog/storage/catalogstorage.h"
#include "cataloging/cataloging.texts.h"
#include "cataloging/folders/folders.texts.h"
#include "cataloging/modelservices.h"
#include "cataloging/request/questions.h"
#include "cataloging/volumes/mountcache.h"
#include "cataloging/volumes/reconnecting.h"
#include "cataloging/workbench/answeredquestions.h"
#include "cataloging/workbench/keptupdaterlog.h"
#include "core/feedback/resulttext.h"
#include "core/preferences/preferences.h"
#include "platform/files/attributes.h"
#include "support/chosenfolder.h"
#include "support/mediafiles.h"
#include "support/pictures.h"
#include "support/privatemounts.h"
#include "timezone.h"

#include <QCoreApplication>
#include <QDirIterator>
#include <QRandomGenerator>
#include <QRegularExpression>
#include <filesystem>
#include <gmock/gmock.h>
#include <sys/mount.h>
#include <unistd.h>

namespace {
// The smallest XMP file that has a rating. Ratings of one digit give files of the same length, so
// the size doesn't tell that a rating has changed.
QByteArray sidecar(int rating)
{
    return R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">)"
           R"(<rdf:Description xmlns:xmp="http://ns.adobe.com/xap/1.0/" xmp:Rating=")"
        + QByteArray::number(rating) + R"("/></rdf:RDF></x:xmpmeta>)";
}

// Identifies the file itself and not its path. If an update replaced the catalog's file with a
// newly written one, the two identities would differ.
platform::FileId fileOf(const CatalogRef &catalog)
{
    platform::FileId file;
    platform::fileId(catalog->path().toUtf8(), &file);
    return file;
}
}

TEST(Update, OpensAndChangesNothingIfNoFileHasChanged)
{
    Workbench bench;
    // Files without a known suffix are examined too, so the photo named "no suffix" gets its
    // thumbnail.
    bench.prefer("catalogOnlyKnownSuffixes", false);
    bench.writePhoto("a/photo.jpg");
    bench.write("a/photo.xmp", sidecar(3));
    bench.writePhoto("a/other.jpg");
    bench.write("a/other.jpg.XMP", sidecar(4));
    bench.writePhoto("no suffix");
    bench.write("b/picture.png", savedAs(quarteredPicture(20, 20), "png"));
    catSettingsBlock request = bench.request();
    request.fileCheck = true;
    const CatalogRef catalog = bench.catalog(request);
    annotate(catalog, "a/photo.jpg", 2);
    annotate(catalog, "b/", 3);
    // Without this the labels and comments would still be waiting to be saved, and the update
    // would have a reason to write.
    ASSERT_EQ(lsSaveCatalogs(), 0);
    ASSERT_FALSE(thumbnailAt(catalog, "no suffix").isEmpty());
    const QByteArray before = description(catalog);
    const platform::FileId file = fileOf(catalog);

    // These two are read again, because their names don't tell what they are and there was no value in them.
    EXPECT_EQ(openedByUpdate(bench, catalog), QStringList({"other.jpg.XMP", "photo.xmp"}));
    // Files with unknown names aren't examined from here on, so the last update opens not even the
    // two sidecars.
    bench.prefer("catalogOnlyKnownSuffixes", true);
    EXPECT_EQ(description(catalog), before);
    EXPECT_TRUE(fileOf(catalog).sameFile(file)); // no thumbnail was copied
    // Reads the database again, so the rest is about what was saved and not about what was in
    // memory.
    bench.database.open();
    const CatalogRef saved = CatalogList::singleton().all().front();
    EXPECT_EQ(description(saved), before);
    EXPECT_EQ(openedByUpdate(bench, saved), QStringList());
}

// Scripts, albums and others go by them.
class KeptIDs : public testing::TestWithParam<bool> { };

TEST_P(KeptIDs, AreThoseOfTheSameFiles)
{
    Workbench bench;
    bench.write("b/edited.txt", "old");
    bench.write("b/moved.txt", "1");
    bench.write("c/moved back.txt", "22");
    bench.write("c/linked.txt", "666666");
    bench.write("renamed.txt", "333");
    bench.writePhoto("swapped 1.jpg", 70);
    bench.writePhoto("swapped 2.jpg", 80);
    bench.writePhoto("rated.jpg", 90);
    bench.writePhoto("c/replaced.jpg", 50);
    bench.write("z.txt", "4444");
    const CatalogRef catalog = bench.catalog();
    if (GetParam()) // so that the update compares both versions to find it
        annotate(catalog, "z.txt", 1);
    // Looks the entry up when it is called, so the same path can give different IDs before and
    // after an update.
    const auto idOf = [&](const char *path) { return recordAt(catalog, path).id; };
    const auto all = [&] {
        QSet<quint32> ids;
        for (const QString &path : pathsOf(catalog))
            ids << recordAt(catalog, path).id;
        return ids;
    };
    const QSet<quint32> before = all();
    // Pairs of the path before and the path after. The IDs are collected now, because the old
    // paths are gone or belong to other files later.
    const std::pair<const char *, const char *> same[] = {{"b/", "b/"}, {"b/edited.txt", "b/edited.txt"},
        {"c/moved back.txt", "b/moved back.txt"}, {"c/linked.txt", "c/linked.txt"}, {"renamed.txt", "a.txt"},
        {"swapped 1.jpg", "swapped 2.jpg"}, {"swapped 2.jpg", "swapped 1.jpg"}, {"rated.jpg", "rated.jpg"}};
    std::vector<quint32> ids;
    for (const auto &[was, is] : same)
        ids.push_back(idOf(was));

    bench.write("a new one.txt");
    bench.write("b/edited.txt", "newer");
    bench.move("b/moved.txt", "d/moved.txt");
    bench.move("c/moved back.txt", "b/moved back.txt");
    // Both names now lead to one file on the disk. The name that was there before keeps the ID,
    // and the additional one gets a new ID.
    ASSERT_EQ(::link(qPrintable(bench.path("c/linked.txt")), qPrintable(bench.path("b/linked.txt"))), 0);
    bench.move("renamed.txt", "a.txt");
    // The two photos change places by way of a third name. IDs have to follow the photos and not
    // the names.
    bench.move("swapped 1.jpg", "3.jpg");
    bench.move("swapped 2.jpg", "swapped 1.jpg");
    bench.move("3.jpg", "swapped 2.jpg");
    QFile::remove(bench.path("z.txt"));
    // Somebody copied the photo over another one and then gave it stars.
    const QByteArray photo = contentOf(bench.path("rated.jpg"));
    QFile::remove(bench.path("c/replaced.jpg"));
    // This file is now identical to the old rated.jpg, while rated.jpg itself has grown. Its ID
    // must nevertheless stay at its path and not move to the copy.
    bench.write("c/replaced.jpg", photo);
    bench.write("rated.jpg", photo + "stars");
    ASSERT_EQ(bench.update(catalog).result, 0);
    for (size_t i = 0; i < ids.size(); ++i)
        EXPECT_EQ(idOf(same[i].second), ids[i]) << same[i].second;
    for (const char *path :
        {"a new one.txt", "b/linked.txt", "d/", "d/moved.txt"}) // folders come before their contents
        EXPECT_FALSE(before.contains(idOf(path))) << path;

    // The highest ID isn't used again, even after a restart.
    const QSet<quint32> now = all();
    // Both files got their IDs in the first update. With their entries gone, taking the highest
    // remaining ID plus one could give an old ID to another.txt.
    QFile::remove(bench.path("a new one.txt"));
    QFile::remove(bench.path("d/moved.txt"));
    ASSERT_EQ(bench.update(catalog).result, 0);
    bench.database.open();
    const CatalogRef reopened = CatalogList::singleton().all().front();
    bench.write("another.txt");
    ASSERT_EQ(bench.update(reopened).result, 0);
    EXPECT_FALSE((before + now).contains(recordAt(reopened, "another.txt").id));
}

INSTANTIATE_TEST_SUITE_P(Update, KeptIDs, testing::Bool());

// Old catalogs can have such values. If one came back after its comment was deleted, people would be puzzled.
TEST(Update, KeepsOnlyTheFirstOfSeveralComments)
{
    Workbench bench;
    bench.write("a.txt");
    bench.write("b.txt");
    const CatalogRef catalog = bench.catalog();
    annotate(catalog, "b.txt", 2);
    const quint32 item = recordAt(catalog, "b.txt").id;
    // Adds a second comment to the same item directly in its fields, behind the one that
    // annotate() wrote.
    const auto addAnother = [=](Catalog::Edit &edit) {
        return memAddFlexDataAtEnd(edit.data.fields, item, ItemField::Comment, 3, "old");
    };
    ASSERT_EQ(catalog->edit(addAnother), 0);

    // A missing file gives the update a reason to write the catalog anew. Entry b.txt moves up by
    // that but must keep its ID.
    QFile::remove(bench.path("a.txt"));
    ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(annotation(catalog, "b.txt"), 2);
    EXPECT_EQ(recordAt(catalog, "b.txt").id, item);
    // After the only visible comment is deleted, the second one must not appear in its place.
    ASSERT_EQ(dbSetCatalogItemComment(catalog->id(), item, {}), 0);
    EXPECT_EQ(fieldAt(catalog, "b.txt", ItemField::Comment), "");
}

TEST(Update, ReadsFilesThatHaveChangedOrWhoseSidecarHas)
{
    Workbench bench;
    for (const char *name : {"edited", "gains", "loses", "moved", "rated", "same", "touched"})
        bench.writePhoto(name + QString(".jpg"));
    bench.write("loses.xmp", sidecar(1));
    bench.write("rated.jpg.xmp", sidecar(1));
    bench.write("gone.txt");
    const CatalogRef catalog = bench.catalog();
    const QByteArray thumbnail = thumbnailAt(catalog, "same.jpg");
    const QByteArray rating = fieldAt(catalog, "rated.jpg", ItemField::Iptc);

    bench.writePhoto("edited.jpg", 100);
    bench.write("gains.xmp", sidecar(2));
    bench.write("rated.jpg.xmp", sidecar(5));
    // The sidecars for the ratings 1 and 5 are equally long, so the date, which is 100 seconds
    // later, is what shows the change.
    bench.setModified("rated.jpg.xmp", 1'600'000'100);
    bench.setModified("touched.jpg", 1'600'003'600); // by an hour, but the time zone is the same
    bench.move("moved.jpg", "folder/moved.jpg");
    QFile::remove(bench.path("loses.xmp"));
    QFile::remove(bench.path("gone.txt"));
    // The sidecars are left out of the comparison. moved.jpg and same.jpg are missing from the
    // list, because neither their size nor their date has changed.
    EXPECT_EQ(openedByUpdate(bench, catalog).filter(QRegularExpression("jpg$")),
        QStringList({"edited.jpg", "gains.jpg", "loses.jpg", "rated.jpg", "touched.jpg"}));
    EXPECT_EQ(QImage::fromData(thumbnailAt(catalog, "edited.jpg")).width(), 100);
    EXPECT_EQ(thumbnailAt(catalog, "same.jpg"), thumbnail);
    // The photo wasn't opened, so its thumbnail must have come from the old entry.
    EXPECT_EQ(thumbnailAt(catalog, "folder/moved.jpg"), thumbnail);
    EXPECT_NE(fieldAt(catalog, "rated.jpg", ItemField::Iptc), rating);
    EXPECT_FALSE(pathsOf(catalog).contains("gone.txt"));
}

// Many programs leave room for new tags, so that a song keeps its size.
TEST(Update, ReadsSongsAgainThatChangedInTheMinuteOfTheLastOne)
{
    Workbench bench;
    const QString sound = "-f lavfi -i sine=d=1 -metadata title=";
    madeByFfmpeg(bench.path("song.mp3"), sound + "Old");
    madeByFfmpeg(bench.path("same.mp3"), sound + "Same");
    bench.setModified("same.mp3", 1'600'000'000);
    const CatalogRef catalog = bench.catalog();
    qint64 now = 0;
    // Tells whether the catalog was updated in the same minute in which the song was changed. Both
    // times are converted to the format of the entries before they are compared.
    const auto isMinuteOfUpdate = [&] {
        return convMacTime2TamblorTime(CatalogSnapshot(catalog->id()).block().mCatalogUpdated)
            == convDarwinTimeToTamblorTime(now);
    };
    // The first round always runs, since now is 0. Another one is needed if a minute began between
    // setting the date and the end of the update.
    while (!isMinuteOfUpdate()) {
        now = QDateTime::currentSecsSinceEpoch();
        bench.setModified("song.mp3", now);
        ASSERT_EQ(bench.update(catalog).result, 0);
    }
    // "Old" and "New" are equally long and the date is set back to the same second. That the date
    // lies in the minute of the last update is the one sign that the song may have changed after
    // it was read.
    madeByFfmpeg(bench.path("song.mp3"), sound + "New");
    bench.setModified("song.mp3", now);
    EXPECT_EQ(openedByUpdate(bench, catalog), QStringList("song.mp3"));
    EXPECT_TRUE(fieldAt(catalog, "song.mp3", ItemField::Id3).contains("New"));
}

TEST(Update, ReadsVideosWithoutMediaInformationOrWithANewSidecar)
{
    Workbench bench;
    QFile film(madeByFfmpeg(bench.path("same.mkv"), "-f lavfi -i testsrc=s=64x48:d=2 -c:v mpeg4"));
    ASSERT_TRUE(film.open(QFile::ReadOnly));
    const QByteArray bytes = film.readAll();
    const QStringList films = {"clip.mts", "old.3gp", "rated.mpv", "same.mkv", "tagged.dv"};
    // The same film is stored under several suffixes. old.3gp gets as many bytes of rubbish, so at
    // first there is no media information for it.
    for (const QString &name : films)
        bench.write(name, name == "old.3gp" ? QByteArray(bytes.size(), 'x') : bytes);
    const CatalogRef catalog = bench.catalog();
    EXPECT_TRUE(fieldAt(catalog, "old.3gp", ItemField::MediaInfo).isEmpty());
    EXPECT_EQ(QImage::fromData(thumbnailAt(catalog, "same.mkv")).size(), QSize(64, 48));

    bench.write("old.3gp", bytes); // same size and date as before
    bench.write("rated.xmp", sidecar(2));
    // The sidecars are named in three ways: rated.xmp, tagged.vtag and clipM01.XML for clip.mts.
    // Each of them must lead to its film, while same.mkv has none and stays closed.
    bench.write("tagged.vtag", R"({"description": "A test card"})");
    bench.write("clipM01.XML", "<a/>");
    EXPECT_EQ(openedByUpdate(bench, catalog).filter(QRegularExpression("mts|3gp|mpv|mkv|dv")),
        QStringList({"clip.mts", "old.3gp", "rated.mpv", "tagged.dv"}));
    // The film lasts 2 seconds with 25 frames per second. Its size is packed into one number with
    // the width above the height: 64 * 65536 + 48 = 4194352.
    EXPECT_EQ(fieldAt(catalog, "old.3gp", ItemField::MediaInfo),
        (tmMediaInfo{MediaType::Mobile3gp, 2, 64 << 16 | 48, 25, qbswap(fileCode("mp4v"))}.encode()));
    EXPECT_FALSE(thumbnailAt(catalog, "same.mkv").isEmpty());
    EXPECT_TRUE(fieldAt(catalog, "tagged.dv", ItemField::Details).contains("A test card"));
}

TEST(Update, ANewTimeZoneDoesNotChangeFiles)
{
    Workbench bench;
    bench.writePhoto("summer.jpg");
    bench.write("summer.xmp", sidecar(1));
    bench.writePhoto("winter.jpg");
    // This date lies in January 2021 and that of the other photos in September 2020, so one photo
    // falls into winter time and the others into summer time.
    bench.setModified("winter.jpg", 1'610'000'000);
    bench.writePhoto("moved.jpg");
    std::optional<TimeZone> zone("CET-1CEST,M3.5.0,M10.5.0/3");
    const CatalogRef catalog = bench.catalog();
    annotate(catalog, "moved.jpg", 4);
    bench.move("moved.jpg", "folder/moved.jpg");
    // emplace() destroys the old zone first, which restores the original one, and then sets the
    // new one. Local times move by 3:45 hours in summer and by 4:45 in winter, so no single
    // difference explains both photos.
    zone.emplace("NPT-5:45");
    EXPECT_EQ(openedByUpdate(bench, catalog), QStringList());
    EXPECT_EQ(annotation(catalog, "folder/moved.jpg"), 4);
    // The entry has to contain the date as it reads in the new time zone, although the file wasn't
    // opened.
    EXPECT_EQ(recordAt(catalog, "winter.jpg").modified, convDarwinTimeToTamblorTime(1'610'000'000));
}

// After a trip, nearly every recording has the date that the next one had. Only the last one tells why.
TEST(Update, ANewTimeZoneDoesNotChangeRecordingsMadeAnHourApart)
{
    constexpr int count =
        251; // more than the sample that tells the time zone, which doesn't have the last one
    Workbench bench;
    std::optional<TimeZone> zone("UTC");
    for (int number = 0; number < count; ++number) {
        // Three digits keep the names in the order of their dates.
        const QString name = QString::asprintf("%03d.jpg", number);
        bench.writePhoto(name);
        bench.setModified(name, 1'600'000'000 + number * 3600);
    }
    const CatalogRef catalog = bench.catalog();
    // Clocks are now one hour ahead. Recording 5 seems to have the date that recording 6 had, and
    // so on up to the last one, whose date no recording had before.
    zone.emplace("CET-1");
    EXPECT_EQ(openedByUpdate(bench, catalog), QStringList());
}

TEST(Update, RecognizesFilesByTheirStoredCreationDate)
{
    Workbench bench;
    const QDateTime day(QDate(1987, 5, 4), QTime(3, 2));
    bench.writePhoto("a/photo.jpg");
    // The date is stored in an attribute of the file, which not every file system offers.
    if (feSetFileCreationDate(bench.path("a/photo.jpg"), day) != 0)
        GTEST_SKIP() << "no attributes here";
    ASSERT_EQ(feSetFileCreationDate(bench.path("a"), day), 0);
    const CatalogRef catalog = bench.catalog();
    EXPECT_EQ(recordAt(catalog, "a/photo.jpg").created, convCFDateRefToTamblorTime(day));
    EXPECT_EQ(recordAt(catalog, "a/").created, convCFDateRefToTamblorTime(day));
    annotate(catalog, "a/photo.jpg", 2);
    // The photo changes its folder, and the dates and size have to be enough to recognize it
    // without opening it.
    bench.move("a/photo.jpg", "b/photo.jpg");
    EXPECT_EQ(openedByUpdate(bench, catalog), QStringList());
    EXPECT_EQ(annotation(catalog, "b/photo.jpg"), 2);
}

TEST(Update, LabelsAndCommentsStayWithTheirFiles)
{
    // Runs once without and once with data from media files, because the update has less to
    // compare if it doesn't read them.
    for (const bool readsMedia : {false, true}) {
        Workbench bench;
        // Copies that keep their dates differ only in their places.
        for (const char *folder : {"first", "second", "third", "fourth"}) {
            bench.writePhoto(folder + QString("/Photos/copy.jpg"));
            bench.write(folder + QString("/Photos/edited.txt"));
        }
        // A slash at the end makes an empty folder, which has no contents by which it could be
        // recognized.
        bench.write("empty/void/");
        // The name is written as e with a separate accent. Later the file is renamed to the single
        // character é, which looks the same but has other bytes.
        bench.write("lonely/" + QString::fromUtf8("e\xCC\x81.txt"));
        catSettingsBlock request = bench.request();
        request.photoMeta = request.videoMeta = request.audioMeta = readsMedia;
        const CatalogRef catalog = bench.catalog(request);
        // Path before the changes and path after them. The place in this list gives the label, so
        // a label at the wrong file shows whose it was.
        const std::pair<QString, QString> journeys[] = {
            {"first/Photos/copy.jpg", "first/Photos/copy.jpg"},
            {"first/Photos/edited.txt", "first/Photos/edited.txt"},
            {"second/Photos/", "second/Photos/"},
            {"second/Photos/copy.jpg", "elsewhere/copy.jpg"},
            {"third/", "renamed/"},
            {"third/Photos/", "renamed/Photos/"},
            {"third/Photos/copy.jpg", "renamed/Photos/copy.jpg"},
            {"third/Photos/edited.txt", "renamed/Photos/edited.txt"},
            {"empty/void/", "empty/still void/"},
            {"lonely/", "fourth/company/"},
            {"lonely/" + QString::fromUtf8("e\xCC\x81.txt"), "fourth/company/é.txt"},
        };
        int label = 0;
        for (const auto &[before, after] : journeys)
            annotate(catalog, before, ++label);
        // The tag is set in the catalog alone and not at the file, so reading the file again can't
        // bring it back.
        const quint32 tagged = recordAt(catalog, "first/Photos/edited.txt").id;
        ASSERT_EQ(dbSetCatItemString(catalog->id(), tagged, ItemString::FinderTags, "red"), 0);

        bench.write("first/Photos/edited.txt", "longer");
        bench.move("second/Photos/copy.jpg", "elsewhere/copy.jpg");
        bench.move("third", "renamed");
        // This file has a new folder and a new size, so that its place inside the renamed folder
        // is the best hint.
        bench.write("renamed/Photos/edited.txt", "longer");
        bench.move("empty/void", "empty/still void");
        bench.move("lonely/" + QString::fromUtf8("e\xCC\x81.txt"), "lonely/é.txt");
        bench.move("lonely", "fourth/company");
        bench.write("new/Photos/new.txt");
        bench.setModified("new/Photos", 1'700'000'000);
        ASSERT_EQ(bench.update(catalog).result, 0);
        label = 0;
        for (const auto &[before, after] : journeys)
            EXPECT_EQ(annotation(catalog, after), ++label) << qPrintable(after);
        EXPECT_EQ(fieldAt(catalog, "first/Photos/edited.txt", ItemField::FinderTags), "red")
            << "the update doesn't ask files for theirs";
        // The files in "fourth" equal those whose labels moved, but nobody labeled them. They and
        // new folders must not inherit anything.
        for (const char *plain : {"fourth/Photos/copy.jpg", "fourth/Photos/", "elsewhere/", "new/Photos/"})
            EXPECT_EQ(annotation(catalog, plain), 0) << plain;
    }
}

TEST(Update, CommentsFollowRenamedFiles)
{
    Workbench bench;
    // The content is the name in hexadecimal digits, so the two bursts have 20 bytes each, with
    // different content.
    for (const char *name : {"IMG_1.txt", "burst1.raw", "burst2.raw", "gone.txt"})
        bench.write(name, QByteArray(name).toHex());
    const CatalogRef catalog = bench.catalog();
    if (recordAt(catalog, "IMG_1.txt").created == 0)
        GTEST_SKIP() << "files have no date of birth here";
    // Entries store dates to the minute. The test wants the two bursts to have equal dates, which
    // fails if a minute ended between them.
    if (recordAt(catalog, "burst1.raw").created != recordAt(catalog, "burst2.raw").created)
        GTEST_SKIP() << "a minute began between the two";
    // One label for all of them: either burst may be matched with either of the old entries, and
    // the result is the same.
    for (const char *name : {"IMG_1.txt", "burst1.raw", "burst2.raw", "gone.txt"})
        annotate(catalog, name, 3);
    bench.move("IMG_1.txt", "Lake.txt");
    bench.move("burst1.raw", "first.raw");
    bench.move("burst2.raw", "second.raw");
    QFile::remove(bench.path("gone.txt"));
    bench.write("new.txt", "another");
    ASSERT_EQ(bench.update(catalog).result, 0);
    for (const char *name : {"Lake.txt", "first.raw", "second.raw"})
        EXPECT_EQ(annotation(catalog, name), 3) << name;
    EXPECT_EQ(annotation(catalog, "new.txt"), 0);
}

TEST(Update, CommentsFollowRenamedPackagesAndLongerImageSequences)
{
    Workbench bench;
    // Ten minutes ago, so these dates differ from those of files that are written during the test.
    const qint64 date = QDateTime::currentSecsSinceEpoch() - 10 * 60;
    // Both packages were created at the same time, but the second one was changed a minute later.
    // That difference tells them apart after both were renamed.
    for (const auto &[package, changed] : {std::pair("Family.pages", date), {"Work.pages", date + 60}}) {
        bench.write(package + QString("/text"));
        bench.setModified(package, changed);
        // The date is given in nanoseconds here, hence the factor.
        ASSERT_EQ(platform::storeCreationDate(bench.path(package).toUtf8(), date * 1'000'000'000), 0);
    }
    for (int frame = 1; frame <= 8; ++frame)
        bench.write(QString("shot%1.dpx").arg(frame));
    catSettingsBlock request = bench.request();
    request.detectFileSequences = request.ignorePackageContents = true;
    const CatalogRef catalog = bench.catalog(request);
    annotate(catalog, "Family.pages/", 1);
    annotate(catalog, "Work.pages/", 2);
    // The name of a sequence contains its first and last frame and their number. A ninth frame
    // changes it to 1...9 (9), so the update has to see the longer sequence as the same entry.
    annotate(catalog, "shot[1...8 (8)].dpx.sequence", 3);
    bench.move("Family.pages", "Aunt May.pages");
    bench.move("Work.pages", "Office.pages");
    bench.write("shot9.dpx");
    ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(annotation(catalog, "Aunt May.pages/"), 1);
    EXPECT_EQ(annotation(catalog, "Office.pages/"), 2);
    EXPECT_EQ(annotation(catalog, "shot[1...9 (9)].dpx.sequence"), 3);
}

TEST(Update, CommentsFollowFilesWhoseFolderIsGone)
{
    Workbench bench;
    for (const char *name : {"trip/day/lake.txt", "trip/day/plain.txt", "album/other.txt"})
        bench.write(name, QByteArray(name).toHex());
    const CatalogRef catalog = bench.catalog();
    if (recordAt(catalog, "trip/day/lake.txt").created == 0)
        GTEST_SKIP() << "files have no date of birth here";
    annotate(catalog, "trip/day/lake.txt", 3);
    annotate(catalog, "trip/day/plain.txt", 4);
    bench.move("trip/day/lake.txt", "album/lake.txt");
    bench.move("trip/day/plain.txt", "album/renamed.txt");
    // Only the inner folder disappears, while "trip" stays. So a whole folder is missing, yet its
    // files are still on the disk.
    ASSERT_TRUE(QDir().rmdir(bench.path("trip/day")));
    ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(annotation(catalog, "album/lake.txt"), 3);
    // This file changed both its folder and its name, so neither can lead to the old entry.
    EXPECT_EQ(annotation(catalog, "album/renamed.txt"), 4);
    EXPECT_EQ(annotation(catalog, "album/other.txt"), 0);
}

TEST(Update, CommentsFollowFilesThatExchangedTheirNames)
{
    Workbench bench;
    // The repetitions make the sizes differ. "1" to "3" give 1 to 3 copies of the name, and "a"
    // gives 97 - 48 = 49 copies, which is 245 bytes, while b.txt has 250.
    for (const char *name : {"1.txt", "2.txt", "3.txt", "a.txt", "b.txt", "saved.txt"})
        bench.write(name, QByteArray(name).repeated(name[0] - '0'));
    const CatalogRef catalog = bench.catalog();
    if (recordAt(catalog, "1.txt").created == 0)
        GTEST_SKIP() << "files have no date of birth here";
    for (int label = 0; const char *name : {"1.txt", "2.txt", "3.txt", "a.txt", "b.txt", "saved.txt"})
        annotate(catalog, name, ++label);
    bench.move("a.txt", "c.txt");
    bench.move("b.txt", "a.txt");
    bench.move("c.txt", "b.txt");
    // Starts with the highest number, because each name must be free before the next file takes
    // it.
    for (const auto &[from, to] : {std::pair("3.txt", "4.txt"), {"2.txt", "3.txt"}, {"1.txt", "2.txt"}})
        bench.move(from, to);
    bench.move("saved.txt", "saved.bak"); // as editors do
    // The old content is now in saved.bak, but people mean saved.txt when they think of their
    // file. The label has to stay with the name here, in contrast to the files above.
    bench.write("saved.txt", "longer than before");
    ASSERT_EQ(bench.update(catalog).result, 0);
    const std::pair<const char *, int> expected[] = {
        {"2.txt", 1}, {"3.txt", 2}, {"4.txt", 3}, {"b.txt", 4}, {"a.txt", 5}, {"saved.txt", 6}};
    for (const auto &[name, label] : expected)
        EXPECT_EQ(annotation(catalog, name), label) << name;
}

TEST(Update, CommentsOfADeletedFileDoNotGoToTheFileThatTookItsName)
{
    Workbench bench;
    for (const char *name : {"1.txt", "2.txt", "3.txt"})
        bench.write(name, QByteArray(name).repeated(name[0] - '0'));
    const CatalogRef catalog = bench.catalog();
    if (recordAt(catalog, "1.txt").created == 0)
        GTEST_SKIP() << "files have no date of birth here";
    annotate(catalog, "1.txt", 1);
    // This file gets a label but no comment. If the comment of the deleted 1.txt stayed at the
    // name, it would show up next to label 2.
    ASSERT_EQ(dbSetCatalogItemLabel(catalog->id(), recordAt(catalog, "2.txt").id, 2), 0);
    annotate(catalog, "3.txt", 3);
    QFile::remove(bench.path("1.txt"));
    bench.move("2.txt", "1.txt");
    bench.move("3.txt", "2.txt");
    ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(labelAt(catalog, "1.txt"), 2u);
    EXPECT_EQ(fieldAt(catalog, "1.txt", ItemField::Comment), "");
    EXPECT_EQ(annotation(catalog, "2.txt"), 3);
}

// Comments and tags are also stored with the files. The file manager may have written others there.
TEST(Update, TextsInFilesThatCannotBeRecognizedStayInTheCatalog)
{
    // The first round doesn't read comments and tags of files into the catalog, the second one
    // does. What belongs to the missing files must be found in both.
    for (const bool showsAll : {false, true}) {
        Workbench bench;
        int number = 0;
        // Makes another picture with each call and returns the tags for it. The number also sets
        // the exposure time, 1/10, 1/20 and so on, so the shots differ in more than their dates.
        const auto shot = [&](const QString &name, const char *date) {
            bench.write(name, savedAs(variedPicture(++number), "jpg"));
            return FileWithTags{bench.path(name),
                {QString("-EXIF:DateTimeOriginal=2019:07:10 ") + date,
                    "-EXIF:ExposureTime=1/" + QString::number(10 * number)}};
        };
        bench.write("letter.txt");
        bench.write("empty.txt", "");
        setTags(
            {shot("deleted.jpg", "10:00:00"), shot("edited.jpg", "10:00:01"), shot("large.jpg", "10:00:02")});
        catSettingsBlock request = bench.request();
        request.finderComments = request.finderTags = showsAll;
        const CatalogRef catalog = bench.catalog(request);
        // The labels are 1 for the letter, 2 to 4 for the photos and 5 for the empty file.
        // annotate() writes a comment with the same number.
        for (int label = 0;
             const char *name : {"letter.txt", "deleted.jpg", "edited.jpg", "large.jpg", "empty.txt"})
            annotate(catalog, name, ++label);
        const quint32 letter = recordAt(catalog, "letter.txt").id;
        ASSERT_EQ(dbSetCatItemString(catalog->id(), letter, ItemString::FinderTags, "home\rbank"), 0);

        bench.write("bank.txt", "longer");
        QFile::remove(bench.path("letter.txt"));
        bench.write("small.jpg", savedAs(variedPicture(9), "jpg")); // and without a capture date
        QFile::remove(bench.path("large.jpg"));
        bench.move("edited.jpg", "renamed.jpg");
        bench.move("empty.txt", "done.txt");
        // deleted.jpg is now another photo, taken an hour later, while renamed.jpg is the old one
        // with a rating added.
        setTags({shot("deleted.jpg", "11:00:00"), {bench.path("renamed.jpg"), {"-XMP:Rating=5"}}});
        bench.write("new.txt", "from elsewhere");
        // What the file manager finds at the files. The first three have the comment of a file
        // that is missing now, which is the sign by which the update can recognize them.
        const std::pair<const char *, const char *> comments[] = {{"bank.txt", "über 1"},
            {"small.jpg", "über 4"}, {"done.txt", "über 5"}, {"deleted.jpg", "new"},
            {"renamed.jpg", "über 1"}, {"new.txt", "new"}};
        for (const auto &[name, comment] : comments) {
            if (feWriteFinderComment(bench.path(name), comment, false) != 0)
                GTEST_SKIP() << "no attributes here";
        }
        ASSERT_EQ(feWriteItemTags(bench.path("bank.txt"), "home\rbank"), 0);
        ASSERT_EQ(bench.update(catalog).result, 0);
        EXPECT_EQ(annotation(catalog, "bank.txt"), 1) << "only the missing letter had this comment";
        EXPECT_EQ(annotation(catalog, "small.jpg"), 4) << "only the missing photo had this comment";
        EXPECT_EQ(annotation(catalog, "done.txt"), 5) << "all empty files are alike, but not their comments";
        EXPECT_EQ(fieldAt(catalog, "bank.txt", ItemField::FinderTags), "home\rbank");
        // The photo is recognized by itself, so the comment in the catalog wins over the one at
        // the file, even though the latter is that of the letter.
        EXPECT_EQ(annotation(catalog, "renamed.jpg"), 3) << "people wrote this while the disk was away";
        for (const char *name : {"new.txt", "deleted.jpg"}) // which is another photo now
            EXPECT_EQ(fieldAt(catalog, name, ItemField::Comment), showsAll ? "new" : "") << name;
    }
}

// Nobody could tell which of them is which.
TEST(Update, AsksBeforeItRemovesRenamedFilesThatLookTheSame)
{
    Workbench bench;
    const QStringList names = {"1.adf", "2.adf", "3.adf", "21.adf", "deleted.adf"};
    // These files look the same to the update, so their names are all it can go by.
    bench.writeAlike(names);
    const CatalogRef catalog = bench.catalog();
    for (int label = 0; const QString &name : names)
        annotate(catalog, name, ++label);
    // No new file has appeared that could be this one, so there is no doubt and nothing to ask,
    // even when people are there.
    QFile::remove(bench.path("deleted.adf"));
    EXPECT_EQ(bench.update(catalog, false).result, 0);
    EXPECT_THAT(bench.alerts, testing::IsEmpty());
    EXPECT_FALSE(pathsOf(catalog).contains("deleted.adf"));

    bench.writeAlike({"Amiga 1.adf", "Games.adf", "Tools.adf"});
    for (const char *name : {"1.adf", "2.adf", "3.adf"})
        QFile::remove(bench.path(name));
    // Three files are missing and three are new. "Amiga 1.adf" still has the number of 1.adf, but
    // Games and Tools could be either of the others.
    EXPECT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(annotation(catalog, "Amiga 1.adf"), 1);
    EXPECT_EQ(annotation(catalog, "21.adf"), 4);
    const auto content = [&] {
        QStringList paths = pathsOf(catalog);
        paths.sort();
        return paths;
    };
    // Without an answer the entries 2.adf and 3.adf stay next to the new ones. After people
    // agreed, only what is on the disk remains.
    const QStringList onDisk = {"21.adf", "Amiga 1.adf", "Games.adf", "Tools.adf"};
    const QStringList all = {"2.adf", "21.adf", "3.adf", "Amiga 1.adf", "Games.adf", "Tools.adf"};
    EXPECT_EQ(content(), all);
    EXPECT_EQ(annotation(catalog, "2.adf"), 2);
    // The first button keeps the doubtful entries and the second one removes them. The question
    // has to come again in the next update, since the first answer didn't settle it.
    bench.answer = AlertAnswer::FirstButton;
    EXPECT_EQ(bench.update(catalog, false).result, 0);
    EXPECT_EQ(content(), all);
    bench.answer = AlertAnswer::SecondButton;
    EXPECT_EQ(bench.update(catalog, false).result, 0);
    EXPECT_EQ(content(), onDisk);
    // One alert for each of the last two updates, and none for the unattended one before them.
    EXPECT_EQ(bench.alerts.size(), 2);
}

TEST(Update, KeepsFoldersThatPeopleMovedToAnotherDisk)
{
    const bool mayMount = hasPrivateMounts();
    Workbench bench;
    const QStringList files = {"2018/lake.txt", "2019/deep/sea.txt", "other.txt"};
    for (const QString &file : files)
        bench.write(file, file.toUtf8());
    const CatalogRef catalog = bench.catalog();
    for (int label = 0; const QString &file : files)
        annotate(catalog, file, ++label);
    const QStringList before = pathsOf(catalog);
    bench.move("2018", "../new disk/2018");
    // The folder was replaced by a link to its new place, as people do when a disk gets full.
    ASSERT_TRUE(QFile::link(bench.path("../new disk/2018"), bench.path("2018")));
    if (mayMount) {
        bench.move("2019", "../new disk/2019");
        // An empty folder serves as the place for another file system. The contents of 2019 now
        // seem to be gone, although the folder still exists.
        bench.write("2019/");
        const QByteArray disk = bench.path("2019").toUtf8();
        ASSERT_EQ(::mount("none", disk, "tmpfs", 0, nullptr), 0);
    }
    for (const bool unattended : {true, false}) {
        EXPECT_EQ(bench.update(catalog, unattended).result, 0);
        // Neither kind of update may remove the entries, or the labels would be lost with them.
        EXPECT_EQ(pathsOf(catalog), before);
        for (int label = 0; const QString &file : files)
            EXPECT_EQ(annotation(catalog, file), ++label);
    }
    // Only the attended update tells people, and only about the link.
    ASSERT_EQ(bench.alerts.size(), 1);
    EXPECT_TRUE(bench.alerts[0].information.contains("2018"));
    if (mayMount)
        ::umount2(bench.path("2019").toUtf8(), MNT_DETACH);
}

TEST(Update, CommentsSurviveIfTheirFolderIsRenamedDuringIt)
{
    Workbench bench;
    bench.write("a/photos/lake.txt");
    bench.write("a/plain/file");
    const CatalogRef catalog = bench.catalog();
    annotate(catalog, "a/photos/lake.txt", 3);
    // The folder is renamed after its parent was read and before it is read itself, so the update
    // knows a name that no longer exists.
    bench.beforeFolder([&](const QString &folder) {
        if (folder == "a/photos" || folder == "a/plain")
            bench.move(folder, folder + " renamed");
        return 0;
    });
    ASSERT_EQ(bench.update(catalog).result, 0);
    // "a/photos" stays under its old name because something in it has a comment. "a/plain" has
    // nothing to lose and is dropped until the next update.
    EXPECT_EQ(pathsOf(catalog), QStringList({"a/", "a/photos/", "a/photos/lake.txt"}));
    bench.beforeFolder({});
    ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(annotation(catalog, "a/photos renamed/lake.txt"), 3);
    // These are "a/" and the two renamed folders with one file each.
    EXPECT_EQ(pathsOf(catalog).size(), 5);
}

TEST(Update, FilesWhoseNamesLookAlikeKeepTheirOwnLabels)
{
    Workbench bench;
    // Names with bytes that aren't valid UTF-8 can't pass through a QString, so the file is
    // written under a plain name and renamed with the bytes themselves.
    const auto write = [&](const char *name, int size) {
        bench.write("new", QByteArray(size, 'x'));
        ASSERT_EQ(::rename(bench.path("new").toUtf8(), bench.path().toUtf8() + '/' + name), 0);
    };
    write("\xE8", 1);
    write("\xE9", 2);
    const CatalogRef catalog = bench.catalog();
    // Item 2 is the second file. Both names are shown as the same replacement character, so a path
    // couldn't tell which one is meant.
    ASSERT_EQ(dbSetCatalogItemLabel(catalog->id(), 2, 5), 0);
    ::unlink(bench.path().toUtf8() + "/\xE8");
    bench.update(catalog);
    // The first file is gone. If names were compared as they are shown, the remaining one could
    // have been taken for it and lost the label.
    EXPECT_EQ(labelAt(catalog, "\uFFFD"), 5u);
    ::unlink(bench.path().toUtf8() + "/\xE9");
}

TEST(Update, KeepsChangesThatWereMadeOnlyInTheCatalog)
{
    Workbench bench;
    bench.writePhoto("a/IMG_1.jpg", 70);
    bench.writePhoto("a/IMG_2.jpg", 80);
    bench.write("z/");
    const CatalogRef catalog = bench.catalog();
    // The last argument leaves the file on the disk as it is, so from now on the names in the
    // catalog and on the disk differ.
    ASSERT_EQ(dbSetCatalogItemName(catalog->id(), recordAt(catalog, "a/IMG_1.jpg").id, "Lake.jpg", false), 0);
    ASSERT_EQ(dbSetCatalogItemName(catalog->id(), recordAt(catalog, "a/").id, "Album", false), 0);
    ASSERT_EQ(dbMoveCatItemToNewFolder(
                  catalog->id(), recordAt(catalog, "Album/IMG_2.jpg").id, recordAt(catalog, "z/").id),
        0);
    // The photo makes the same move on the disk as before in the catalog, so both agree again and
    // nothing has to be read.
    bench.move("a/IMG_2.jpg", "z/IMG_2.jpg");
    ASSERT_EQ(dbSetCatalogName(catalog->id(), "My disk"), 0);
    EXPECT_EQ(openedByUpdate(bench, catalog), QStringList());
    EXPECT_EQ(catalog->name(), "My disk");
    EXPECT_EQ(pathsOf(catalog), QStringList({"Album/", "Album/Lake.jpg", "z/", "z/IMG_2.jpg"}));
    // The real name is kept beside the chosen one. Without it the update would miss the file and
    // take it for a new one.
    EXPECT_EQ(fieldAt(catalog, "Album/Lake.jpg", ItemField::NameOnDisk), "IMG_1.jpg");
    EXPECT_TRUE(recordAt(catalog, "Album/Lake.jpg").flags & ItemFlag::RenamedInCatalog);
    EXPECT_EQ(QImage::fromData(thumbnailAt(catalog, "Album/Lake.jpg")).width(), 70);
    EXPECT_EQ(QImage::fromData(thumbnailAt(catalog, "z/IMG_2.jpg")).width(), 80);

    annotate(catalog, "z/IMG_2.jpg", 2);
    // Labels now come from the files alone. This file has none, so the label disappears, while the
    // comment isn't affected.
    bench.prefer("useOnlyFinderLabels", true);
    bench.update(catalog);
    EXPECT_EQ(labelAt(catalog, "z/IMG_2.jpg"), 0u);
    EXPECT_EQ(fieldAt(catalog, "z/IMG_2.jpg", ItemField::Comment), "über 2");
}

TEST(Update, ASecondRequestBecomesOneInTheSameFormat)
{
    Workbench bench;
    bench.write("Größe.txt");
    const CatalogRef made = bench.catalog();
    NewCatalog older;
    older.block = made->block();
    // Turns the copy of the block into that of an old catalog, with 32 bits and without the flag
    // that marks UTF-8. The items below get their texts in the encoding of old Macs.
    older.block.mCatalogIs64 = false;
    older.block.mMoreFlags = 0;
    older.fields = made->fields();
    older.fields.remove(CatalogField::Uuid);
    older.data = sampleItems({{"x"}});
    ItemRecord record = *older.data.recordAt(0);
    record.flags = ItemFlag::HasComment;
    memSetItem(older.data.items, 0, &record);
    // In Mac Roman 9A is ö, A7 is ß and 9F is ü. The literals are split, because the e or b that
    // follows would be read as another hexadecimal digit.
    memChangeFlexData(older.data.fields, record.id, ItemField::Name, 9,
        "Gr\x9A\xA7"
        "e.txt");
    memChangeFlexData(older.data.fields, record.id, ItemField::Comment, 4,
        "\x9F"
        "ber");
    // Only the old catalog may be left for the folder, so that the request finds this one.
    killCatalog(made->id(), false);
    quint32 id = 0;
    ASSERT_EQ(lsAddNewCatalog(std::move(older), &id), 0);
    const CatalogRef catalog = CatalogList::singleton().find(id);

    catSettingsBlock request = bench.request();
    request.updateExisting = true;
    ASSERT_EQ(caPBCatalog(request), 0);
    // The first request has only started the update, so a second one for the same catalog has to
    // be turned down.
    EXPECT_EQ(caPBCatalog(request), Result::UpdateRunning);
    const CatalogingOutcome outcome = bench.waitForEnd();
    EXPECT_TRUE(outcome.isUpdate && outcome.result == 0 && outcome.catalog == id);
    // The update keeps the 32 bits of the old format but changes its texts to UTF-8, so "über" can
    // be compared directly below.
    EXPECT_FALSE(catalog->block().mCatalogIs64);
    EXPECT_TRUE(catalog->usesUtf8());
    EXPECT_EQ(fieldAt(catalog, "Größe.txt", ItemField::Comment), "über");
}

TEST(Update, SaysWhyItCannotStart)
{
    Workbench bench;
    bench.write("folder/file");
    const CatalogRef catalog = bench.catalog(bench.request("folder"));
    // There is no catalog with this ID.
    EXPECT_EQ(caDoUpdate(99, true, false), -2);
    bench.move("folder", "elsewhere");
    // The volume is there, but the folder isn't. Unattended, this ends without an alert. With
    // people it ends differently, because they may choose the folder, which they do in the next
    // step.
    EXPECT_EQ(bench.update(catalog).result, -7);
    EXPECT_TRUE(bench.alerts.isEmpty());
    EXPECT_EQ(bench.update(catalog, false).result, -8);
    {
        const Installed<ChosenFolder> chosen(bench.path("elsewhere"));
        EXPECT_EQ(bench.update(catalog, false).result, 0);
    }

    bench.volumes.write("[]");
    const Installed<AnsweredQuestions> people;
    // The comma mounts the volume first and then returns its path, as if somebody had inserted it
    // when asked.
    people->onInsertVolume = [&](quint32) { return bench.mount(), bench.path(); };
    EXPECT_EQ(bench.update(catalog).result, -6);
    EXPECT_EQ(bench.update(catalog, false).result, 0);

    // The lambda returns the 0 after the comma, which means success. The changed type of the
    // volume is enough to refuse the update.
    EXPECT_EQ(
        catalog->editFields([](dbmemCatBlock &block, CatalogFields &) { return block.mVolumeType = 5, 0; }),
        0);
    EXPECT_EQ(bench.update(catalog).result, -4);
    EXPECT_EQ(catalog->editFields([](dbmemCatBlock &block, CatalogFields &) {
        return block.mCatalogStatus = CatalogStatus::Locked, 0;
    }),
        0);
    EXPECT_EQ(bench.update(catalog).result, -3);
}

TEST(Update, EmptiesNoCatalogAfterPeopleChoseTheWrongFolderForIt)
{
    Workbench bench;
    bench.write("folder/file");
    bench.write("other/letter");
    const CatalogRef catalog = bench.catalog(bench.request("folder"));
    bench.move("folder", "elsewhere");
    const Installed<ChosenFolder> chosen(bench.path("other"));
    int warnings = 0;
    // A question that names the wrong folder is the warning about it, and the first button
    // declines. Other questions get the second button and go on.
    const Installed<AlertAnswers> answers([&](const Alert &question) {
        const bool isWarning = question.message.contains(bench.path("other"));
        warnings += isWarning;
        return isWarning ? AlertAnswer::FirstButton : AlertAnswer::SecondButton;
    });
    EXPECT_EQ(bench.update(catalog, false).result, Result::UpdateNotReconnected);
    EXPECT_EQ(warnings, 1);
    // The catalog still has its entry, although "other" contains no such file.
    EXPECT_EQ(fieldAt(catalog, "file", ItemField::Name), "file");

    // The right folder is accepted without a warning, so the count stays at 1.
    chosen->path = bench.path("elsewhere");
    EXPECT_EQ(bench.update(catalog, false).result, 0);
    EXPECT_EQ(warnings, 1);
}

TEST(Update, LosesNothingAfterPeopleMistookABackupForTheVolume)
{
    Workbench bench;
    bench.write("letters/a");
    bench.write("photos/b");
    const CatalogRef catalog = bench.catalog();
    const QStringList everything = pathsOf(catalog);
    // The backup has folders of the same names, but "a" is a folder here and "b" is missing.
    // Updating from it would remove entries.
    bench.volumes.makeFolder("backup/letters/a");
    bench.volumes.makeFolder("backup/photos");
    bench.volumes.write(R"([{"mountPath": "DIR/backup", "name": "Backup", "totalBytes": 64000}])");
    const Installed<AnsweredQuestions> people;
    // People connect the catalog to the backup themselves when they are asked for the volume. The
    // empty path says that they gave no volume as an answer.
    people->onInsertVolume = [&](quint32 wanted) {
        reconnectCatalogToVolume(wanted, bench.volumes.path("backup"));
        return QString();
    };
    // They decline the question that names the backup, so the connection made above must not be
    // used.
    bench.answer = AlertAnswer::FirstButton;
    EXPECT_EQ(bench.update(catalog, false).result, -6);
    ASSERT_FALSE(bench.alerts.isEmpty());
    EXPECT_TRUE(bench.alerts[0].message.contains(bench.volumes.path("backup")));

    bench.mount();
    EXPECT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(pathsOf(catalog), everything);
}

TEST(Update, LetsAllCatalogsOfADiskFollowToTheCopyThatReplacesIt)
{
    for (const bool peopleReconnect : {false, true}) {
        Workbench bench;
        bench.write("photos/a");
        // The disk ID lies in a file, so a copy of the disk has the same one. Only the UUIDs tell
        // the original and its copy apart.
        bench.write(".tavrolind.ulvanor.volinfo.xml", "<disk-id>A</disk-id>");
        bench.mount(R"(, "uuid": "1234-ABCD")");
        const CatalogRef disk = bench.catalog(), folder = bench.catalog(bench.request("photos"));
        // The copy is mounted in place of the original. The catalog can follow in two ways, by
        // hand or by an update with people present, and both must have the same effect on the
        // other catalog.
        bench.mount(R"(, "uuid": "5678-ABCD")");
        if (peopleReconnect)
            reconnectCatalogToVolume(disk->id(), bench.path());
        else
            EXPECT_EQ(bench.update(disk, false).result, 0);
        // People confirmed the copy for this catalog. The one of the folder now finds the same
        // volume but isn't certain yet, so an unattended update couldn't use it.
        EXPECT_TRUE(findVolumeOfCatalog(disk->id()).isCertain);
        EXPECT_EQ(findVolumeOfCatalog(folder->id()).path, bench.path());
        EXPECT_FALSE(findVolumeOfCatalog(folder->id()).isCertain) << "people are asked first";
        bench.mount(R"(, "uuid": "1234-ABCD")");
        EXPECT_TRUE(findVolumeOfCatalog(folder->id()).isCertain) << "the disk can still come back";

        // A backup of the new disk replaces nothing.
        bench.mount(R"(, "uuid": "9ABC-ABCD")");
        // A new catalog is made of the third disk directly, so nobody said that it replaces the
        // second one. The other catalogs must not follow to it, nor this one to the second disk.
        const CatalogRef backup = bench.catalog();
        EXPECT_TRUE(findVolumeOfCatalog(disk->id()).path.isNull());
        EXPECT_TRUE(findVolumeOfCatalog(folder->id()).path.isNull());
        bench.mount(R"(, "uuid": "5678-ABCD")");
        EXPECT_TRUE(findVolumeOfCatalog(backup->id()).path.isNull());
    }
}

// Only the administrator can write to the top level of most internal disks, so these have no disk ID.
TEST(Update, LetsCatalogsFollowToANewInternalDiskUnlessOnlyOneFolderHasMoved)
{
    // In one round the whole disk was replaced, in the other only one folder was moved away. Both
    // begin with a volume whose UUID is unknown.
    for (const bool isNewDisk : {false, true}) {
        SCOPED_TRACE(isNewDisk);
        Workbench bench;
        bench.prefer("noDeviceIDFile", true);
        bench.write("photos/a");
        bench.write("songs/b");
        bench.mount(R"(, "uuid": "1234-ABCD")");
        const CatalogRef photos = bench.catalog(bench.request("photos"));
        const CatalogRef songs = bench.catalog(bench.request("songs"));
        // Lets people choose the folder in the panel, which exists only during this call.
        const auto reconnectPhotos = [&](const QString &folder) {
            const Installed<ChosenFolder> chosen(bench.path(folder));
            soReconnectCatalog(photos->id());
            EXPECT_TRUE(findVolumeOfCatalog(photos->id()).isCertain);
        };
        bench.mount(R"(, "uuid": "5678-ABCD")");
        EXPECT_TRUE(findVolumeOfCatalog(songs->id()).path.isNull()) << "it may be a backup";
        if (isNewDisk) {
            // The folder has the same path on the new disk, which suggests that the whole disk was
            // copied. So the catalog of the songs may follow too, but not with certainty.
            reconnectPhotos("photos");
            EXPECT_EQ(findVolumeOfCatalog(songs->id()).path, bench.path());
            EXPECT_FALSE(findVolumeOfCatalog(songs->id()).isCertain) << "people are asked first";
            bench.mount(R"(, "uuid": "9ABC-ABCD")");
        }
        // This time the folder has another path, so choosing it says something about this folder
        // and nothing about the disk.
        bench.move("photos", "moved");
        reconnectPhotos("moved");
        EXPECT_TRUE(findVolumeOfCatalog(songs->id()).path.isNull());
    }
}

TEST(Update, KeepsAnUnreadableFolderAndUpdatesTheRest)
{
    for (const int error : {EIO, EBADMSG, EUCLEAN}) {
        Workbench bench;
        bench.writePhoto("bad/deep/photo.jpg");
        bench.write("good/file");
        const CatalogRef catalog = bench.catalog();
        annotate(catalog, "bad/deep/photo.jpg", 1);
        const QByteArray thumbnail = thumbnailAt(catalog, "bad/deep/photo.jpg");
        QStringList log;
        const Installed<KeptUpdaterLog> kept(log);
        // The number returned here is what the update gets when it tries to read the folder; 0
        // lets it go on.
        bench.beforeFolder([=](const QString &folder) { return folder == "bad" ? error : 0; });
        bench.write("good/another");
        EXPECT_EQ(bench.update(catalog).result, 0);
        EXPECT_EQ(log.value(0),
            QString("Error %1 while trying to read %2: The disk could not be read or written.")
                .arg(error)
                .arg(bench.path("bad")));
        // The unreadable folder keeps what it had, down to the photo two levels below, and the new
        // file in the readable one is added.
        EXPECT_EQ(pathsOf(catalog),
            QStringList({"bad/", "bad/deep/", "bad/deep/photo.jpg", "good/", "good/file", "good/another"}));
        EXPECT_EQ(annotation(catalog, "bad/deep/photo.jpg"), 1);
        EXPECT_EQ(thumbnailAt(catalog, "bad/deep/photo.jpg"), thumbnail);
        EXPECT_TRUE(bench.alerts.isEmpty());

        // With people present the same damage gives one alert that begins with the path, and one
        // folder is counted as left out.
        EXPECT_EQ(bench.update(catalog, false).leftOut, 1u);
        ASSERT_EQ(bench.alerts.size(), 1);
        EXPECT_TRUE(bench.alerts[0].information.startsWith(bench.path("bad") + '\n'));
    }
}

TEST(Update, PhotosThatTheDiskCannotDeliverKeepTheirFindingsAndAreReadAgain)
{
    Workbench bench;
    bench.writePhoto("changed.jpg");
    bench.writePhoto("same.jpg");
    const CatalogRef catalog = bench.catalog();
    const QByteArray thumbnail = thumbnailAt(catalog, "changed.jpg");
    const ItemRecord before = recordAt(catalog, "changed.jpg");
    QStringList log;
    const Installed<KeptUpdaterLog> kept(log);
    bench.writePhoto("changed.jpg", 100);
    // The photo is found and has a new size, but reading its content fails. same.jpg isn't opened
    // at all, so one entry is left out.
    bench.photoError = EIO;
    EXPECT_EQ(bench.update(catalog).leftOut, 1u);
    EXPECT_EQ(log.value(1), Text::EntriesNotUpdated("Disk", "1"));
    EXPECT_EQ(thumbnailAt(catalog, "changed.jpg"), thumbnail);
    // Date and size stay as they were, along with the old thumbnail. If the new ones were stored,
    // the next update would take the photo for unchanged and not read it again.
    EXPECT_EQ(recordAt(catalog, "changed.jpg").modified, before.modified);
    EXPECT_EQ(recordAt(catalog, "changed.jpg").size(), before.size());

    catSettingsBlock request = bench.request();
    request.interactive = true;
    const CatalogRef incomplete = bench.catalog(request);
    ASSERT_EQ(bench.alerts.size(), 1);
    // A new catalog has to read both photos, so two are missing from it.
    EXPECT_EQ(bench.alerts[0].message, Text::EntriesLeftOut("Disk", "2"));

    bench.photoError = 0;
    // The new catalog lacks both photos, the old one just the changed photo. After they were read,
    // the last update opens nothing.
    EXPECT_EQ(openedByUpdate(bench, incomplete), QStringList({"changed.jpg", "same.jpg"}));
    EXPECT_EQ(openedByUpdate(bench, catalog), QStringList("changed.jpg"));
    EXPECT_EQ(QImage::fromData(thumbnailAt(catalog, "changed.jpg")).width(), 100);
    EXPECT_EQ(openedByUpdate(bench, catalog), QStringList());
}

TEST(Update, KeepsTheOldCatalogIfTheWholeDiskFails)
{
    Workbench bench;
    bench.write("bad/file");
    bench.write("good/file");
    const CatalogRef catalog = bench.catalog();
    annotate(catalog, "bad/file", 1); // not saved yet
    const QByteArray before = description(catalog);
    QStringList log;
    const Installed<KeptUpdaterLog> kept(log);
    const struct {
        QString folder;
        // A timeout in one folder or an error at the top level means that the disk itself fails.
        // An EIO from a folder below would only have left that folder out.
        int error;
    } cases[] = {{"bad", ETIMEDOUT}, {"", EIO}};
    for (const auto &test : cases) {
        log.clear();
        bench.alerts.clear();
        bench.beforeFolder([&](const QString &folder) { return folder == test.folder ? test.error : 0; });
        EXPECT_EQ(bench.update(catalog).result, test.error);
        EXPECT_TRUE(bench.alerts.isEmpty());
        EXPECT_EQ(log.value(1),
            QString("AutoUpdate failed with error %1 for 'Disk': ").arg(test.error) + resultText(test.error));
        EXPECT_EQ(bench.update(catalog, false).result, test.error);
        ASSERT_EQ(bench.alerts.size(), 1);
        EXPECT_TRUE(bench.alerts[0].message.endsWith(bench.path(test.folder)));
        EXPECT_EQ(description(catalog), before);
        // The comment was still unsaved before the update. It has to be saved even though the
        // update failed.
        EXPECT_FALSE(catalog->needsSave());
    }
    bench.beforeFolder([](const QString &folder) { return folder == "bad" ? ETIMEDOUT : 0; });
    // When the catalog is made for the first time, there is no old state to protect, so what can
    // be read is kept.
    EXPECT_EQ(pathsOf(bench.catalog()), QStringList({"bad/", "good/", "good/file"}));
}

TEST(Update, RefusesAFolderThatWasReplacedBeforeItStarted)
{
    Workbench bench;
    bench.write("folder/file");
    const CatalogRef catalog = bench.catalog(bench.request("folder"));
    bench.prefer("catalogAskSettings", true);
    const Installed<AnsweredQuestions> people;
    // People see the settings after the folder was looked up and before it is read. In this moment
    // it is exchanged for an empty one with the same path.
    people->onEditSettings = [&](catSettingsBlock &) {
        bench.move("folder", "away");
        bench.write("folder/");
        return true;
    };
    // The path still fits, so only the identity of the folder shows the exchange. Without that
    // check the catalog would be emptied.
    EXPECT_EQ(bench.update(catalog, false).result, -128);
    EXPECT_EQ(pathsOf(catalog), QStringList("file"));
}

TEST(Update, UnchangedVideosAndSongsKeepTheirValues)
{
    Workbench bench;
    bench.write("film.mov");
    bench.write("song.mp3");
    const CatalogRef catalog = bench.catalog();
    tmMediaInfo info;
    info.tmmiType = MediaType::QuickTime;
    info.tmmiSortValue1 = 1920;
    // The two files are the first items of the catalog, so they have the IDs 1 and 2. Their
    // contents have no such values, so a value that survives can't come from the files.
    for (const quint32 item : {1, 2})
        ASSERT_EQ(dbChangeCatItemExtraNameData(catalog->id(), item, ItemField::MediaInfo, info.encode()), 0);
    EXPECT_EQ(openedByUpdate(bench, catalog), QStringList());
    EXPECT_EQ(fieldAt(catalog, "film.mov", ItemField::MediaInfo), info.encode());
    EXPECT_EQ(fieldAt(catalog, "song.mp3", ItemField::MediaInfo), info.encode());
}

TEST(Update, AFailedSaveIsReported)
{
    Workbench bench;
    bench.write("file");
    const CatalogRef catalog = bench.catalog();
    bench.write("new");
    QStringList log;
    const Installed<KeptUpdaterLog> kept(log);
    // From here on the bench acts like a full disk.
    bench.isFull = true;
    EXPECT_EQ(bench.update(catalog).result, Result::DiskFull);
    EXPECT_TRUE(log.value(0).startsWith("AutoUpdate failed"));
    bench.writePhoto("photo.jpg"); // the update stops when there is no room for a thumbnail
    EXPECT_EQ(bench.update(catalog, false).result, Result::DiskFull);
    // The first update was unattended and wrote to the log instead, so only the second one shows
    // an alert.
    EXPECT_EQ(bench.alerts.size(), 1);
    // Neither of the new files is in the catalog, which is still the one from before both
    // attempts.
    EXPECT_EQ(pathsOf(catalog), QStringList("file"));
}

TEST(Update, MakesTheThumbnailsThatHadNoRoom)
{
    Workbench bench;
    const QStringList photos{"a.jpg", "b.jpg", "z/c.jpg"};
    for (const QString &photo : photos)
        bench.writePhoto(photo);
    catSettingsBlock request = bench.request();
    request.interactive = true;
    // One write fails for lack of room. The catalog is finished all the same, and the error is
    // reported separately as that of the thumbnails.
    bench.roomlessWrites = 1;
    const CatalogingOutcome outcome = bench.run(request);
    ASSERT_EQ(outcome.result, 0);
    EXPECT_EQ(outcome.thumbnailError, Result::DiskFull);
    ASSERT_EQ(bench.alerts.size(), 1);
    EXPECT_TRUE(bench.alerts[0].information.contains("free space"));
    const CatalogRef catalog = CatalogList::singleton().find(outcome.catalog);
    EXPECT_EQ(thumbnailAt(catalog, "a.jpg"), "");

    // The photos haven't changed since, so the update has to notice by itself which thumbnails are
    // missing.
    EXPECT_EQ(bench.update(catalog).result, 0);
    for (const QString &photo : photos)
        EXPECT_NE(thumbnailAt(catalog, photo), "") << qPrintable(photo);
}

TEST(Update, MakesWhatIsMissingInACatalogThatWasMadeOnAFullDisk)
{
    Workbench bench;
    bench.writePhoto("photo.jpg");
    catSettingsBlock request = bench.request();
    request.interactive = true;
    bench.isFull = true;
    const CatalogingOutcome outcome = bench.run(request);
    // Here the catalog itself couldn't be written either, but it is in the list and can be found
    // by its ID below.
    EXPECT_EQ(outcome.result, Result::DiskFull);
    ASSERT_EQ(bench.alerts.size(), 1); // the database tells people that the catalog isn't saved yet
    EXPECT_EQ(bench.alerts[0].message, Text::ThumbnailsMissing("Disk"));
    bench.isFull = false;
    const CatalogRef catalog = CatalogList::singleton().find(outcome.catalog);
    // Saved by hand first, because an update starts from the catalog's file.
    ASSERT_EQ(CatalogStorage::save(*catalog), 0);
    EXPECT_EQ(bench.update(catalog).result, 0);
    EXPECT_NE(thumbnailAt(catalog, "photo.jpg"), "");
}

TEST(Update, SaysThatTheCatalogIsDamagedAndNotTheDisk)
{
    Workbench bench;
    bench.write("file");
    const QString path = bench.catalog()->path();
    bench.database.quit();
    // The database is opened while the file is still good, and the file is damaged afterwards. So
    // the damage is found by the update and not when the list is read.
    bench.database.open();
    // An empty file and one with other content must lead to the same explanation.
    for (const char *const damaged : {"", "no catalog"}) {
        writeFile(path, damaged);
        bench.alerts.clear();
        EXPECT_NE(bench.update(CatalogList::singleton().all().front(), false).result, 0);
        ASSERT_EQ(bench.alerts.size(), 1);
        EXPECT_TRUE(bench.alerts[0].message.startsWith("Could not read the catalog."));
        EXPECT_TRUE(bench.alerts[0].information.startsWith("The file is damaged"));
    }
}

// Most USB sticks have no extended attributes, and discs are read-only.
TEST(Update, KeepsCommentsThatTheDiskCannotStore)
{
    const bool mayMount = hasPrivateMounts();
    Workbench bench;
    const ModelServices services;
    const QByteArray disk = bench.path().toUtf8();
    // A ramfs has no room for the attributes in which comments and tags are otherwise stored with
    // a file.
    if (!mayMount || ::mount("none", disk, "ramfs", 0, nullptr) != 0)
        GTEST_SKIP() << "mounting is not allowed here";
    bench.write("file");
    catSettingsBlock request = bench.request();
    request.finderComments = true;
    const CatalogRef catalog = bench.catalog(request);
    const auto file = [&] {
        return VextalItem::itemWithCatItem(catalog->id(), recordAt(catalog, "file").id);
    };
    ItemChange tagged;
    tagged.tags.add = {"red"};
    // A tag can't be stored here and is refused. A comment is accepted, because the catalog alone
    // can hold it.
    EXPECT_EQ(changeItem(*file(), tagged), Result::CannotHoldTags);
    for (const char *const comment : {"on a stick", "on a disc"}) {
        EXPECT_EQ(file()->setComment(comment), 0);
        // The file has no comment of its own. The update must not take this for a comment that was
        // deleted.
        EXPECT_EQ(bench.update(catalog).result, 0);
        EXPECT_EQ(file()->comment(), comment);
        // Comes at the end of the round, so the first comment is tested on a writable disk and the
        // second one on a disk that is read-only.
        ASSERT_EQ(::mount(nullptr, disk, nullptr, MS_REMOUNT | MS_BIND | MS_RDONLY, nullptr), 0);
    }
    ::umount2(disk, MNT_DETACH);
}

// While a new catalog is written, its thumbnails are on the disk twice.
TEST(Update, LaterMakesTheThumbnailsThatWouldHaveLeftNoRoomForTheCatalog)
{
    const char *const temporary = "/boot"; // has nothing that the program needs
    if (!hasPrivateMounts() || ::mount("none", temporary, "tmpfs", 0, "size=1m") != 0)
        GTEST_SKIP() << "mounting is not allowed here";
    // Has to be set before the workbench is made, so that its files go to the small disk.
    qputenv("TMPDIR", temporary);
    Workbench bench;
    // Noise can hardly be compressed. The fixed seed gives the same picture, and so the same need
    // for room, in each run.
    QImage noise(256, 256, QImage::Format_RGB32); // makes a large thumbnail
    QRandomGenerator(1).fillRange(reinterpret_cast<quint32 *>(noise.bits()), noise.sizeInBytes() / 4);
    bench.write("photo.jpg", savedAs(noise, "jpg"));
    // Hard links make 31 photos that take the room of one, while each of them wants a thumbnail of
    // its own.
    for (int copy = 0; copy < 30; ++copy)
        std::filesystem::create_hard_link(bench.path("photo.jpg").toStdString(),
            bench.path(QString("copy %1.jpg").arg(copy)).toStdString());
    const CatalogingOutcome outcome = bench.run(bench.request());
    ASSERT_EQ(outcome.result, 0);
    // The catalog was made, because the thumbnails gave way before they filled the disk.
    EXPECT_EQ(outcome.thumbnailError, Result::DiskFull);
    const CatalogRef catalog = CatalogList::singleton().find(outcome.catalog);
    EXPECT_EQ(thumbnailAt(catalog, "photo.jpg"), "");

    // The same file system gets more room without losing its files, so the update can add what was
    // left out.
    ASSERT_EQ(::mount("none", temporary, "tmpfs", MS_REMOUNT, "size=200m"), 0);
    EXPECT_EQ(bench.update(catalog).result, 0);
    EXPECT_NE(thumbnailAt(catalog, "photo.jpg"), "");
}

TEST(Update, EmptiesACatalogOnlyIfPeopleAgree)
{
    Workbench bench;
    bench.write("Photos/file");
    const CatalogRef catalog = bench.catalog(bench.request("Photos"));
    bench.move("Photos", "Elsewhere");
    // The new folder has only a hidden file, which the catalog leaves out, so to the update it is
    // empty.
    bench.write("Photos/.hidden");
    EXPECT_EQ(bench.update(catalog).result, Result::UpdateFolderMissing);
    EXPECT_EQ(bench.alerts.size(), 0);
    // The first button cancels and the second one agrees. Until then the entry must stay.
    bench.answer = AlertAnswer::FirstButton;
    EXPECT_EQ(bench.update(catalog, false).result, Result::Cancelled);
    EXPECT_EQ(pathsOf(catalog), QStringList("file"));

    bench.answer = AlertAnswer::SecondButton;
    EXPECT_EQ(bench.update(catalog, false).result, 0);
    EXPECT_EQ(pathsOf(catalog), QStringList());
    EXPECT_EQ(bench.update(catalog).result, 0); // nothing is left to lose
    EXPECT_EQ(bench.alerts.size(), 2);
}

TEST(Update, TellsPeopleWhenTheDiskIsPulledOut)
{
    Workbench bench;
    bench.write("photos/file");
    const CatalogRef catalog = bench.catalog();
    const QStringList before = pathsOf(catalog);
    // The folder is renamed away and an empty one takes its place, as an empty mount point remains
    // when a disk is pulled out. The files then seem to be deleted.
    bench.beforeFolder([&](const QString &folder) {
        if (folder == "photos" && QDir().rename(bench.path(), bench.path() + " away"))
            QDir().mkdir(bench.path());
        return 0;
    });
    EXPECT_EQ(bench.update(catalog, false).result, Result::Cancelled);
    EXPECT_EQ(bench.alerts.size(), 1);
    EXPECT_EQ(pathsOf(catalog), before);
}

TEST(Update, EmptyFoldersKeepLabelsAndCommentsUnlessPeopleAgree)
{
    Workbench bench;
    for (const char *file : {"synced/deep/film", "synced/photo", "sorted/letter", "plain/file"})
        bench.write(file, file);
    const CatalogRef catalog = bench.catalog();
    annotate(catalog, "synced/deep/film", 3);
    annotate(catalog, "sorted/letter", 4);
    bench.move("synced/deep", "away/deep");
    bench.move("synced/photo", "away/photo");
    // The first moves collect everything in one folder, which then leaves the volume. "synced" is
    // now empty, and its files are nowhere on the disk.
    bench.move("away", "../away");
    bench.move("sorted/letter", "letters/letter");
    QFile::remove(bench.path("plain/file"));

    QStringList log;
    const Installed<KeptUpdaterLog> kept(log);
    EXPECT_EQ(bench.update(catalog).result, 0);
    // "synced" keeps its whole content, even the photo without a comment, because the film in it
    // has one. "sorted" is empty too, but its letter was found elsewhere, and nobody had written
    // about the file in "plain".
    const QStringList left = {"letters/", "letters/letter", "plain/", "sorted/"},
                      synced = {"synced/", "synced/deep/", "synced/deep/film", "synced/photo"};
    const auto content = [&] {
        QStringList paths = pathsOf(catalog);
        paths.sort();
        return paths;
    };
    EXPECT_EQ(content(), left + synced);
    EXPECT_EQ(annotation(catalog, "synced/deep/film"), 3);
    EXPECT_EQ(annotation(catalog, "letters/letter"), 4);
    EXPECT_EQ(log.filter("synced is empty").size(), 1);

    bench.answer = AlertAnswer::FirstButton;
    EXPECT_EQ(bench.update(catalog, false).result, 0);
    EXPECT_EQ(content(), left + synced);
    // The unattended update wrote to the log instead, so this is the first question.
    EXPECT_EQ(bench.alerts.size(), 1);
    bench.answer = AlertAnswer::SecondButton;
    EXPECT_EQ(bench.update(catalog, false).result, 0);
    // The folder itself still exists, so its entry stays after people agreed to remove the
    // content.
    EXPECT_EQ(content(), left + QStringList("synced/"));
    EXPECT_EQ(bench.alerts.size(), 2);
}

// On a new computer, Pictures has the same path but only a few new screenshots.
TEST(Update, AsksBeforeItReplacesAllItemsWithOthers)
{
    Workbench bench;
    bench.write("2024/lake.txt", "a lake");
    const CatalogRef catalog = bench.catalog();
    bench.move("2024/lake.txt", "../lake.txt");
    bench.write("2024/fish.txt", "some fish");
    // The only file was replaced by another one. Nothing that people wrote is lost, so the update
    // needs no answer.
    EXPECT_EQ(bench.update(catalog).result, 0) << "nobody had written anything about it";

    annotate(catalog, "2024/fish.txt", 3);
    const QStringList before = pathsOf(catalog);
    bench.move("2024/fish.txt", "../fish.txt");
    bench.write("2024/screenshot.txt", "a screen with many windows");
    // The situation is the same as before, except that the missing file has a comment. Now the
    // update refuses unless somebody agrees.
    EXPECT_EQ(bench.update(catalog).result, Result::UpdateFolderMissing);
    bench.answer = AlertAnswer::FirstButton;
    EXPECT_EQ(bench.update(catalog, false).result, Result::Cancelled);
    EXPECT_EQ(pathsOf(catalog), before);
    EXPECT_EQ(annotation(catalog, "2024/fish.txt"), 3);

    bench.answer = AlertAnswer::SecondButton;
    EXPECT_EQ(bench.update(catalog, false).result, 0);
    EXPECT_EQ(pathsOf(catalog), QStringList({"2024/", "2024/screenshot.txt"}));
    EXPECT_EQ(bench.alerts.size(), 2);
}

// A camera gives the photos on all its cards the same names.
TEST(Update, AsksBeforeItReplacesPhotosWithOthersOfTheSameNames)
{
    Workbench bench;
    const QStringList names = {"DCIM/IMG_1.jpg", "DCIM/IMG_2.jpg", "DCIM/IMG_3.jpg"};
    // Writes three photos under the same names. Picture 3 * card + i differs between the cards,
    // and so do the month and the ISO value, which stand for another series of photos.
    const auto take = [&](int card, int turned = 0, const QString &more = "-XMP-xmp:Rating=0") {
        QList<FileWithTags> photos;
        for (int i = 0; i < names.size(); ++i) {
            const QImage picture = variedPicture(3 * card + i).transformed(QTransform().rotate(turned));
            bench.write(names[i], savedAs(picture, "jpg"));
            photos.append({bench.path(names[i]),
                {QString("-EXIF:DateTimeOriginal=2024:0%1:10 10:00:0%2").arg(card).arg(i),
                    QString("-EXIF:ISO=%1").arg(100 * card), more}});
        }
        setTags(photos);
    };
    take(1);
    bench.write("CARD001.DSC", "The camera leaves this when people erase the card.");
    const CatalogRef catalog = bench.catalog();
    annotate(catalog, names[0], 3);

    // The photos of the first card are written again with one difference at a time: a rating, a
    // rotation and a new date. What the camera stored shows that they are the same, so nothing is
    // asked.
    take(1, 0, "-XMP-xmp:Rating=5");
    EXPECT_EQ(bench.update(catalog).result, 0) << "all were rated";
    take(1, 90);
    EXPECT_EQ(bench.update(catalog).result, 0) << "all were turned";
    for (const QString &name : names)
        bench.setModified(name, 1'600'000'000);
    EXPECT_EQ(bench.update(catalog).result, 0) << "all are copies";
    EXPECT_EQ(annotation(catalog, names[0]), 3);

    // One photo of the first card is set aside for later, before the second card overwrites all
    // three names.
    bench.move(names[2], "../kept.jpg");
    take(2);
    EXPECT_EQ(bench.update(catalog).result, Result::UpdateFolderMissing);
    bench.answer = AlertAnswer::FirstButton;
    EXPECT_EQ(bench.update(catalog, false).result, Result::Cancelled);
    ASSERT_EQ(bench.alerts.size(), 1);
    EXPECT_EQ(bench.alerts[0].message, Text::ReplaceItemsQuestion("Disk"));
    EXPECT_EQ(annotation(catalog, names[0]), 3);

    QFile::remove(bench.path(names[2]));
    // The first card's third photo is back next to two of the second card. One known photo is
    // enough to go on without a question, and the comment is dropped since names[0] is another
    // photo now.
    bench.move("../kept.jpg", names[2]);
    EXPECT_EQ(bench.update(catalog, false).result, 0) << "one photo shows that it's the same card";
    EXPECT_EQ(annotation(catalog, names[0]), 0);
}

// The other copy got new photos while this one was on the shelf.
TEST(Update, AsksBeforeAnOlderCopyOfTheDiskRemovesItems)
{
    constexpr int day = 24 * 60 * 60;
    constexpr char exFat[] = R"(, "fileSystem": "exfat", "device": "/dev/sdb1")",
                   cloud[] = R"(, "fileSystem": "fuse.rclone")",
                   otherSize[] = R"(, "device": "/dev/sdb1", "totalBytes": 6000000)";
    // Says for each row what the catalog remembers, what kind of disk is found and whether the
    // update has to ask. A disk is suspicious if it seems older than the catalog, as the photo
    // would then be missing because the copy never had it.
    const struct {
        const char *photo; // that isn't on this disk
        int updated, trip; // when the other copy and its folder "trip" were last changed, in seconds from now
        const char *facts;
        bool asks;
        bool isDated = true; // whether the disk's driver knows when files were created
        const char *zone = "UTC"; // of the computer's clock after a trip
    } cases[] = {
        {"trip/new.jpg", day, 0, "", true},
        {"new.jpg", day, 0, "", true},
        {"new/new.jpg", day, 0, "", true},
        {"new.jpg", 0, day, "", true}, // other files were added to this disk
        {"trip/new.jpg", 0, 0, "", false}, // people have deleted it
        {"trip/new.jpg", 0, 50 * 60, "", true}, // the copy was made an hour ago
        {"trip/new.jpg", 0, 50 * 60, "", false, true, "America/New_York"}, // or it's daylight saving time
        {"new/new.jpg", 0, 0, "", false},
        {"trip/new.jpg", day, 0, exFat, true},
        {"trip/new.jpg", 0, 0, exFat, false},
        {"trip/new.jpg", day, 0, exFat, false, false}, // through FUSE, moving a file away leaves no date
        {"new/new.jpg", 0, 0, exFat, true}, // the top folder has no date that would tell
        {"new/new.jpg", day, 0, cloud, false}, // folders there keep their dates
        {"trip/new.jpg", 0, 0, otherSize, true},
    };
    for (const auto &[photo, updated, trip, facts, asks, isDated, zone] : cases) {
        SCOPED_TRACE(testing::Message() << photo << facts << ' ' << updated << ' ' << trip);
        const TimeZone home("UTC");
        Workbench bench;
        bench.writePhoto("trip/old.jpg");
        bench.writePhoto(photo, 100);
        const qint64 now = QDateTime::currentSecsSinceEpoch();
        // The catalog records the folder with this date, and below the folder is set back to now.
        // With 50 * 60 the disk is 50 minutes behind what the catalog knows.
        bench.setModified("trip", now + trip);
        const CatalogRef catalog = bench.catalog();
        // Without a comment there would be nothing to lose, and the photo could go without a
        // question.
        annotate(catalog, photo, 3);
        setUpdated(catalog, updated);
        // A creation date of 0 is what an entry has if the driver can't tell when files were
        // created.
        const auto forgetDate = [](ItemEditor &editor) {
            editor.record.created = 0;
            return int(Result::Ok);
        };
        if (!isDated) {
            ASSERT_EQ(editItem(catalog->id(), recordAt(catalog, photo).id, forgetDate), 0);
        }

        bench.mount(facts);
        QFile::remove(bench.path(photo));
        // Only succeeds if the folder is there and empty, so it does something just in the rows
        // whose photo was in "new".
        QDir().rmdir(bench.path("new"));
        bench.setModified("trip", now);
        // Made inside the zone "home" and destroyed before it, so both are restored in the right
        // order.
        const TimeZone away(zone);
        EXPECT_EQ(bench.update(catalog).result, asks ? int(Result::UpdateFolderMissing) : 0);
        EXPECT_EQ(pathsOf(catalog).contains(photo), asks);
        // In these rows the photo was removed at once, so there is no question to test.
        if (!asks)
            continue;
        bench.answer = AlertAnswer::FirstButton;
        EXPECT_EQ(bench.update(catalog, false).result, Result::Cancelled);
        ASSERT_EQ(bench.alerts.size(), 1);
        EXPECT_EQ(bench.alerts[0].message, Text::RemoveMissingItemsQuestion("Disk"));
        EXPECT_EQ(annotation(catalog, photo), 3);
        bench.answer = AlertAnswer::SecondButton;
        EXPECT_EQ(bench.update(catalog, false).result, 0);
        EXPECT_FALSE(pathsOf(catalog).contains(photo));
    }
}

// The catalog keeps the items of a folder that is now empty. Later updates must not take the disk for an
// older copy because these are missing.
TEST(Update, StillRemovesItemsAfterAFolderWasEmptied)
{
    constexpr int day = 24 * 60 * 60;
    Workbench bench;
    for (const QString name : {"letters/a.txt", "letters/b.txt", "scans/c.txt"})
        bench.write(name, name.toUtf8());
    const CatalogRef catalog = bench.catalog();
    annotate(catalog, "letters/a.txt", 1);
    annotate(catalog, "scans/c.txt", 3);
    // The folder is empty now, but its file had a comment. So the update keeps the entry, although
    // the file is missing for good.
    QFile::remove(bench.path("scans/c.txt"));
    ASSERT_EQ(bench.update(catalog).result, 0);
    // Moves the last update a day ahead, so that a missing file could mean that this disk is an
    // older copy.
    setUpdated(catalog, day);

    QFile::remove(bench.path("letters/a.txt"));
    // The folder was changed a day after that update, which shows that a.txt was deleted on this
    // very disk. The entry of scans/c.txt, missing for longer, must not count against it.
    bench.setModified("letters", QDateTime::currentSecsSinceEpoch() + 2 * day);
    EXPECT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(pathsOf(catalog), QStringList({"letters/", "letters/b.txt", "scans/", "scans/c.txt"}));
}

// A new date alone doesn't tell that it's another photo or film, because people correct dates, and programs
// add the date of the last edit.
TEST(Update, TellsLaterPhotosAndFilmsFromEditedOnes)
{
    constexpr int hour = 60 * 60, day = 24 * hour;
    // A row says how the second version differs and whether it is another recording. Eight hours
    // can be a corrected time zone, while 86,407 seconds are no whole number of hours.
    const struct {
        const char *name, *dateTag;
        int later; // seconds between the dates
        bool isOther, isAlone = true;
        int length = 1; // of the new film; the old one takes a second
    } cases[] = {
        {"studio.jpg", "DateTimeOriginal", day + 7, true},
        {"corrected.jpg", "DateTimeOriginal", 8 * hour, false}, // to the time zone of a trip
        {"scan.jpg", "EXIF:ModifyDate", day + 7, false},
        {"DCIM/erased.mp4", "QuickTime:CreateDate", day + 7, true},
        {"DCIM/trimmed.mp4", "QuickTime:CreateDate", day + 7, false, false},
        {"DCIM/longer.mp4", "QuickTime:CreateDate", day + 7, true, false, 3},
    };
    const QDateTime first = QDateTime::currentDateTime().addSecs(-hour);
    for (const auto &[name, dateTag, later, isOther, isAlone, length] : cases) {
        SCOPED_TRACE(name);
        Workbench bench;
        // Makes a photo of one frame or a film in one color, tags it and gives the file the same
        // date as the tag.
        const auto take = [&](const QString &file, const QString &color, const QDateTime &date,
                              int seconds = 1) {
            const QString frames = file.endsWith("jpg") ? " -frames:v 1" : "";
            bench.write(file);
            madeByFfmpeg(bench.path(file),
                QString("-f lavfi -i color=size=64x48:rate=5:duration=%1:color=").arg(seconds) + color
                    + frames);
            // Only the photos that have a capture date get an exposure value, as a camera would
            // store it. The scan gets a rating instead.
            const QString exposure =
                dateTag == QString("DateTimeOriginal") ? "-EXIF:ISO=100" : "-XMP:Rating=1";
            setTags(bench.path(file),
                {QString("-%1=%2").arg(dateTag, date.toString("yyyy:MM:dd HH:mm:ss")), exposure});
            bench.setModified(file, date.toSecsSinceEpoch());
        };
        take(name, "red", first);
        // A second film that stays the same shows that this is still the same disk, so the update
        // may go on without a question.
        if (!isAlone)
            take("DCIM/another.mp4", "green", first);
        const CatalogRef catalog = bench.catalog();
        annotate(catalog, name, 3);
        take(name, "blue", first.addSecs(later), length);
        // People are asked only if the file is another recording and nothing else on the disk is
        // known.
        const bool asks = isOther && isAlone;
        EXPECT_EQ(bench.update(catalog).result, asks ? int(Result::UpdateFolderMissing) : 0);
        // The comment is gone if the update replaced the recording by itself. It is still there if
        // the file was recognized or the update refused.
        EXPECT_EQ(annotation(catalog, name), isOther && !asks ? 0 : 3);
        bench.answer = AlertAnswer::SecondButton;
        EXPECT_EQ(bench.update(catalog, false).result, 0);
        EXPECT_EQ(annotation(catalog, name), isOther ? 0 : 3);
    }
}

TEST(Update, KeepsALabelChosenInTheCatalogUntilThatOfTheFileChanges)
{
    Workbench bench;
    bench.prefer("ReadColorLabels", true);
    // Puts the label in front of the rating. The padding changes the size, so a new label is
    // noticed even though the date may be the same.
    const auto writeLabel = [&](int label, const QByteArray &padding) {
        const QByteArray attribute = "xmp:Label=\"" + prefGetLabelName(label).toUtf8() + "\" xmp:Rating";
        bench.write("photo.xmp", sidecar(1).replace("xmp:Rating", attribute) + padding);
    };
    bench.writePhoto("photo.jpg");
    writeLabel(2, "");
    const CatalogRef catalog = bench.catalog();
    ASSERT_EQ(labelAt(catalog, "photo.jpg"), 2u);
    // From here on the catalog says 5 and the sidecar still says 2.
    annotate(catalog, "photo.jpg", 5);

    // The photo changes three times and is read again, but the label in the sidecar is the one
    // that was read before. So it must not replace the choice of the user.
    for (const int width : {64, 200, 300}) {
        bench.writePhoto("photo.jpg", width);
        ASSERT_EQ(bench.update(catalog).result, 0);
        EXPECT_EQ(labelAt(catalog, "photo.jpg"), 5u) << width;
    }
    // Now the file itself got a new label, which is later than the choice in the catalog and wins.
    writeLabel(3, "          ");
    ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(labelAt(catalog, "photo.jpg"), 3u);
    bench.write("photo.xmp", sidecar(1)); // as digiKam does when people remove the label
    ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(labelAt(catalog, "photo.jpg"), 0u);
}

TEST(Update, ASecondRequestNeverMakesASecondCatalogOfAVolumeWithoutAnID)
{
    Workbench bench;
    bench.prefer("noDeviceIDFile", true);
    bench.write("file");
    // Asks for an update if there is a catalog of this volume and for a new one otherwise.
    const auto updateOrMake = [&] {
        catSettingsBlock request = bench.request();
        request.updateExisting = true;
        return bench.run(request).result;
    };
    // The first round makes the catalog. The others have to find it, although the dates of the
    // volume read differently in each time zone.
    for (const char *rule : {"CET-1", "JST-9", "EST5"}) {
        const TimeZone zone(rule);
        EXPECT_EQ(updateOrMake(), 0) << rule;
        EXPECT_EQ(CatalogList::singleton().all().size(), 1u) << rule;
    }
    // This volume has a common name and no date, so it gets a second catalog. The next request
    // can't tell whether it is the same stick, and has to refuse instead of making a third one.
    bench.mount(R"(, "name": "NO NAME", "birth": 0, "ejectable": true)");
    EXPECT_EQ(updateOrMake(), 0);
    EXPECT_EQ(updateOrMake(), Result::UpdateNotMounted); // USB sticks of the same model look alike
    EXPECT_EQ(CatalogList::singleton().all().size(), 2u);
}

// The test starts itself again with private mounts.
TEST(Update, KeepsTheCatalogOfAVolumeUnmountedMeanwhile)
{
    constexpr int patience = 250'000;
    if (!qEnvironmentVariableIsSet("TAVROLIND_TEST_MAY_MOUNT")) {
        // Tries a mount in a child with its own namespace, where it does no harm. A system that
        // forbids this skips the test.
        if (platform::runChild("unshare", {"-rm", "mount", "-t", "tmpfs", "none", QDir::tempPath()}, patience)
                .exitCode)
            GTEST_SKIP() << "nothing can be mounted here";
        // The variable tells the inner process to take the other branch, and the filter limits it
        // to this test.
        const platform::ChildResult inner = platform::runChild("unshare",
            {"-rm", "env", "TAVROLIND_TEST_MAY_MOUNT=1", QCoreApplication::applicationFilePath(),
                "--gtest_filter=Update.KeepsTheCatalogOfAVolumeUnmountedMeanwhile"},
            patience);
        EXPECT_EQ(inner.exitCode, 0) << inner.output.constData() << inner.errors.constData();
        // An exit code of 0 isn't enough, because a run in which the test was skipped or not found
        // has it too.
        EXPECT_THAT(inner.output.toStdString(), testing::HasSubstr("[  PASSED  ] 1 test"));
        return;
    }
    // The volume disappears before its top folder, a folder below it or one at the second level is
    // read.
    for (const QString moment : {"", "b", "b/c"}) {
        Workbench bench;
        const QByteArray mountPoint = bench.path().toUtf8();
        ASSERT_EQ(::mount("none", mountPoint, "tmpfs", 0, nullptr), 0);
        bench.writePhoto("a/photo.jpg");
        bench.write("b/c/file");
        bench.write("other volume/");
        // The catalog of the outer volume has the folder of the inner one but not the file in it.
        ASSERT_EQ(::mount("none", mountPoint + "/other volume", "tmpfs", 0, nullptr), 0);
        bench.write("other volume/file");
        const CatalogRef catalog = bench.catalog();
        EXPECT_EQ(
            pathsOf(catalog), QStringList({"a/", "a/photo.jpg", "b/", "b/c/", "b/c/file", "other volume/"}));
        const QByteArray before = description(catalog);
        // Detaching works although files are in use. On success it returns 0, so the update gets
        // no error and goes on to read what is now an empty folder.
        bench.beforeFolder(
            [&](const QString &folder) { return folder == moment ? ::umount2(mountPoint, MNT_DETACH) : 0; });
        EXPECT_EQ(bench.update(catalog).result, -128);
        // The folder under the volume is visible again, and the update must have left nothing in
        // it.
        EXPECT_TRUE(QDir(bench.path()).isEmpty(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot));
        EXPECT_EQ(description(catalog), before);
    }
}

TEST(Update, CommentsFollowPhotosThatWereEditedAndRenamedOrMoved)
{
    Workbench bench;
    int number = 0;
    // Each call makes another picture, and the capture time is the trait that survives editing.
    const auto shot = [&](const QString &name, const char *date) {
        bench.write(name, savedAs(variedPicture(++number), "jpg"));
        return FileWithTags{bench.path(name), {QString("-EXIF:DateTimeOriginal=2019:07:10 ") + date}};
    };
    // The three bursts share one second. The third one gets an earlier creation date below, which
    // sets it apart from the others.
    setTags(
        {shot("trip/1.jpg", "10:00:00"), shot("trip/2.jpg", "10:00:01"), shot("trip/gone.jpg", "10:00:02"),
            shot("trip/burst1.jpg", "10:00:03"), shot("trip/burst2.jpg", "10:00:03"),
            shot("trip/burst3.jpg", "10:00:03"), shot("trip/culled.jpg", "10:00:05")});
    bench.setModified("trip/culled.jpg", 1'600'000'000);
    // The same moment as for setModified(), but in nanoseconds.
    const qint64 earlier = 1'600'000'000'000'000'000;
    for (const char *name : {"trip/burst3.jpg", "trip/culled.jpg"})
        ASSERT_EQ(platform::storeCreationDate(bench.path(name).toUtf8(), earlier), 0);
    const CatalogRef catalog = bench.catalog();
    for (int label = 0; const char *name : {"1", "2", "gone", "burst1", "burst2", "burst3", "culled"})
        annotate(catalog, QString("trip/%1.jpg").arg(name), ++label);

    QFile::remove(bench.path("trip/gone.jpg"));
    QList<FileWithTags> changed = {shot("trip/new.jpg", "10:00:04")};
    bench.move("trip/1.jpg", "trip/Lake.jpg");
    bench.move("trip/2.jpg", "best/Shore.jpg");
    bench.move("trip/burst1.jpg", "trip/first.jpg");
    bench.move("trip/burst2.jpg", "trip/second.jpg");
    bench.move("trip/burst3.jpg", "best/burst3.jpg");
    QFile::remove(bench.path("trip/culled.jpg"));
    // Taken in the same second as the deleted photo and given the same file date. It is
    // nevertheless another photo, so it must not get label 7.
    changed.append(shot("trip/same second.jpg", "10:00:05"));
    changed.last().second << "-EXIF:ImageDescription=Not the one that was deleted";
    // Rating and title change the size of the files. Together with the new names and folders,
    // hardly more than the data of the camera is left to recognize them by.
    for (const char *name : {"trip/Lake", "best/Shore", "trip/first", "trip/second", "best/burst3"})
        changed.append({bench.path(name + QString(".jpg")), {"-XMP:Rating=5", "-XMP-dc:Title=On the lake"}});
    setTags(changed);
    bench.setModified("trip/same second.jpg", 1'600'000'000);
    ASSERT_EQ(bench.update(catalog).result, 0);
    // The photos that are new get 0, and the label 3 of the deleted photo appears nowhere.
    const std::pair<const char *, int> expected[] = {{"trip/Lake.jpg", 1}, {"best/Shore.jpg", 2},
        {"trip/new.jpg", 0}, {"trip/first.jpg", 4}, {"trip/second.jpg", 5}, {"best/burst3.jpg", 6},
        {"trip/same second.jpg", 0}};
    for (const auto &[name, label] : expected)
        EXPECT_EQ(annotation(catalog, name), label) << name;
}

TEST(Update, LabelsOfPhotosThatWereEditedAndRenamedChangeOnlyWithThoseInTheFiles)
{
    Workbench bench;
    bench.prefer("ReadColorLabels", true);
    QList<FileWithTags> photos;
    // Both photos have the same label in the file, and the catalog then gets other ones, 5 and 2.
    for (const QString name : {"1", "2"}) {
        bench.writePhoto(name + ".jpg");
        photos.append({bench.path(name + ".jpg"),
            {"-EXIF:DateTimeOriginal=2019:07:10 10:00:0" + name, "-XMP-xmp:Label=Orange"}});
    }
    setTags(photos);
    const CatalogRef catalog = bench.catalog();
    annotate(catalog, "1.jpg", 5);
    annotate(catalog, "2.jpg", 2);
    bench.move("1.jpg", "rated.jpg");
    bench.move("2.jpg", "unlabeled.jpg");
    // Both files change, but only the second one loses its label. The first still says Orange, so
    // the choice in the catalog stays.
    setTags({{bench.path("rated.jpg"), {"-XMP-xmp:Rating=5"}},
        {bench.path("unlabeled.jpg"), {"-XMP-xmp:Label="}}});
    ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(annotation(catalog, "rated.jpg"), 5);
    // The label follows the file to none, while the comment, which was written in the catalog,
    // remains.
    EXPECT_EQ(labelAt(catalog, "unlabeled.jpg"), 0u);
    EXPECT_NE(fieldAt(catalog, "unlabeled.jpg", ItemField::Comment), "");
}
