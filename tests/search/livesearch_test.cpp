/*
 * Runs searches over real files on disk, alone and mixed with items from catalogs. The fixture
 * points HOME into a folder of its own and describes the mounted volumes in a table, and the tests
 * write files there. A query passes through liveQuery and FindCatalogs and comes back as sorted
 * names, so a test compares one string. Other tests watch which files a search opens, stop a
 * search halfway, and use the hits as items that belong to no catalog.
 */
#include "findcatalogs.h"

#include "catalog/records/catalogprefs.h"
#include "catalog/storage/announce.h"
#include "cataloging/request/databasesettings.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/desktop/fileinfo.h"
#include "core/preferences/preferences.h"
#include "search/found/founditem.h"
#include "search/found/founditems.h"
#include "search/live/livesearch.h"
#include "search/matchers/conditions.h"
#include "support/mediafiles.h"
#include "support/pictures.h"
#include "support/volumetable.h"

#include <gtest/gtest.h>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {
// A home folder, a USB stick, and volumes that must not be searched.
class LiveFind : public testing::Test {
protected:
    // The body needs volumes, which is a member and therefore already built. HOME has to change
    // before a search runs, otherwise the walk would cover the home folder of whoever runs the
    // tests.
    LiveFind()
    {
        qputenv("HOME", volumes.path("home").toUtf8());
        for (const char *folder : {"home/stick", "boot", "share"})
            volumes.makeFolder(folder);
        // The stick is mounted inside the home folder, so both the walk of home and the volume
        // itself lead to it, yet its file must be found once. The boot and share entries each have
        // one property that keeps their files out of the results.
        volumes.write(R"([{"mountPath": "DIR/home/stick"}, {"mountPath": "/"},
            {"mountPath": "DIR/boot", "browsable": false}, {"mountPath": "DIR/share", "network": true}])");
    }

    // The parent folder comes first because writing the file needs it: for "home/a/b/lake-deep"
    // the section call drops the last part and leaves "home/a/b".
    QString write(const QString &inside, const QByteArray &content = "x") const
    {
        volumes.makeFolder(inside.section('/', 0, -2));
        writeFile(volumes.path(inside), content);
        return volumes.path(inside);
    }
    // The height stays at 48, so a width of 200 or the default 64 gives a landscape picture and 20
    // a portrait one. The bytes are JPEG whatever suffix the name has.
    QString writePhoto(const QString &inside, int width = 64) const
    {
        return write(inside, savedAs(quarteredPicture(width, 48), "jpg"));
    }
    // Without searchSpotlight the same rows find only what is in catalogs.
    static findQueryRecord liveQuery(const std::vector<findQueryRow> &rows, bool isAND = true)
    {
        findQueryRecord query = queryOf(rows, isAND);
        query.searchSpotlight = true;
        return query;
    }
    // Sorting makes the result independent of the order in which the disk yields files. The sort
    // goes by character code, so "Trips" comes before "stick" and "lake-stick" before "lake.app".
    std::string found(const std::vector<findQueryRow> &rows, bool isAND = true) const
    {
        QStringList names = catalogs.find(liveQuery(rows, isAND));
        names.sort();
        return names.join(' ').toStdString();
    }
    static findQueryRow named(const QString &text)
    {
        return textRow(FindKind::Name, FindText::Contains, text);
    }
    static findQueryRow ofKind(qint16 kind) { return numberRow(FindKind::Kind, FindChoice::Is, kind); }

    const VolumeTable volumes;
    FindCatalogs catalogs;

private:
};
}

// Hidden folders, the inside of an app, and the boot and share volumes must stay out. The app
// itself is a hit, while lake-inside within it is not.
TEST_F(LiveFind, SearchesOnlyWherePeopleKeepTheirFiles)
{
    catalogs.add("Disk", {{"lake-listed"}});
    for (const char *path : {"home/a/b/lake-deep", "home/stick/lake-stick", "home/.lake-hidden",
             "home/.cache/lake-cached", "home/lake.app/lake-inside", "boot/lake-boot", "share/lake-share"})
        write(path);
    // The link is a hit under its own name, but the walk must not follow it, or lake-boot would
    // turn up through it.
    ASSERT_TRUE(QFile::link(volumes.path("boot"), volumes.path("home/lake-link")));
    // Opening a pipe for reading normally waits for a writer, so a search that took this for a
    // photo because of its suffix could hang.
    ASSERT_EQ(::mkfifo(volumes.path("home/lake-pipe.jpg").toUtf8(), 0600), 0);

    EXPECT_EQ(found({named("LAKE")}), "lake-deep lake-link lake-listed lake-stick lake.app");
    EXPECT_EQ(found({named("lake"), ofKind(FindFileKind::Invisible)}), ".lake-hidden");
    EXPECT_EQ(catalogs.find(queryOf({named("lake")})), QStringList("lake-listed"));
    // This source shuts out the files on disk even though searchSpotlight is set, and the name in
    // the catalog does not count for it either.
    findQueryRecord catalogsOnly = liveQuery({named("lake")});
    catalogsOnly.source = FindSource::CatalogMetadata;
    EXPECT_EQ(catalogs.find(catalogsOnly), QStringList());
}

// Each case runs against the same small set of files, so a row that matches too much shows up as
// an extra name.
TEST_F(LiveFind, ConditionsWorkLikeInACatalog)
{
    setTags(writePhoto("home/Trips/wide.jpg", 200),
        {"-XMP:City=Zürich", "-XMP:Subject=lake", "-EXIF:ISO=400", "-XMP:Rating=5",
            "-XMP:Label=" + prefGetLabelName(2), "-EXIF:DateTimeOriginal=2019:05:17 23:30:00"});
    writePhoto("home/Trips/tall.jpg", 20);
    madeByFfmpeg(volumes.path("home/song.mp3"), "-f lavfi -i sine=d=3 -metadata artist=Bach");
    madeByFfmpeg(volumes.path("home/film.mov"), "-f lavfi -i testsrc=d=1:s=64x48 -metadata artist=Bach");
    // The word comes after 3000 other letters, so looking at just the start of the text would miss
    // it.
    write("home/letter.rtf", "{\\rtf1 " + QByteArray(3000, 'a') + " regards}");
    // The quote and the star must be taken literally when a condition asks for them.
    write("home/it's*.zip");
    QFile old(write("home/old", "12345"));
    ASSERT_TRUE(old.open(QFile::ReadOnly));
    // Half past midnight local time is still 2 February in UTC for a zone one hour ahead, so the
    // match on 3 February needs local dates.
    ASSERT_TRUE(old.setFileTime(QDateTime({2020, 2, 3}, {0, 30}), QFile::FileModificationTime));
    ASSERT_EQ(feWriteFinderComment(old.fileName(), "keep this", false), 0);
    ASSERT_EQ(feWriteItemTags(old.fileName(), "lake"), 0);

    const auto rated = [](qint64 stars) { return numberRow(FindKind::Rating, FindRating::Is, stars); };
    const findQueryRow withPreview = numberRow(FindKind::Photo, FindPhoto::HasPreview, 0); // only in catalogs
    // An empty string means that nothing may be found. Song and film share the artist but last
    // three seconds and one, which is why a duration above 1 finds the song alone.
    const std::pair<std::vector<findQueryRow>, const char *> cases[] = {
        {{named("'s*")}, "it's*.zip"},
        {{rated(5)}, "wide.jpg"},
        {{rated(3), named("wide")}, ""},
        {{withPreview, named("wide")}, ""},
        {{textRow(FindKind::Name, FindText::Regex, "w.de")}, "wide.jpg"},
        {{ofKind(FindFileKind::Folder)}, "Trips stick"},
        {{ofKind(FindFileKind::Zip)}, "it's*.zip"},
        {{numberRow(FindKind::Size, FindAmount::Same, 5)}, "old"},
        {{dateRow(FindKind::ModificationDate, FindDate::Is, civil(2020, 2, 3))}, "old"},
        {{textRow(FindKind::Comment, FindText::BeginsWith, "keep")}, "old"},
        {{textRow(FindKind::Comment, FindText::BeginsWith, "this")}, ""},
        {{textRow(FindKind::Comment, FindText::HasComment, {})}, "old"},
        {{textRow(FindKind::Tags, FindTags::OneIs, "lake")}, "old wide.jpg"},
        {{textRow(FindKind::AnyText, FindText::Contains, "regards")}, "letter.rtf"},
        {{textRow(FindKind::AnyText, FindText::DoesntContain, "zürich"), ofKind(FindFileKind::Photo)},
            "tall.jpg"},
        {{textRow(FindKind::Iptc, FindIptc::City, "zür")}, "wide.jpg"},
        {{numberRow(FindKind::Exif, FindExif::Iso, 400)}, "wide.jpg"},
        {{dateRow(FindKind::Exif, FindExif::CreatedIs, civil(2019, 5, 17))}, "wide.jpg"},
        {{numberRow(FindKind::Photo, FindPhoto::IsPortrait, 0)}, "tall.jpg"},
        {{textRow(FindKind::Mp3Info, FindMp3::Artist, "bach")}, "film.mov song.mp3"},
        {{textRow(FindKind::Mp3Info, FindMp3::Artist, "##")}, ""},
        {{numberRow(FindKind::Duration, FindAmount::More, 1)}, "song.mp3"},
        {{ofKind(FindFileKind::Media), textRow(FindKind::Path, FindPath::DoesntContain, "/trips/")},
            "film.mov song.mp3"},
    };
    for (const auto &[rows, names] : cases)
        EXPECT_EQ(found(rows), names) << "kind " << rows[0].kind << ", comparison " << rows[0].comparison;
    // The label sits in the photo's metadata as the name of label 2, and the preference is
    // switched on just for this search.
    Prefs::readColorLabels.set(true);
    EXPECT_EQ(found({numberRow(FindKind::Label, FindChoice::Is, 2)}), "wide.jpg");
    Prefs::readColorLabels.reset();
    EXPECT_EQ(found({withPreview, named("old")}, false), "old");
    EXPECT_EQ(found({named("old"), textRow(FindKind::Mp3Info, FindMp3::Artist, "bach")}, false),
        "film.mov old song.mp3");
    // A path condition narrows the search even when the rows are joined by OR: film.mov,
    // letter.rtf and old contain an "l" but lie outside Trips, and wide.jpg lies inside without
    // one.
    EXPECT_EQ(found({named("l"), textRow(FindKind::Path, FindPath::Contains, "/trips/")}, false), "tall.jpg");
}

TEST_F(LiveFind, ReadsTheSuffixesThatPeopleListedAsPlainText)
{
    for (const char *path : {"home/a.txt", "home/b.log", "home/c.dat"})
        write(path, QByteArray(3000, 'a') + " regards");
    // Only .log is listed, yet a.txt is found as well, while c.dat with the same content is not.
    ASSERT_EQ(dbSettingsWrite(volumes.path("boot"), {.textFileSuffixes = {".log"}}), 0);
    dbSettingsLoadSettings(volumes.path("boot"));
    EXPECT_EQ(found({textRow(FindKind::AnyText, FindText::Contains, "regards")}), "a.txt b.log");
    dbSettingsLoadSettings(volumes.path("share")); // a database folder without lists
}

TEST_F(LiveFind, OpensFilesOnlyIfAConditionDependsOnIt)
{
    // The content is the same JPEG in each file, so only names and suffixes can decide what gets
    // opened.
    for (const char *name : {"home/a.jpg", "home/b.jpg", "home/a.mp3", "home/a.dat"})
        writePhoto(name);
    // The watch starts after the files are written, so writing them leaves no events. Without
    // IN_NONBLOCK the read below would wait forever when a search opens nothing.
    const int watch = ::inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
    ::inotify_add_watch(watch, volumes.path("home").toUtf8(), IN_OPEN);
    // Reading also empties the queue for the next call. A failed read returns -1, which is raised
    // to 0 and so counts as no events.
    const auto opened = [&](const std::vector<findQueryRow> &rows, bool isAND) {
        found(rows, isAND);
        char events[1 << 14];
        const QByteArray bytes(events, qMax<ssize_t>(0, ::read(watch, events, sizeof events)));
        QStringList names{"a.dat", "a.jpg", "a.mp3", "b.jpg"};
        names.removeIf([&](const QString &name) { return !bytes.contains(name.toUtf8()); });
        return names.join(' ').toStdString();
    };
    const findQueryRow landscape = numberRow(FindKind::Photo, FindPhoto::IsLandscape, 0);
    EXPECT_EQ(opened({named("a."), ofKind(FindFileKind::Photo)}, true), "");
    // The name is checked first although its row comes second, so b.jpg stays closed.
    EXPECT_EQ(opened({landscape, named("a.")}, true), "a.jpg");
    // With OR, a file whose name already matches needs no look inside, which leaves b.jpg.
    EXPECT_EQ(opened({landscape, named("a.")}, false), "b.jpg");
    // Both photos match by name, a.mp3 has to be read for its texts, and a.dat is of no kind that
    // is read.
    EXPECT_EQ(opened({textRow(FindKind::AnyText, FindText::Contains, ".jpg")}, true), "a.mp3");
    ::close(watch);
}

TEST_F(LiveFind, HitsAppearDuringTheSearchAndStayWhenItIsStopped)
{
    for (const char *path : {"home/a/hit", "home/b/hit", "home/c/hit"})
        write(path);
    // The callback's result says whether to go on: after the first hit the amount is 1 and the
    // search continues, after the second it is 2 and the third file is never added.
    LiveSearch search(
        liveSearchPlaces(), LiveTest(queryOf({named("hit")}), currentFindSettings()), [](FoundPart &&part) {
            return dbFoundItemsAdd(std::move(part)) == 0 && dbFoundItemsGetAmount() < 2;
        });
    search.work();
    EXPECT_EQ(dbFoundItemsGetAmount(), 2u);

    QObject people;
    // The search is stopped as soon as it announces itself, so it must end without a hit although
    // three files match.
    Notifications::center().observe(Notify::SearchStarted, &people, [] { stopFinds(); });
    EXPECT_EQ(found({named("hit")}), "");
}

TEST_F(LiveFind, HitsAreItemsWithoutACatalog)
{
    // An item of a real catalog is reported as deleted below, which must not sweep away hits that
    // never had a catalog.
    const CatalogRef disk = catalogs.add("Disk", {{"other"}});
    const QString path = writePhoto("home/a/lake.jpg", 1000);
    writePhoto("home/b/lake.jpg");
    found({named("lake")});
    announce(Notify::ItemDeleted, dbGetCatItemToken(disk->id(), 1));
    RunLoop::runFor(0.01); // the list checks for hits that have lost their catalog
    ItemList hits = fdFoundItemsVextalItemList();
    ASSERT_EQ(hits.size(), 2);
    // The two hits may come in either order. The swap has to happen before the reference to the
    // first one is taken.
    if (hits[0]->realFinderPath() != path)
        hits.swapItemsAt(0, 1);
    const VextalItem &hit = *hits[0];
    EXPECT_TRUE(hit.isRealFinderFoundItem() && hit.canRevealInFinder() && hit.realToken().isNull());
    EXPECT_FALSE(hit.sameItem(*hits[1]));
    // The sub ID alone must be enough to get back to the same hit.
    EXPECT_TRUE(hit.sameItem(*VextalItem::itemWithFoundItem(0, hit.itemSubID())));
    EXPECT_EQ(hit.POSIXPathIfOnline(), path);
    EXPECT_EQ(hit.size(), quint64(QFileInfo(path).size()));
    EXPECT_EQ(hit.modificationDate().date(), QFileInfo(path).lastModified().date());
    EXPECT_EQ(hit.catalogName(), "Files on disk");
    EXPECT_EQ(hit.badgeName(), "slBadge");
    EXPECT_EQ(hit.thumbnail().width(), 320);
    EXPECT_EQ(hits[0]->setLabelIndex(3), 0);
    EXPECT_EQ(hit.copyWithParent({})->currentLabelIndex(), 3);
    // Deleting and renaming must be refused with an error, and the last line checks that the file
    // is still in place.
    EXPECT_NE(hits[0]->pleaseDelete(), 0);
    EXPECT_NE(hits[0]->renameTo("other.jpg", true), 0);
    EXPECT_TRUE(QFile::exists(path));
}
