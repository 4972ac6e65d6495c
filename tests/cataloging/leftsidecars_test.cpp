/*
 * Changes files behind the catalog's back, updates the catalog, and checks the stars and words it
 * shows and the sidecars on the disk. Tests write files through `bench` and catalog them before
 * they move anything, because the catalog's memory is what links a moved file to its sidecar.
 * rating() and words() ask the catalog, sidecars() asks the disk, and a catalog made afterwards
 * shows what the files themselves hold. Loops share one `bench`, so they clear folders or use new
 * names between rounds, and drop undo actions after edits.
 */
#include "catalog/changes/itemchange.h"
#include "catalog/contents/readagain.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/records/iptcrecord.h"
#include "cataloging/folders/folderupdater.h"
#include "cataloging/modelservices.h"
#include "core/base/undo.h"
#include "core/files/fileengine.h"
#include "metadata/writing/metadatawriter.h"
#include "platform/files/attributes.h"
#include "support/mediafiles.h"
#include "support/otherfilesystem.h"
#include "timezone.h"
#include "workbench/workbench.h"

#include <QDirIterator>
#include <gmock/gmock.h>
#include <thread>

// People rename and move photos and films in the file manager, but leave their sidecars behind.
namespace {
// The same rating gives the same bytes, so tests can compare whole files to see whose sidecar it
// is. Ratings of one digit give files of equal size; where a test appends a space, the size
// changes as well.
QByteArray xmpWithRating(int rating)
{
    return R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">)"
           R"(<rdf:Description xmlns:xmp="http://ns.adobe.com/xap/1.0/" xmp:Rating=")"
        + QByteArray::number(rating) + R"("/></rdf:RDF></x:xmpmeta>)";
}

// Has something of each kind that the tests look for: five stars, a caption, a keyword and a
// position. 59,54.6N is 59 + 54.6 / 60 = 59.91 degrees, and 10,44.4E is 10.74.
const char xmpWithWords[] =
    R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">)"
    R"(<rdf:Description xmlns:xmp="http://ns.adobe.com/xap/1.0/" xmlns:dc="http://purl.org/dc/elements/1.1/")"
    R"( xmlns:exif="http://ns.adobe.com/exif/1.0/" xmp:Rating="5" exif:GPSLatitude="59,54.6N")"
    R"( exif:GPSLongitude="10,44.4E"><dc:description><rdf:Alt><rdf:li xml:lang="x-default">Harbor</rdf:li>)"
    R"(</rdf:Alt></dc:description><dc:subject><rdf:Bag><rdf:li>Oslo</rdf:li></rdf:Bag></dc:subject>)"
    R"(</rdf:Description></rdf:RDF></x:xmpmeta>)";

// Whole updates the entire catalog. The other two update a single folder, "a/" or "b/", and are
// named for a move from a to b.
enum class Updating { Whole, OldFolder, NewFolder };

class SidecarsLeftBehind : public testing::Test {
protected:
    // The two other photos keep a/ and b/ in the catalog and on the disk when IMG_1.jpg leaves, so
    // either folder can still be updated alone. The sidecar's name is a parameter because it can
    // replace the suffix (IMG_1.xmp) or follow it (IMG_1.jpg.xmp).
    CatalogRef catalogWithRatedPhoto(const QString &sidecarName = "a/IMG_1.xmp")
    {
        bench.writePhoto("a/IMG_1.jpg");
        bench.writePhoto("a/other.jpg", 70);
        bench.writePhoto("b/other.jpg", 71);
        bench.write(sidecarName, xmpWithRating(5));
        return bench.catalog();
    }
    // A failed ASSERT leaves just this function, and the test goes on with a catalog that wasn't
    // updated.
    void update(const CatalogRef &catalog, Updating update)
    {
        if (update == Updating::Whole) {
            ASSERT_EQ(bench.update(catalog).result, 0);
            return;
        }
        // Folders are listed with a slash at the end. The folder is looked up in the catalog, so
        // it must have been there at the last update.
        const quint32 folder = recordAt(catalog, update == Updating::OldFolder ? "a/" : "b/").id;
        ASSERT_EQ(
            VXFolderUpdater::updateFolder(VextalItem::itemWithCatItem(catalog->id(), folder)), Result::Ok);
    }
    static int rating(const CatalogRef &catalog, const QString &path)
    {
        return VextalItem::itemWithCatItem(catalog->id(), recordAt(catalog, path).id)->rating();
    }
    // What people have written about a photo: stars, caption and keywords.
    static QString words(const CatalogRef &catalog, const QString &path)
    {
        // Joins the three with spaces, for example "5 Harbor Oslo". A photo without any gives "0
        // ", with both spaces, and several keywords are separated by commas.
        const ItemRef item = VextalItem::itemWithCatItem(catalog->id(), recordAt(catalog, path).id);
        return QString::number(item->rating()) + ' ' + item->iptcStringForType(IptcText::Caption) + ' '
            + item->xmpMixedKeywordsForDisplay().join(',');
    }
    static bool hasPosition(const CatalogRef &catalog, const QString &path)
    {
        return VextalItem::itemWithCatItem(catalog->id(), recordAt(catalog, path).id)->geotag().has_value();
    }
    // Only the catalog still has the words of this photo.
    CatalogRef catalogWithLastWords(const QString &now)
    {
        // Takes over the suffix, so "b/trip.nef" starts as "a/IMG_1.nef". This works for suffixes
        // of three letters, as last(4) includes the dot.
        const QString before = "a/IMG_1" + now.last(4);
        bench.writePhoto(before);
        bench.writePhoto("b/other.jpg", 71);
        if (now.endsWith(".mp4") || now.endsWith(".avi"))
            madeByFfmpeg(bench.path(before), "-f lavfi -i testsrc=d=1:s=64x48");
        // The file gets a caption of its own. If an update took the words from the file instead of
        // keeping the catalog's, this text would show up in place of "Harbor".
        EXPECT_EQ(xmpWriteMultiple(bench.path(before), "<xmpCaption>DIGITAL CAMERA</xmpCaption>"), 0);
        // A date in 2001 makes the file older than the sidecar that is written next.
        bench.setModified(before, 1'000'000'000);
        // Clears the way in case there is a sidecar already, so that xmpWithWords is what the
        // catalog reads.
        QFile::remove(bench.path("a/IMG_1.xmp"));
        bench.write("a/IMG_1.xmp", xmpWithWords);
        const CatalogRef catalog = bench.catalog();
        // The order matters: the catalog has read the sidecar by now, then the file moves and the
        // sidecar goes. The update finds a known file without one and must keep the words.
        bench.move(before, now);
        QFile::remove(bench.path("a/IMG_1.xmp"));
        update(catalog, Updating::Whole);
        EXPECT_EQ(words(catalog, now), "5 Harbor Oslo");
        return catalog;
    }
    // A film takes the name of a deleted one, and moves to another catalog after an update. `stars` are its
    // own.
    void replaceFilmAndMoveIt(const QString &film, const QString &deleted, int stars)
    {
        // One film lasts a second and the other two, so their contents differ although both are
        // test pictures of the same size.
        for (const int number : {1, 2}) {
            const QString path = QString("Pictures/%1.mp4").arg(number);
            bench.write(path);
            madeByFfmpeg(bench.path(path), QString("-f lavfi -i testsrc=d=%1:s=64x48").arg(number));
        }
        // These files remain where they are, so neither folder becomes empty when films come and
        // go.
        bench.write("Pictures/stays.txt");
        bench.write("Videos/any.txt");
        const CatalogRef pictures = bench.catalog(bench.request("Pictures")),
                         videos = bench.catalog(bench.request("Videos"));
        // Paths in a catalog start below its own folder: "Pictures/1.mp4" is listed as "1.mp4".
        const QString name = deleted.section('/', 1);
        QFile::remove(bench.path(deleted));
        bench.move(film, deleted);
        // This update comes between the two moves, so the catalog knows the film under the deleted
        // one's name before it leaves.
        ASSERT_EQ(bench.update(pictures).result, 0);
        EXPECT_EQ(rating(pictures, name), stars);
        bench.move(deleted, "Videos/" + name);
        // The old catalog is updated first and finds the film gone, then the new one finds it.
        for (const CatalogRef &catalog : {pictures, videos})
            ASSERT_EQ(bench.update(catalog).result, 0);
        EXPECT_EQ(rating(videos, name), stars);
    }
    QStringList sidecars() const
    {
        QStringList found;
        // The iterator promises no order, so the result is sorted for comparing. The + 1 also cuts
        // the slash after the folder's path.
        for (QDirIterator files(bench.path(), QDir::Files, QDirIterator::Subdirectories); files.hasNext();) {
            if (const QString path = files.next().sliced(bench.path().size() + 1); path.endsWith(".xmp"))
                found << path;
        }
        found.sort();
        return found;
    }
    // What the catalog lists, as opposed to sidecars(), which looks at the disk. After a sidecar
    // has followed its file, both must agree.
    static QStringList listedSidecars(const CatalogRef &catalog)
    {
        QStringList listed = pathsOf(catalog);
        listed.removeIf([](const QString &path) { return !path.endsWith(".xmp"); });
        listed.sort();
        return listed;
    }

    Workbench bench;
    const ModelServices services;
};
}

// On such disks, the new subfolder looks like the old folder: it has one of its files.
TEST_F(SidecarsLeftBehind, HaveTheirWordsKeptIfTheFileIsInANewSubfolderOfARenamedFolder)
{
    OtherFileSystem disk;
    disk.knowsBirths = false;
    const CatalogRef catalog = catalogWithRatedPhoto();
    // The photo goes into the subfolder before the folder is renamed, so its sidecar ends up one
    // level above it, as c/IMG_1.xmp.
    bench.move("a/IMG_1.jpg", "a/new/IMG_1.jpg");
    bench.move("a", "c");
    update(catalog, Updating::Whole);
    EXPECT_EQ(rating(catalog, "c/new/IMG_1.jpg"), 5);
}

TEST_F(SidecarsLeftBehind, FollowFilmsToAnotherCatalogOfTheDisk)
{
    const auto film = [this](const QString &path, int seconds) {
        bench.write(path);
        madeByFfmpeg(bench.path(path), QString("-f lavfi -i testsrc=d=%1:s=64x48").arg(seconds));
    };
    const struct {
        const char *what, *folder, *folderNow;
        // If false, the new catalog is updated before the old one and once more after it.
        bool isOldCatalogFirst = true;
        Updating how = Updating::Whole; // for the old catalog
    } cases[] = {
        {"the old catalog first", "", ""},
        {"the new catalog first", "", "", false},
        {"the old folder is in a new one", "a/Trip/", "b/2025/Trip/"},
        {"only the folder around a renamed one", "a/Trip/", "a/India/", true, Updating::OldFolder},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        // The index of the case is part of the names, so cases don't meet each other's files. The
        // third one moves "Pictures 2/a/Trip/" to "Pictures 2/b/2025/Trip/".
        const QString pictures = QString("Pictures %1/").arg(&c - cases),
                      videos = QString("Videos %1").arg(&c - cases), folder = pictures + c.folder,
                      folderNow = pictures + c.folderNow;
        film(folder + "a.mp4", 1);
        bench.write(folder + "a.xmp", xmpWithRating(5));
        bench.write(pictures + "stays.txt");
        bench.write(videos + "/any.txt");
        const CatalogRef before = bench.catalog(bench.request(pictures)),
                         now = bench.catalog(bench.request(videos));
        bench.move(folder + "a.mp4", videos + "/a.mp4");
        // The first two cases rename no folder. Elsewhere the final slash is cut off, as these are
        // the paths of the folders themselves.
        if (folder != folderNow)
            bench.move(folder.chopped(1), folderNow.chopped(1));
        std::this_thread::sleep_for(
            std::chrono::milliseconds(1100)); // an edited version would have come by now
        // Another film, of three seconds, takes the old name beside the sidecar left behind. It
        // must get neither the stars nor the sidecar.
        film(folderNow + "a.mp4", 3);
        for (const CatalogRef &catalog :
            c.isOldCatalogFirst ? std::vector{before, now} : std::vector{now, before, now})
            update(catalog, catalog == before ? c.how : Updating::Whole);
        EXPECT_EQ(rating(now, "a.mp4"), 5);
        // The catalog of the pictures must see the newcomer as a film without stars, even though
        // the sidecar stood beside it.
        EXPECT_EQ(rating(before, QString(c.folderNow) + "a.mp4"), 0);
        EXPECT_TRUE(QFile::exists(bench.path(videos + "/a.xmp")));
        EXPECT_FALSE(QFile::exists(bench.path(folderNow + "a.xmp")));
    }
}

TEST_F(SidecarsLeftBehind, FollowFilmsToAnotherCatalogAfterATrip)
{
    // Four ways to leave: from a folder that is renamed, from the top folder, from a folder whose
    // old name is used again, and from a folder that moves into a new one.
    for (const QString name : {"Trip/a", "b", "Lake/c", "Alps/d"}) {
        bench.write("Pictures/" + name + ".mp4");
        madeByFfmpeg(bench.path("Pictures/" + name + ".mp4"), "-f lavfi -i testsrc=d=1:s=64x48");
        bench.write("Pictures/" + name + ".xmp", xmpWithRating(5));
    }
    bench.writePhoto("Pictures/Lake/photo.jpg", 70);
    bench.write("Videos/any.txt");
    const CatalogRef pictures = bench.catalog(bench.request("Pictures")),
                     videos = bench.catalog(bench.request("Videos"));
    annotate(pictures, "Lake/c.mp4", 1);
    bench.move("Pictures/Trip/a.mp4", "Videos/a.mp4");
    bench.move("Pictures/b.mp4", "Videos/b.mp4");
    bench.move("Pictures/Trip", "Pictures/India");
    bench.move("Pictures/Lake/c.mp4", "Videos/c.mp4");
    bench.move("Pictures/Lake", "Pictures/Lake old");
    // Lake now exists again, but as another folder that has just the sidecar, while the photo is
    // in "Lake old". The sidecar has to be found under its old path all the same.
    bench.move("Pictures/Lake old/c.xmp", "Pictures/Lake/c.xmp");
    bench.move("Pictures/Alps/d.mp4", "Videos/d.mp4");
    bench.move("Pictures/Alps", "Pictures/2025/Alps");
    // In this notation, a minus means east of Greenwich, so local time is now 5:30 hours ahead of
    // UTC. The shift isn't a whole number of hours, and it comes between cataloging and updating.
    const TimeZone kolkata("IST-5:30");
    for (const CatalogRef &catalog : {pictures, videos})
        ASSERT_EQ(bench.update(catalog).result, 0);
    for (const QString name : {"a.mp4", "b.mp4", "c.mp4", "d.mp4"})
        EXPECT_EQ(rating(videos, name), 5) << qPrintable(name);
    // No sidecar may remain in Pictures, whether its folder was renamed, moved or replaced.
    EXPECT_EQ(sidecars(), QStringList({"Videos/a.xmp", "Videos/b.xmp", "Videos/c.xmp", "Videos/d.xmp"}));
}

// In New York, the dates of this film are four hours earlier than in London, and all others are five.
TEST_F(SidecarsLeftBehind, FollowAFilmThatIsTheOnlyOneFromSummer)
{
    // In UTC, these are 15 June 2025 and 9 January 2026. EST5EDT is 4 * 3600 = 14400 seconds
    // behind in June and 18000 in January, so no single shift fits all the dates.
    constexpr qint64 june = 1'750'000'000, january = 1'768'000'000;
    const TimeZone london("UTC");
    const auto film = [this](const QString &path, int seconds, qint64 modified) {
        bench.write(path);
        madeByFfmpeg(bench.path(path), QString("-f lavfi -i testsrc=d=%1:s=64x48").arg(seconds));
        bench.setModified(path, modified);
    };
    film("1.mp4", 1, june);
    film("2.mp4", 2, january);
    bench.write("1.xmp", xmpWithRating(5));
    // Without this, the sidecar would have the date of the test run. Now the first film alone has
    // a date in summer.
    bench.setModified("1.xmp", january);
    const CatalogRef catalog = bench.catalog();
    // The second film makes room, the first takes its name, and a third takes the name of the
    // first. So 1.xmp stands beside a stranger and must become 2.xmp.
    bench.move("2.mp4", "3.mp4");
    bench.move("1.mp4", "2.mp4");
    film("1.mp4", 3, january);
    // It must come after cataloging, so that the same dates are seen with another offset during
    // the update.
    const TimeZone newYork("EST5EDT");
    update(catalog, Updating::Whole);
    EXPECT_EQ(rating(catalog, "1.mp4"), 0);
    EXPECT_EQ(rating(catalog, "2.mp4"), 5);
    EXPECT_EQ(sidecars(), QStringList("2.xmp"));
}

TEST_F(SidecarsLeftBehind, StayIfAnotherFolderHasTakenTheNameExactlyADayLater)
{
    // A day is a whole number of hours, as shifts between time zones often are. Dates that differ
    // by it must still count as different here.
    constexpr qint64 day = 86'400, first = 1'700'000'000;
    const auto setDates = [&](qint64 seconds) {
        bench.setModified("Pictures/Today/a.xmp", seconds);
        // The creation date is in nanoseconds: 1'700'000'000 seconds become 1.7e18, which fits
        // into a qint64 (about 9.2e18).
        ASSERT_EQ(
            platform::storeCreationDate(bench.path("Pictures/Today").toUtf8(), seconds * 1'000'000'000), 0);
    };
    bench.write("Pictures/Today/a.mp4");
    madeByFfmpeg(bench.path("Pictures/Today/a.mp4"), "-f lavfi -i testsrc=d=1:s=64x48");
    bench.write("Pictures/Today/a.xmp", xmpWithRating(5));
    bench.write("Pictures/stays.txt");
    bench.write("Videos/any.txt");
    // The dates have to be set before cataloging, as the catalog compares with what it saw then.
    setDates(first);
    const CatalogRef pictures = bench.catalog(bench.request("Pictures")),
                     videos = bench.catalog(bench.request("Videos"));
    bench.move("Pictures/Today/a.mp4", "Videos/a.mp4");
    // Three stars instead of five leave the size as it was, so size doesn't tell the two sidecars
    // apart. Writing changes the date, so setDates() follows.
    bench.write("Pictures/Today/a.xmp", xmpWithRating(3));
    setDates(first + day);
    for (const CatalogRef &catalog : {pictures, videos})
        ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(sidecars(), QStringList("Pictures/Today/a.xmp"));
}

TEST_F(SidecarsLeftBehind, StayIfTheirFilmWasDeletedAndTheNextOneMovesToAnotherCatalog)
{
    bench.write("Pictures/1.xmp", xmpWithRating(5));
    // The second film has no stars and takes the name 1.mp4 beside the sidecar of the deleted
    // film. It must show 0, and leave for Videos without that sidecar.
    replaceFilmAndMoveIt("Pictures/2.mp4", "Pictures/1.mp4", 0);
    EXPECT_EQ(sidecars(), QStringList("Pictures/1.xmp"));
}

// The sidecar of the film that it had replaced was in the way.
TEST_F(SidecarsLeftBehind, FollowAFilmToAnotherCatalogAlthoughTheyCouldNotFollowItBefore)
{
    for (const int number : {1, 2})
        bench.write(QString("Pictures/%1.xmp").arg(number), xmpWithRating(number));
    // The first film becomes 2.mp4, but 2.xmp of the deleted film is there, so 1.xmp can't take
    // that name. In Videos the name is free: 1.xmp becomes Videos/2.xmp, and Pictures/2.xmp stays.
    replaceFilmAndMoveIt("Pictures/1.mp4", "Pictures/2.mp4", 1);
    EXPECT_THAT(sidecars(), ElementsAre("Pictures/2.xmp", "Videos/2.xmp"));
}

TEST_F(SidecarsLeftBehind, FollowTheirFilesAfterAnUpdate)
{
    const struct {
        // `now` is the photo's new path. The sidecar has to keep its way of naming:
        // a/IMG_1.jpg.xmp becomes b/trip.jpg.xmp, not b/trip.xmp.
        const char *now, *sidecarBefore, *sidecarNow;
        Updating how;
        bool hasSuccessor = false; // already during the first update
    } cases[] = {
        {"a/trip.jpg", "a/IMG_1.xmp", "a/trip.xmp", Updating::Whole},
        {"a/trip.jpg", "a/IMG_1.xmp", "a/trip.xmp", Updating::OldFolder},
        {"a/img_1.jpg", "a/IMG_1.xmp", "a/img_1.xmp", Updating::Whole},
        {"b/IMG_1.jpg", "a/IMG_1.xmp", "b/IMG_1.xmp", Updating::Whole},
        {"b/IMG_1.jpg", "a/IMG_1.xmp", "b/IMG_1.xmp", Updating::OldFolder},
        {"b/IMG_1.jpg", "a/IMG_1.xmp", "b/IMG_1.xmp", Updating::NewFolder},
        {"b/trip.jpg", "a/IMG_1.jpg.xmp", "b/trip.jpg.xmp", Updating::NewFolder},
        {"b/trip.jpg", "a/IMG_1.jpg.xmp", "b/trip.jpg.xmp", Updating::Whole, true},
    };
    // With OldFolder, the update sees the photo's departure; with NewFolder, its arrival. For a
    // move to b/, either one alone must be enough to bring the sidecar along.
    for (const auto &c : cases) {
        SCOPED_TRACE(QString("%1 %2").arg(c.now).arg(int(c.how)).toStdString());
        const CatalogRef catalog = catalogWithRatedPhoto(c.sidecarBefore);
        ASSERT_EQ(rating(catalog, "a/IMG_1.jpg"), 5);
        bench.move("a/IMG_1.jpg", c.now);
        if (c.hasSuccessor)
            bench.writePhoto("a/IMG_1.jpg", 80);
        update(catalog, c.how);
        EXPECT_EQ(rating(catalog, c.now), 5);
        EXPECT_EQ(sidecars(), QStringList(c.sidecarNow));
        // The catalog must list the sidecar at its new place right after this update, and no
        // longer at the old one.
        EXPECT_EQ(listedSidecars(catalog), QStringList(c.sidecarNow));
        if (c.hasSuccessor) {
            EXPECT_EQ(rating(catalog, "a/IMG_1.jpg"), 0);
        }
        // A photo that gets the old name later must not inherit the stars: the sidecar has left,
        // and the catalog's values belong to the moved photo.
        bench.writePhoto("a/IMG_1.jpg", 80);
        update(catalog, Updating::Whole);
        EXPECT_EQ(rating(catalog, c.now), 5);
        EXPECT_EQ(rating(catalog, "a/IMG_1.jpg"), 0);
        QDir(bench.path("a")).removeRecursively();
        QDir(bench.path("b")).removeRecursively();
    }
}

TEST_F(SidecarsLeftBehind, StayWhereTheyMayBelongToAnotherFile)
{
    const struct {
        const char *what;
        // Runs after the photo has moved and before the update, so the catalog meets both changes
        // at once.
        std::function<void(const Workbench &)> meanwhile;
        // In alphabetical order, as sidecars() sorts what it finds and the lists are compared in
        // order.
        QStringList sidecars;
        int rating = 5;
    } cases[] = {
        {"changed", [](const Workbench &bench) { bench.write("a/IMG_1.xmp", xmpWithRating(2) + ' '); },
            {"a/IMG_1.xmp"}},
        {"the new place has one", [](const Workbench &bench) { bench.write("b/trip.xmp", xmpWithRating(3)); },
            {"a/IMG_1.xmp", "b/trip.xmp"}, 3},
        {"a link",
            [](const Workbench &bench) {
                // The link leads to the same contents that the sidecar had, yet it must stay a
                // link in its place.
                QFile::rename(bench.path("a/IMG_1.xmp"), bench.path("b/target"));
                QFile::link("../b/target", bench.path("a/IMG_1.xmp"));
            },
            {"a/IMG_1.xmp"}},
        {"copied",
            [](const Workbench &bench) {
                // cp -a keeps the dates, so the file at the old name is like the one that was
                // cataloged there, and the sidecar still has its photo.
                ASSERT_EQ(
                    std::system(qPrintable(
                        QString("cp -a '%1' '%2'").arg(bench.path("b/trip.jpg"), bench.path("a/IMG_1.jpg")))),
                    0);
            },
            {"a/IMG_1.xmp"}},
        {"shared with another photo", [](const Workbench &bench) { bench.writePhoto("a/IMG_1.png", 90); },
            {"a/IMG_1.xmp", "b/trip.xmp"}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        const CatalogRef catalog = catalogWithRatedPhoto();
        bench.move("a/IMG_1.jpg", "b/trip.jpg");
        c.meanwhile(bench);
        update(catalog, Updating::Whole);
        EXPECT_EQ(rating(catalog, "b/trip.jpg"), c.rating);
        EXPECT_EQ(sidecars(), c.sidecars);
        // Moves the photo once more to see whether the stars last. Where the sidecar stayed in a/,
        // no file beside the photo has them.
        bench.move("b/trip.jpg", "b/again.jpg");
        update(catalog, Updating::Whole);
        if (c.rating == 5) {
            EXPECT_EQ(rating(catalog, "b/again.jpg"), c.rating) << "only the catalog has it";
        }
        QDir(bench.path("a")).removeRecursively();
        QDir(bench.path("b")).removeRecursively();
    }
}

TEST_F(SidecarsLeftBehind, FollowLaterIfTheyCannotNow)
{
    bench.writePhoto("a/IMG_1.nef");
    bench.writePhoto("b/other.jpg", 71);
    bench.write("a/IMG_1.xmp", xmpWithWords);
    const CatalogRef catalog = bench.catalog();
    // While changes are forbidden, the sidecar can't be moved, so the catalog has to carry the
    // words from place to place.
    bench.prefer(Prefs::forbidChanges.key(), true);
    const char *names[] = {"a/IMG_1.nef", "b/first.nef", "a/second.nef", "b/trip.nef"};
    for (int i = 1; i < 4; ++i) {
        // The photo goes through b/first.nef and a/second.nef to b/trip.nef, so in the second
        // round it is back in the folder of its sidecar.
        bench.move(names[i - 1], names[i]);
        bench.writePhoto("a/IMG_1.nef", 80); // the next photo gets the old name
        // The second update finds nothing new. It must neither drop the words nor give them to the
        // photo beside the sidecar.
        for (int updates = 0; updates < 2; ++updates) {
            update(catalog, Updating::Whole);
            EXPECT_EQ(words(catalog, names[i]), "5 Harbor Oslo");
            EXPECT_EQ(words(catalog, "a/IMG_1.nef"), "0  ");
            EXPECT_EQ(sidecars(), QStringList("a/IMG_1.xmp"));
        }
    }
    bench.prefer(Prefs::forbidChanges.key(), false);
    // Although nothing has moved since the last update, the sidecar now goes straight from
    // a/IMG_1.xmp to b/trip.xmp, past the places in between.
    update(catalog, Updating::Whole);
    EXPECT_EQ(words(catalog, "b/trip.nef"), "5 Harbor Oslo");
    EXPECT_EQ(words(catalog, "a/IMG_1.nef"), "0  ");
    EXPECT_EQ(sidecars(), QStringList("b/trip.xmp"));
}

// Until the next update, the catalog doesn't list sidecars that people have made by editing.
TEST_F(SidecarsLeftBehind, FollowAlthoughTheyAreNew)
{
    for (const Updating how : {Updating::Whole, Updating::OldFolder}) {
        SCOPED_TRACE(int(how));
        for (const int number : {1, 2, 3})
            bench.writePhoto(QString("a/%1.nef").arg(number), 100 * number);
        const CatalogRef catalog = bench.catalog();
        for (const int number : {1, 2, 3}) {
            ItemChange change;
            change.rating = number;
            const quint32 item = recordAt(catalog, QString("a/%1.nef").arg(number)).id;
            // The edit writes the stars to a sidecar beside the raw photo, so 1.xmp, 2.xmp and
            // 3.xmp come into being after cataloging.
            ASSERT_EQ(changeItem(*VextalItem::itemWithCatItem(catalog->id(), item), change), Result::Ok);
        }
        QFile::remove(bench.path("a/1.nef")); // but not its sidecar
        // Photo 2 now stands beside 1.xmp, which has one star, and photo 3 beside 2.xmp. Reading
        // the nearest sidecar would give 1 and 2 instead of 2 and 3.
        bench.move("a/2.nef", "a/1.nef");
        bench.move("a/3.nef", "a/2.nef");
        update(catalog, how);
        EXPECT_EQ(rating(catalog, "a/1.nef"), 2);
        EXPECT_EQ(rating(catalog, "a/2.nef"), 3);
        // The sidecars must also be able to follow a second time, after the update has moved them.
        bench.move("a/1.nef", "a/trip.nef");
        bench.move("a/2.nef", "a/1.nef");
        update(catalog, Updating::Whole);
        EXPECT_EQ(rating(catalog, "a/trip.nef"), 2);
        EXPECT_EQ(rating(catalog, "a/1.nef"), 3);
        // A new catalog knows nothing of the edits, so these two stars come from the files.
        const CatalogRef anew = bench.catalog();
        EXPECT_EQ(rating(anew, "a/trip.nef"), 2);
        // The undo actions belong to photos that are deleted next, and mustn't reach into the
        // following round.
        UndoManager::singleton().removeAllActions(qApp);
        QDir(bench.path("a")).removeRecursively();
    }
}

// The catalog doesn't list the sidecars that it has written until their folder is updated.
TEST_F(SidecarsLeftBehind, AreNotReadAgainForExchangedFilmsAfterTheirFolderWasUpdated)
{
    for (const int number : {1, 2}) {
        const QString film = QString("a/%1.mp4").arg(number);
        bench.write(film);
        madeByFfmpeg(bench.path(film), QString("-f lavfi -i testsrc=d=%1:s=64x48").arg(number));
    }
    const CatalogRef catalog = bench.catalog();
    for (const int number : {1, 2}) {
        ItemChange change;
        change.rating = number;
        change.comment = "a film";
        const quint32 item = recordAt(catalog, QString("a/%1.mp4").arg(number)).id;
        ASSERT_EQ(changeItem(*VextalItem::itemWithCatItem(catalog->id(), item), change), Result::Ok);
    }
    // The films exchange their names by way of 3.mp4, so each one has the other's old name.
    bench.move("a/1.mp4", "a/3.mp4");
    bench.move("a/2.mp4", "a/1.mp4");
    bench.move("a/3.mp4", "a/2.mp4");
    // The folder's update comes first, and the update of everything must not undo its result by
    // reading a sidecar for the wrong film.
    for (const Updating how : {Updating::OldFolder, Updating::Whole}) {
        update(catalog, how);
        EXPECT_EQ(rating(catalog, "a/1.mp4"), 2);
        EXPECT_EQ(rating(catalog, "a/2.mp4"), 1);
    }
    UndoManager::singleton().removeAllActions(qApp);
}

// The JPEG didn't use the sidecar before, so it doesn't get it now, whether it stays or moves along.
TEST_F(SidecarsLeftBehind, BelongToTheRawPhotoAndNotToItsJpeg)
{
    for (const bool movesJpeg : {false, true}) {
        // The raw photo and the JPEG share the name that the sidecar has. The photo in b/ makes
        // that folder known before anything moves there.
        for (const char *photo : {"a/IMG_1.nef", "a/IMG_1.jpg", "b/other.jpg"})
            bench.writePhoto(photo);
        bench.write("a/IMG_1.xmp", xmpWithRating(5));
        const CatalogRef catalog = bench.catalog();
        bench.move("a/IMG_1.nef", "b/IMG_1.nef");
        if (movesJpeg)
            bench.move("a/IMG_1.jpg", "b/IMG_1.jpg");
        update(catalog, Updating::Whole);
        EXPECT_EQ(sidecars(), QStringList("b/IMG_1.xmp"));
        // The JPEG has no stars in either round, even when it arrives beside the sidecar in b/.
        EXPECT_EQ(rating(catalog, movesJpeg ? "b/IMG_1.jpg" : "a/IMG_1.jpg"), 0);
        QDir(bench.path("b")).removeRecursively();
    }
}

// Then each file stands beside the sidecar of another one.
TEST_F(SidecarsLeftBehind, FollowRenumberedFiles)
{
    const struct {
        const char *what;
        // Pairs of old and new name, in an order in which each new name is free: 4 becomes 5
        // before 3 becomes 4. An exchange needs "x" for that.
        std::vector<std::pair<const char *, const char *>> renamed;
        QMap<QString, int> after;
        // If false, the test asks for the right stars in the catalog and for a sidecar beside each
        // photo, but not for its contents.
        bool areSidecarsRight = true;
    } cases[] = {
        {"the first one was deleted with its sidecar", {{"2", "1"}, {"3", "2"}, {"4", "3"}},
            {{"1", 2}, {"2", 3}, {"3", 4}}},
        {"a new one came before them", {{"4", "5"}, {"3", "4"}, {"2", "3"}}, {{"3", 2}, {"4", 3}, {"5", 4}}},
        {"two have exchanged their names", {{"2", "x"}, {"3", "2"}, {"x", "3"}},
            {{"2", 3}, {"3", 2}, {"4", 4}}, false},
    };
    // Two runs for each case, six in all: the even ones update everything and the odd ones start
    // with the folder. The exchange updates everything in both of its runs.
    for (int run = 0; run < 2 * int(std::size(cases)); ++run) {
        const auto &c = cases[run / 2];
        const bool updatesFolder = run % 2 && c.areSidecarsRight; // which doesn't notice exchanged names
        const Updating how = updatesFolder ? Updating::OldFolder : Updating::Whole;
        SCOPED_TRACE(QString("%1 %2").arg(c.what).arg(int(how)).toStdString());
        const auto photo = [](const QString &name) { return "a/" + name + ".jpg"; };
        const auto sidecar = [](const QString &name) { return "a/" + name + ".xmp"; };
        for (int i = 1; i <= 4; ++i) {
            bench.writePhoto(photo(QString::number(i)), 100 * i);
            bench.write(sidecar(QString::number(i)), xmpWithRating(i));
        }
        const CatalogRef catalog = bench.catalog();
        // Photo 1 and its sidecar go in all cases, so the name is free and its stars must not turn
        // up elsewhere.
        QFile::remove(bench.path("a/1.jpg"));
        QFile::remove(bench.path("a/1.xmp"));
        for (const auto &[before, now] : c.renamed)
            bench.move(photo(before), photo(now));
        // The second update must leave everything as the first one made it.
        for (const Updating updating : {how, Updating::Whole}) {
            update(catalog, updating);
            for (const auto &[name, stars] : c.after.asKeyValueRange()) {
                EXPECT_EQ(rating(catalog, photo(name)), stars) << name.toStdString();
                QFile file(bench.path(sidecar(name)));
                ASSERT_TRUE(file.open(QFile::ReadOnly)) << name.toStdString();
                if (c.areSidecarsRight) {
                    EXPECT_EQ(file.readAll(), xmpWithRating(stars)) << name.toStdString();
                }
            }
        }
        QDir(bench.path("a")).removeRecursively();
    }
}

// Otherwise, the new sidecar would have only the edit, and whoever reads the file next would lose the rest.
TEST_F(SidecarsLeftBehind, AreReplacedByWholeOnesWhenPeopleEditTheirFiles)
{
    // Raw photos, JPEGs and two kinds of films, because the place where an edit is written may
    // depend on the format.
    for (const char *photo : {"b/trip.nef", "b/trip.jpg", "b/trip.mp4", "b/trip.avi"}) {
        for (const bool isUpdatedMeanwhile : {false, true}) {
            SCOPED_TRACE(QString("%1 %2").arg(photo).arg(isUpdatedMeanwhile).toStdString());
            const CatalogRef catalog = catalogWithLastWords(photo);
            // Looks in the catalog, then in a new one that has just the files to go by, and, if
            // asked, in the old one after it was updated. The position counts too, since words()
            // doesn't include it.
            const auto expectEverywhere = [&](const char *expected) {
                EXPECT_EQ(words(catalog, photo), expected);
                const CatalogRef anew = bench.catalog();
                EXPECT_EQ(words(anew, photo), expected) << "in the file";
                EXPECT_TRUE(hasPosition(anew, photo));
                if (isUpdatedMeanwhile) {
                    // This also runs before the undo below, which then has to work on a catalog
                    // that was updated since the edit.
                    update(catalog, Updating::Whole);
                    EXPECT_EQ(words(catalog, photo), expected) << "after an update";
                }
            };
            ItemChange change;
            change.keywords.add = {"sea"};
            ASSERT_EQ(
                changeItem(*VextalItem::itemWithCatItem(catalog->id(), recordAt(catalog, photo).id), change),
                Result::Ok);
            expectEverywhere("5 Harbor Oslo,sea");
            // Undoing must take away "sea" and nothing else: the stars, the caption, the first
            // keyword and the position stay in the file.
            UndoManager::singleton().undo();
            expectEverywhere("5 Harbor Oslo");
            UndoManager::singleton().removeAllActions(qApp);
            QDir(bench.path("a")).removeRecursively();
            QDir(bench.path("b")).removeRecursively();
        }
    }
}

// Programs for GPS tracks write nothing else.
TEST_F(SidecarsLeftBehind, MayHaveOnlyAPosition)
{
    for (const QString suffix : {"avi", "mp4", "nef"}) {
        SCOPED_TRACE(suffix.toStdString());
        const QString before = "a/IMG_1." + suffix, photo = "b/trip." + suffix;
        bench.writePhoto(before);
        if (suffix != "nef")
            madeByFfmpeg(bench.path(before), "-f lavfi -i testsrc=d=1:s=64x48");
        // So the film has a rating of its own, though it is 0, and the position must be kept all
        // the same.
        if (suffix == "mp4") // some cameras do this
            QProcess::execute("exiftool", {"-overwrite_original", "-XMP-xmp:Rating=0", bench.path(before)});
        bench.write("a/IMG_1.xmp",
            R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">)"
            R"(<rdf:Description xmlns:exif="http://ns.adobe.com/exif/1.0/" exif:GPSLatitude="59,54.6N")"
            R"( exif:GPSLongitude="10,44.4E"/></rdf:RDF></x:xmpmeta>)");
        const CatalogRef catalog = bench.catalog();
        bench.move(before, photo);
        // After this, the catalog alone knows the position. The edit below adds a keyword and has
        // to write the position along with it.
        QFile::remove(bench.path("a/IMG_1.xmp"));
        update(catalog, Updating::Whole);
        ASSERT_TRUE(hasPosition(catalog, photo));
        ItemChange change;
        change.keywords.add = {"sea"};
        const quint32 item = recordAt(catalog, photo).id;
        ASSERT_EQ(changeItem(*VextalItem::itemWithCatItem(catalog->id(), item), change), Result::Ok);
        // The new catalog reads the files, so this fails if the edit has written just the keyword.
        EXPECT_TRUE(hasPosition(bench.catalog(), photo));
        QDir(bench.path("b")).removeRecursively();
    }
    UndoManager::singleton().removeAllActions(qApp);
}

TEST_F(SidecarsLeftBehind, EditsReplaceTheWordsOfAnotherFile)
{
    bench.writePhoto("a/1.nef", 100);
    bench.writePhoto("a/2.jpg", 200);
    const MetadataChange place = {.position = ExifPosition{.latitude = 48, .longitude = 11}};
    // The position is written while the file is a JPEG, so it goes into the file itself and not
    // into a sidecar. It moves along when the file gets another name.
    ASSERT_EQ(writeMetadata(bench.path("a/2.jpg"), place).error, Result::Ok);
    bench.move("a/2.jpg", "a/2.nef");
    // The keyword "1" shows whose words these are after the exchange.
    bench.write("a/1.xmp", QByteArray(xmpWithWords).replace("Oslo", "1"));
    bench.write("a/2.xmp", xmpWithRating(0));
    const CatalogRef catalog = bench.catalog();
    // The photos exchange their names, but each name still has the sidecar it had before. So 2.nef
    // has its words from the catalog, while 1.nef stands beside words that aren't its own.
    bench.move("a/1.nef", "a/x.nef");
    bench.move("a/2.nef", "a/1.nef");
    bench.move("a/x.nef", "a/2.nef");
    update(catalog, Updating::Whole);
    ASSERT_EQ(words(catalog, "a/2.nef"), "5 Harbor 1");
    ASSERT_EQ(words(catalog, "a/1.nef"), "0  ");
    ItemChange change;
    change.keywords.add = {"sea"};
    // Both edits have to replace the sidecar at hand: 2.nef gets "5 Harbor 1,sea" in place of no
    // stars, and 1.nef gets "sea" without the stars, caption and position of the other photo.
    for (const char *photo : {"a/2.nef", "a/1.nef"}) {
        const quint32 item = recordAt(catalog, photo).id;
        ASSERT_EQ(changeItem(*VextalItem::itemWithCatItem(catalog->id(), item), change), Result::Ok);
    }
    const CatalogRef anew = bench.catalog();
    EXPECT_EQ(words(anew, "a/2.nef"), "5 Harbor 1,sea");
    EXPECT_EQ(words(anew, "a/1.nef"), "0  sea");
    EXPECT_TRUE(hasPosition(anew, "a/1.nef"));
    QByteArray sidecar;
    EXPECT_EQ(feLoadFile(bench.path("a/1.xmp"), &sidecar), Result::Ok);
    // The position that 1.nef still has is its own, from inside the file. The one in the old
    // sidecar must be gone.
    EXPECT_FALSE(sidecar.contains("GPS")) << "the place of the other photo";
    UndoManager::singleton().removeAllActions(qApp);
}

// Updating a folder doesn't read files that the catalog knows, so the next update must.
TEST_F(SidecarsLeftBehind, ThoseOfOtherProgramsAreReadAlthoughTheirFolderWasUpdated)
{
    const CatalogRef catalog = catalogWithRatedPhoto("a/other.xmp");
    ASSERT_EQ(rating(catalog, "a/other.jpg"), 5);
    // Four situations before one update of the folder: a known photo gets a sidecar, a known
    // sidecar changes, a known photo moves in and has one, and a new photo comes with one.
    bench.write("a/IMG_1.xmp", xmpWithWords);
    bench.write("a/other.xmp", xmpWithRating(4) + ' ');
    bench.move("b/other.jpg", "a/moved.jpg");
    bench.write("a/moved.xmp", xmpWithRating(2));
    bench.writePhoto("a/new.jpg", 90);
    bench.write("a/new.xmp", xmpWithWords);
    update(catalog, Updating::OldFolder);
    // The new photo is the one whose words are read at once, since the catalog didn't know it.
    EXPECT_EQ(words(catalog, "a/new.jpg"), "5 Harbor Oslo");
    ItemChange change;
    change.keywords.add = {"sea"};
    const auto edit = [&](const char *photo, ChangeWhere where) {
        const quint32 item = recordAt(catalog, photo).id;
        return changeItem(*VextalItem::itemWithCatItem(catalog->id(), item), change, where);
    };
    // The sidecar of this photo hasn't been read yet. The edit must keep what it says, so "Harbor"
    // and "Oslo" are still there with "sea" afterwards.
    ASSERT_EQ(edit("a/IMG_1.jpg", ChangeWhere::FileAndCatalog), Result::Ok);
    // This edit leaves the sidecar without "sea". If the next update read it again, the keyword
    // would be lost.
    ASSERT_EQ(edit("a/new.jpg", ChangeWhere::CatalogOnly), Result::Ok);
    // The first update catches up on the sidecars that were passed over, and the second shows that
    // the results last.
    for (int updates = 0; updates < 2; ++updates) {
        update(catalog, Updating::Whole);
        EXPECT_EQ(words(catalog, "a/IMG_1.jpg"), "5 Harbor Oslo,sea");
        EXPECT_EQ(rating(catalog, "a/other.jpg"), 4);
        EXPECT_EQ(rating(catalog, "a/moved.jpg"), 2);
        const quint32 sidecar = recordAt(catalog, "a/IMG_1.xmp").id;
        EXPECT_FALSE(ItemReader(catalog->id(), sidecar).details().has(mustBeReadAgain)) << "only once";
        EXPECT_EQ(words(catalog, "a/new.jpg"), "5 Harbor Oslo,sea") << "the catalog's words";
    }
    UndoManager::singleton().removeAllActions(qApp);
}

TEST_F(SidecarsLeftBehind, NewThumbnailsDoNotReplaceTheirValues)
{
    // The photo now has its words in the catalog alone, while the file says "DIGITAL CAMERA".
    const CatalogRef catalog = catalogWithLastWords("b/trip.jpg");
    catSettingsBlock request = bench.request();
    // New thumbnails mean that the photo is opened again, which must not bring in the file's own
    // caption or clear the stars.
    request.updateExisting = request.regeneratePhotoThumbs = true;
    ASSERT_TRUE(bench.run(request).isUpdate);
    EXPECT_EQ(words(catalog, "b/trip.jpg"), "5 Harbor Oslo");
}
