/*
 * Checks how the contents of an audio disc become a catalog, from the table of contents through
 * titles and online lookups to the check for duplicates. Two tests work on caAudioCD values alone;
 * the others use a workbench whose drive holds either a cue sheet with raw sound or a folder with
 * a .TOC.plist. A local server takes the place of the online services, and its list of requests
 * shows what was asked and in which order. Preferences, server addresses and the disc have to be
 * in place before a request is built and run, because the tests then look at the result, the
 * alerts and the stored catalogs.
 */
#include "cataloging/discs/audiocd.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/entries/itempaths.h"
#include "catalog/entries/itemreads.h"
#include "catalog/hooks/volumes.h"
#include "catalog/library/catalogdata.h"
#include "catalog/records/audiodisc.h"
#include "catalog/records/id3record.h"
#include "cataloging/discs/discdrive.h"
#include "cataloging/discs/discprefs.h"
#include "cataloging/discs/musicbrainz.h"
#include "cataloging/discscan.h"
#include "cataloging/releases.h"
#include "cataloging/volumes/mountcache.h"
#include "cataloging/volumes/reconnecting.h"
#include "cataloging/workbench/workbench.h"
#include "core/base/runloop.h"
#include "core/feedback/job.h"
#include "platform/system/childprocess.h"
#include "support/mediafiles.h"
#include "support/pictures.h"
#include "support/standinserver.h"

#include <QPainter>
#include <QTest>

namespace {
// Starts and lead-out are absolute block numbers, so the usual first track begins at 150, which is
// two seconds at 75 blocks per second. Names and lengths stay empty, which lets a test see exactly
// what a lookup fills in.
caAudioCD discWith(const QList<quint32> &starts, quint32 leadOut)
{
    caAudioCD disc;
    for (const quint32 start : starts)
        disc.tracks.append({false, start, 0, {}, {}, {}});
    // Taken after the loop, so that all the tracks count as part of the first session.
    disc.firstSessionTracks = disc.tracks.size();
    disc.leadOutBlock = leadOut;
    return disc;
}

// Gives the same folder for every volume number, so a test can resolve item paths without a real
// mounted volume. It takes effect while an Installed object holds it.
struct MountedDisk : Volumes {
    explicit MountedDisk(QString path)
        : path(std::move(path))
    {
    }
    QString mountedPath(quint32) override { return path; }

    const QString path;
};

// A workbench with a drive that contains a disc with three tracks of four seconds.
class AudioCDs : public testing::Test {
protected:
    AudioCDs()
    {
        // 12 * 75 * 2352 gives 2116800 bytes, the same number as totalBytes in the volume list
        // that insert() writes. Change both together.
        constexpr int seconds = 12, blocksPerSecond = 75, blockSize = 2352;
        QByteArray sound(seconds * blocksPerSecond * blockSize, '\0');
        // Writes the high byte of each little-endian 16-bit sample, so the values are 5120 and
        // -5120. The sign changes every 400 bytes, which is 100 stereo frames, and makes an
        // audible square wave instead of silence. The size is even, so i + 1 stays inside the
        // array.
        for (qsizetype i = 0; i < sound.size(); i += 2)
            sound[i + 1] = char(i / 400 % 2 ? 20 : -20);
        writeFile(bench.volumes.path("disc.bin"), sound);
        // The sheet is in Latin-1, where \xf6 is one byte for "ö". The tests expect the name in
        // proper Unicode, so this also covers the conversion.
        insert("CATALOG 4006381333931\nPERFORMER \"The Testers\"\nTITLE \"First T\xf6nes\"\n", true);
        // Tests that don't look at previews run with 0; the one that does sets its own value
        // before it makes the request.
        bench.prefer("audioCDpreview", 0);
    }

    // Can be called again to exchange the disc: it overwrites the sheet and announces the volume
    // anew, while the sound file stays. The head goes before the FILE line, so its titles apply to
    // the whole disc. Without titles, names must come from a service or from the defaults.
    void insert(const QByteArray &head, bool hasTitles)
    {
        QByteArray sheet = head + "FILE \"disc.bin\" BINARY\n";
        for (const QByteArray number : {"1", "2", "3"}) {
            sheet += "TRACK 0" + number + " AUDIO\n";
            if (hasTitles)
                sheet += "TITLE \"Tone " + number + "\"\nISRC DEABC070000" + number + "\n";
            // Minutes, seconds and frames: track 2 gives (2 - 1) * 4 and so "00:04:00". The fixed
            // zero before the digit works for starts below ten seconds, which here are 0, 4 and 8.
            sheet += "INDEX 01 00:0" + QByteArray::number((number.toInt() - 1) * 4) + ":00\n";
        }
        writeFile(bench.volumes.path("disc.cue"), sheet);
        // Like in a real drive, the disc has no folder.
        bench.volumes.write(R"([{"mountPath": "DIR/disc.cue", "device": "DIR/disc.cue", "name": "Audio CD",
            "fileSystem": "cddafs", "totalBytes": 2116800, "optical": true, "ejectable": true}])");
        // The list of volumes is only a file, so the change has to be announced after it is
        // written.
        soMountOrUnmountHappened();
    }
    // The sheet itself is the source, because its path is also the mount path. The mode is set
    // after the preferences have been applied, so the argument has the last word.
    catSettingsBlock request(DuplicateMode mode = DuplicateMode::MakeNew) const
    {
        catSettingsBlock request;
        request.sourcePath = bench.volumes.path("disc.cue");
        setupCatalogingPrefs(request);
        request.duplicateMode = mode;
        return request;
    }
    // Both services get the same address, so one server sees the lookups and the cover requests in
    // a single sequence. Call it before request(), and again for each new server.
    void askAt(const StandInServer &server)
    {
        bench.prefer("catAudioQueryMusicBrainz", true);
        bench.prefer("musicBrainzAddress", server.address());
        bench.prefer("coverArtArchiveAddress", server.address());
    }
    static QString text(const CatalogRef &catalog, CatalogField::Code field)
    {
        return QString::fromUtf8(catalog->field(field));
    }

    Workbench bench;
};

// A release with two media. The first has a track named "Wrong", which shows up if the wrong
// medium is chosen; the second has the disc ID "THIS", starts at 150 and 1050 and a lead-out at
// 1950. Tests replace "THIS" when they need the ID of another disc.
const QByteArray release =
    R"(<?xml version="1.0"?><metadata xmlns="urn:x"><release id="01234567-89ab-cdef-0123-456789abcdef">
<title>Rock &amp; Röll</title><artist-credit><name-credit><artist id="a"><name>Anna</name></artist></name-credit>
<name-credit><artist id="b"><name>Bert</name><disambiguation>the one from Ulm</disambiguation></artist></name-credit></artist-credit>
<date>1999-05-01</date><barcode>4006381333931</barcode><cover-art-archive><artwork>true</artwork></cover-art-archive>
<medium-list count="2"><medium id="11111111-89ab-cdef-0123-456789abcdef"><disc-list><disc id="OTHER"><sectors>1050</sectors>
<offset-list count="1"><offset position="1">150</offset></offset-list></disc></disc-list>
<track-list><track><recording><title>Wrong</title></recording></track></track-list></medium>
<medium id="22222222-89ab-cdef-0123-456789abcdef"><disc-list><disc id="THIS"><sectors>1950</sectors>
<offset-list count="2"><offset position="1">150</offset><offset position="2">1050</offset></offset-list></disc></disc-list>
<track-list><track><length>245999</length><recording><title>One</title><isrc-list><isrc id="DEABC0700001"/></isrc-list></recording></track>
<track><recording><title>Two</title><artist><name>Carla</name></artist></recording></track></track-list></medium></medium-list></release></metadata>)";
}

TEST(AudioCD, HasTheIDsThatOnlineServicesUse)
{
    const caAudioCD disc = discWith({150, 15363, 32314, 46592, 63414, 80489}, 95462);
    EXPECT_EQ(disc.generateMusicBrainzID(), "49HHV7Eb8UKF3aQiNmu1GR8vKTY-");
    // The starts are at 2, 204, 430, 621, 845 and 1073 seconds, with digit sums 2 + 6 + 7 + 9 + 17
    // + 11 = 52, or 0x34. The length is 1272 - 2 = 1270 seconds, or 0x04F6, and the last byte is
    // the number of tracks, 6.
    EXPECT_EQ(disc.cddbID(), 0x3404F606u);
    caAudioCD withData = disc;
    withData.tracks[1].isData = true; // the start of a data track isn't part of the ID
    // Without the 6 of the second track the sum is 46, or 0x2E. The data track still counts in the
    // last byte.
    EXPECT_EQ(withData.cddbID(), 0x2E04F606u);
    EXPECT_EQ(withData.generateMusicBrainzID(), disc.generateMusicBrainzID());
    // A disc without length has no ID. The plain formula would give 2 here, from the number of
    // tracks, so this case is handled separately.
    EXPECT_EQ(discWith({0, 0}, 0).cddbID(), 0u);
    EXPECT_TRUE(discWith({0, 0}, 0).generateMusicBrainzID().isNull());
}

TEST(AudioCD, GetsItsTitlesFromTheRightDiscOfARelease)
{
    caAudioCD disc = discWith({150, 1050}, 1950);
    // The ID is in lower case although the reply has "THIS", so a difference in case must not
    // prevent the match.
    disc.musicBrainzID = "this";
    // A name that is already there must survive the lookup, while the empty performer of the same
    // track is still filled in.
    disc.tracks[1].name = "Known";
    ASSERT_TRUE(processMusicBrainzResult(QString::fromUtf8(release), disc));
    EXPECT_EQ(disc.diskName, QString::fromUtf8("Rock & Röll"));
    EXPECT_EQ(disc.diskPerformer, "Anna, Bert");
    EXPECT_EQ(disc.disambiguation, "the one from Ulm");
    EXPECT_EQ(disc.diskYear, 1999u);
    EXPECT_EQ(disc.releaseID, "01234567-89ab-cdef-0123-456789abcdef");
    EXPECT_TRUE(disc.hasCoverArtFromMusicBrainz);
    EXPECT_EQ(disc.tracks[0].name, "One");
    EXPECT_EQ(disc.tracks[0].isrc, "DEABC0700001");
    // The reply gives 245999 milliseconds; the rest is cut off, not rounded up to 246.
    EXPECT_EQ(disc.tracks[0].seconds, 245u);
    EXPECT_EQ(disc.tracks[1].name, "Known");
    EXPECT_EQ(disc.tracks[1].performer, "Carla");

    // A named variable, because the loop below keeps a pointer into its bytes. The document type
    // with an entity must make the reply unacceptable, even though the release inside is complete.
    const QByteArray withEntities =
        QByteArray(release).replace("<metadata", "<!DOCTYPE a [<!ENTITY b 'c'>]><metadata");
    for (const char *reply : {"<error><text>Not Found</text></error>", "<metadata/>", "\x01 rubbish <", "",
             withEntities.constData()}) {
        caAudioCD untouched = discWith({150}, 1950);
        EXPECT_FALSE(processMusicBrainzResult(reply, untouched)) << reply;
        EXPECT_TRUE(untouched.diskName.isEmpty()) << reply;
    }
}

TEST_F(AudioCDs, AnImageBecomesACatalogThatIsFoundAgain)
{
    bench.prefer("audioCDpreview", 2);
    const CatalogRef catalog = bench.catalog(request());
    EXPECT_EQ(catalog->name(), QString::fromUtf8("The Testers - First Tönes"));
    EXPECT_EQ(text(catalog, CatalogField::MediaCatalogNumber), "4006381333931");
    EXPECT_EQ(AudioDisc::decode(catalog->field(CatalogField::AudioDisc)).seconds, 12u);
    EXPECT_EQ(pathsOf(catalog), QStringList({"Tone 1", "Tone 2", "Tone 3"}));
    EXPECT_EQ(fieldAt(catalog, "Tone 2", ItemField::Isrc), "DEABC0700002");
    // The size of a track is its length in seconds: 300 blocks / 75 = 4.
    EXPECT_EQ(recordAt(catalog, "Tone 2").size(), 4u);
    const auto tags = mp3CompressedTags::decode(fieldAt(catalog, "Tone 3", ItemField::Id3));
    // Stops here if there are no tags, since the next lines dereference them. The sheet names a
    // performer for the disc alone, so the track takes it from there.
    ASSERT_TRUE(tags);
    EXPECT_EQ(tags->artist, "The Testers");
    EXPECT_EQ(tags->track, 3);

    ItemData data;
    ASSERT_EQ(catalog->load(&data), 0);
    QByteArray preview;
    ASSERT_EQ(dbGetBlock(catalog->id(), 2, BlockType::AudioPreview, &preview), 0);
    writeFile(bench.volumes.path("preview"), preview);
    const platform::ChildResult probed = platform::runChild("ffprobe",
        {"-v", "error", "-show_entries", "format=duration", "-of", "csv=p=0", bench.volumes.path("preview")},
        60'000);
    EXPECT_NEAR(probed.output.trimmed().toDouble(), 4, 0.3) << probed.output.data();

    // The volume is recognised some time after cataloging, so the event loop has to run until
    // then. Taking the disc out, further down, has an effect at once.
    EXPECT_TRUE(QTest::qWaitFor([&] { return soIsVolumeForCatalogOnline(catalog->id()); }, 60'000));
    EXPECT_EQ(soCheckForVolume(catalog->id()), bench.volumes.path("disc.cue"));
    bench.volumes.write("[]");
    soMountOrUnmountHappened();
    EXPECT_FALSE(soIsVolumeForCatalogOnline(catalog->id()));
}

TEST_F(AudioCDs, FilesBesideATableOfContentsProvideTheTitles)
{
    // Three tracks of 750 blocks each, the second one with data. At 75 blocks per second that is
    // ten seconds, the size expected for the last track.
    bench.write(".TOC.plist", R"(<?xml version="1.0"?><plist version="1.0"><dict><key>Sessions</key><array>
        <dict><key>Leadout Block</key><integer>2400</integer><key>Track Array</key><array>
        <dict><key>Start Block</key><integer>150</integer></dict>
        <dict><key>Start Block</key><integer>900</integer><key>Data</key><true/></dict>
        <dict><key>Start Block</key><integer>1650</integer></dict></array></dict></array></dict></plist>)");
    // A leading number selects the track and is removed, so "3 No. 9 Dream" names track 3 and
    // keeps its 9. There is no track 10, so that file is ignored, and a number in the middle stays
    // part of the name. The extension may be in capitals.
    for (const char *file : {"10 Ten.aiff", "3 No. 9 Dream.AIFF", "Long 1 Name.aiff"})
        bench.write(file);
    bench.mount(R"(, "fileSystem": "cddafs")");
    const CatalogRef catalog = bench.catalog(bench.request());
    EXPECT_EQ(catalog->name(), "Disk");
    EXPECT_EQ(pathsOf(catalog), QStringList({"Long 1 Name", "DATA", "No. 9 Dream"}));
    EXPECT_EQ(recordAt(catalog, "No. 9 Dream").size(), 10u);
    ASSERT_TRUE(QTest::qWaitFor([&] { return soIsVolumeForCatalogOnline(catalog->id()); }, 60'000));
    // Installed after the volume is known to be online, and in force until the end of the test.
    // The path must then lead to the real file name with number and extension, not to the name in
    // the catalog.
    const Installed<MountedDisk> volumes(bench.path());
    EXPECT_EQ(dbGetCatalogItemPath(catalog->id(), 3), bench.path("3 No. 9 Dream.AIFF"));
    reconnectCatalogToVolume(catalog->id(), bench.path());
    EXPECT_TRUE(bench.alerts.isEmpty()) << "the files are there, even though their names are different";
}

TEST_F(AudioCDs, ASecondCatalogIsMadeOnlyOnRequest)
{
    bench.catalog(request());
    // Refusing ends quietly, without an alert; in the Ask mode below, the user decides.
    EXPECT_EQ(bench.run(request(DuplicateMode::Refuse)).result, Result::Cancelled);
    EXPECT_TRUE(bench.alerts.isEmpty());
    catSettingsBlock asking = request(DuplicateMode::Ask);
    asking.interactive = true;
    // The second button cancels and the first one makes another catalog. Together with the catalog
    // from the start that makes two at the end.
    bench.answer = AlertAnswer::SecondButton;
    EXPECT_EQ(bench.run(asking).result, Result::Cancelled);
    ASSERT_EQ(bench.alerts.size(), 1);
    EXPECT_TRUE(bench.alerts[0].message.contains(QString::fromUtf8("First Tönes")));
    bench.answer = AlertAnswer::FirstButton;
    EXPECT_EQ(bench.run(asking).result, 0);
    EXPECT_EQ(CatalogList::singleton().all().size(), 2);
}

TEST_F(AudioCDs, OtherDiscsOfTheSameSetAreNoDuplicates)
{
    // The discs differ in length alone: 3000 seconds put the lead-out at 150 + 3000 * 75 = 225150.
    // Name, barcode and song are the same, so only the length can tell the discs of a box apart.
    const auto discOfSet = [](quint32 seconds) {
        caAudioCD disc = discWith({150}, 150 + seconds * caAudioCD::blocksPerSecond);
        disc.diskName = "Box";
        disc.barcode = "4006381333931";
        disc.tracks[0].name = "Song";
        return disc;
    };
    // Left at its defaults, which refuse duplicates without asking.
    catSettingsBlock refusing;
    ASSERT_EQ(catalogRelease({LookupResult::Found, {}, {discOfSet(3000)}}, refusing), 0);
    EXPECT_TRUE(mayCatalogDisc(discOfSet(2400), refusing));
    // Two seconds of difference still count as the same disc, while the 600 seconds above make it
    // another one. With a length of zero there is nothing to compare, so the barcode decides.
    EXPECT_FALSE(mayCatalogDisc(discOfSet(3002), refusing)) << "a different release";
    EXPECT_FALSE(mayCatalogDisc(discOfSet(0), refusing)) << "only the barcode is known";
    // One known disc is enough to cancel the whole release, even though the other would be
    // accepted alone.
    EXPECT_EQ(catalogRelease({LookupResult::Found, {}, {discOfSet(2400), discOfSet(3000)}}, refusing),
        Result::Cancelled)
        << "another disc in the case has a catalog";
}

TEST_F(AudioCDs, TablesOfContentsCanBeDamaged)
{
    const QByteArray head =
        R"(<?xml version="1.0"?><plist version="1.0"><dict><key>Sessions</key><array><dict>)"
        "<key>Leadout Block</key><integer>2400</integer><key>Track Array</key><array>";
    const QByteArray track = "<dict><key>Start Block</key><integer>150</integer></dict>";
    const QByteArray end = "</array></dict></array></dict></plist>";
    bench.mount(R"(, "fileSystem": "cddafs")");
    // Nothing at all, a table cut off before or after a track, a complete one without tracks, one
    // with 300 tracks where a CD can have 99, and one with a string in place of a track and a torn
    // end. Each must end as a failure.
    for (const QByteArray &table : {QByteArray(), head, head + track, head + end,
             head + track.repeated(300) + end, head + "<string>x</string>" + end.left(20)}) {
        bench.write(".TOC.plist", table);
        // The message is shortened because the table with 300 tracks is long.
        EXPECT_EQ(bench.run(bench.request()).result, Result::Failed) << table.left(300).data();
    }
}

TEST_F(AudioCDs, TitlesYearAndCoverComeFromTheServices)
{
    insert("", false);
    // Reads the disc in advance, because the server must answer with the ID that the cataloging
    // will ask for. The ID alone leads to the second medium, whose starts don't fit these three
    // tracks.
    caAudioCD disc = DiscDrive(*platform::volumeOf(bench.volumes.path("disc.cue"))).read();
    // Declared before the server and captured by reference: the address exists only once the
    // server runs, and the cover reply needs it to point back to the same server.
    QString address;
    StandInServer server([&](const QByteArray &path) {
        if (path.startsWith("/ws/"))
            return StandInServer::page(QByteArray(release).replace("THIS", disc.musicBrainzID.toLatin1()));
        if (path.startsWith("/release/"))
            return StandInServer::page("{\"image\":\"" + address.toLatin1() + "/front.jpg\"}");
        return StandInServer::page(savedAs(quarteredPicture(300, 300), "jpg"));
    });
    address = server.address();
    askAt(server);
    bench.prefer("catAudioCoverArt", true);
    const CatalogRef catalog = bench.catalog(request());
    // The lookup, the list of covers and the picture, in this order. The checks below rely on the
    // positions.
    ASSERT_EQ(server.requests.size(), 3) << server.requests.join("---").data();
    EXPECT_TRUE(server.requests[0].startsWith("GET /ws/2/discid/" + disc.musicBrainzID.toLatin1()
        + "?inc=release-groups+recordings+isrcs+labels+artists HTTP"))
        << server.requests[0].data();
    EXPECT_TRUE(server.requests[1].startsWith("GET /release/01234567-89ab-cdef-0123-456789abcdef HTTP"));
    EXPECT_TRUE(server.requests[1].contains("user-agent: Tavrolind "));
    // The host of the picture may be anyone named in the reply, so the program doesn't identify
    // itself there as it does to the service.
    EXPECT_FALSE(server.requests[2].contains("Tavrolind"));
    EXPECT_EQ(catalog->name(), QString::fromUtf8("Anna, Bert - Rock & Röll"));
    EXPECT_EQ(text(catalog, CatalogField::Year), "1999");
    EXPECT_FALSE(catalog->field(CatalogField::Icon).isEmpty());
    // The release lists two tracks and the disc has three, so the last one keeps its default name.
    EXPECT_EQ(pathsOf(catalog), QStringList({"One", "Two", "Track 3"}));
}

TEST_F(AudioCDs, AFailingServiceDoesNotStopTheOthers)
{
    insert("", false);
    // Two error states and a reply that isn't XML. None may stop the cataloging; the volume name
    // and numbered tracks are used instead. The same disc can be cataloged three times because
    // request() asks for a new catalog by default.
    for (const QByteArray &answer : {StandInServer::page("<error>", "404 Not Found"),
             StandInServer::page("no", "500 Broken"), StandInServer::page("\x01\x02<<<")}) {
        StandInServer server([=](const QByteArray &) { return answer; });
        askAt(server);
        const CatalogRef catalog = bench.catalog(request());
        EXPECT_EQ(catalog->name(), "Audio CD");
        EXPECT_EQ(pathsOf(catalog), QStringList({"Track 1", "Track 2", "Track 3"}));
    }
    StandInServer silent([](const QByteArray &) { return QByteArray(); });
    askAt(silent);
    catSettingsBlock cancelled = request();
    ASSERT_EQ(caPBCatalog(cancelled), 0);
    // Cancelling must hit a job that is already waiting for the service, so the test first waits
    // until the request has arrived.
    ASSERT_TRUE(QTest::qWaitFor([&] { return !silent.requests.isEmpty(); }, 60'000));
    cancelEverything();
    EXPECT_EQ(bench.waitForEnd().result, Result::Cancelled);
}

TEST_F(AudioCDs, AReleaseOfTwoDiscsBecomesTwoCatalogs)
{
    // Answers the search for the known barcode and the request for its disc IDs with the release,
    // and everything else with an empty result, which is how the barcode "1" finds nothing.
    StandInServer server([](const QByteArray &path) {
        return StandInServer::page(
            path.startsWith("/ws/2/release/?query=barcode:4006381333931") || path.contains("discids")
                ? release
                : "<metadata/>");
    });
    askAt(server);
    UnseenProgress progress;
    ReleaseOfBarcode found, unknown;
    // The lookups need a progress, so they run inside a job and hand their results out through the
    // captured variables.
    EXPECT_EQ(runJob(progress,
                  [&](Progress &progress) {
                      found = releaseForBarcode("4006381333931", false, progress);
                      unknown = releaseForBarcode("1", false, progress);
                      return 0;
                  }),
        0);
    EXPECT_TRUE(unknown.discs.isEmpty());
    ASSERT_EQ(found.discs.size(), 2);
    catSettingsBlock request;
    request.duplicateMode = DuplicateMode::Ask;
    request.interactive = true;
    ASSERT_EQ(catalogRelease(found, request), 0);
    // Both discs carry the same barcode, yet the second must not be reported as a duplicate of the
    // first, which was cataloged a moment before.
    EXPECT_TRUE(bench.alerts.isEmpty());
    const CatalogList::List catalogs = CatalogList::singleton().all();
    ASSERT_EQ(catalogs.size(), 2);
    EXPECT_TRUE(catalogs[0]->name().endsWith("(Disc 1)"));
    EXPECT_TRUE(catalogs[1]->name().endsWith("(Disc 2)"));
    EXPECT_EQ(text(catalogs[1], CatalogField::MusicDiscId), "THIS");
    EXPECT_EQ(pathsOf(catalogs[1]), QStringList({"One", "Two"}));
    bench.answer = AlertAnswer::SecondButton;
    EXPECT_EQ(catalogRelease(found, request), Result::Cancelled);
    // One question covers the whole release, not one for each disc.
    EXPECT_EQ(bench.alerts.size(), 1);
}
