/*
 * Feeds short CSV listings to four readers and compares the catalogs they build with trees, sizes
 * and dates worked out by hand. A ForeignFile holds the text; read() runs one reader on it and
 * leaves the result in its catalogs, in place of those of the run before. The byte arrays between
 * the tests serve twice: one test checks each in detail, and later tests give them to the wrong
 * reader or damage them. A change to such an array can therefore affect several tests.
 */
#include "cataloging/timezone.h"
#include "importers/foreignfile.h"
#include "importers/listings/listings.h"
#include "support/fuzz.h"

static TMTime timeAt(int year, int month, int day, int hour, int minute)
{
    return makeTamblorFullDateTime(year, month, day, hour, minute, 0);
}

TEST(Listings, YoyottaHasACatalogForEachTapeWithTheFoldersOfItsPaths)
{
    // The second title row differs in case, has stray spaces and uses German words, yet must give
    // the same result.
    for (const char *titles : {"Name,Path,Size,Media,MD5", "NAME, Pfad ,Größe,Datenträger,md5"}) {
        // Rows of Tape 7 stand on both sides of the one for Tape 8, so a tape must be found again
        // by its name. The last row has no Media field and joins the tape of the row before it. A
        // slash at the end of a path or doubled within it adds no folder.
        ForeignFile file("list.csv",
            QByteArray(titles)
                + "\r\nM\xC3\xBCll.mov,/Volumes/Shuttle/Day 1,1.5 GB,Tape 7,aa\r\n"
                  "\"a, b.mov\",/Volumes/Shuttle/Day 1/,100,Tape 7,bb\r\n\r\n"
                  "other.mov,/Volumes/Shuttle/Day 1/,9,Tape 8,bb\r\n"
                  "c.mov,/Volumes/Shuttle/Day 1//Cam A,20,Tape 7,\r\ntop.txt,/,3\r\n");
        EXPECT_EQ(file.read(readYoyotta).kind, ImportOutcome::Imported);
        ASSERT_EQ(file.catalogs.size(), 2u);
        const ForeignCatalog &tape = file.catalogs[0];
        // Folders carry the sum of their contents: 1,500,000,000 + 100 + 20 = 1,500,000,120. The
        // leading /Volumes is dropped from the paths.
        EXPECT_EQ(tape.tree(),
            QStringList({"Shuttle/ 1500000120", "Shuttle/Day 1/ 1500000120",
                "Shuttle/Day 1/Müll.mov 1500000000", "Shuttle/Day 1/a, b.mov 100", "Shuttle/Day 1/Cam A/ 20",
                "Shuttle/Day 1/Cam A/c.mov 20", "top.txt 3"}));
        EXPECT_EQ(tape.record("Shuttle/Day 1/").type, 3u) << "children";
        EXPECT_EQ(tape.text(CatalogField::Name), "Tape 7");
        EXPECT_EQ(tape.text(CatalogField::Comment), "Import from Yoyotta CSV");
        EXPECT_EQ(tape.catalog.block.mVolumeType, 22u);
        EXPECT_EQ(tape.catalog.block.mFSType, 15u);
        EXPECT_EQ(file.catalogs[1].text(CatalogField::Name), "Tape 8");
        EXPECT_EQ(file.catalogs[1].tree(),
            QStringList({"Shuttle/ 9", "Shuttle/Day 1/ 9", "Shuttle/Day 1/other.mov 9"}));
        EXPECT_EQ(file.catalogs[1].catalog.block.mVolumeType, 22u);
    }
}

// The first two rows are about the drive, the others about its files. The note has a line break
// inside its quotes, the dates come in three notations, and units are decimal, so 2 KB is 2000
// bytes. The folder Reel is listed after a file in it.
static const QByteArray preRoll =
    "Drive Name,Volume Name,Size Avaliable,Volume Unique Identifier,Notes\n"
    ",Backup 3,1 KB,AB-12,\"first\nsecond\"\n"
    "\n"
    "File Name,Full Path,File Size,Is Directory,Modification Date,Creation Date,Comment\n"
    "clip.mov,/Reel/clip.mov,2 KB,NO,3 July 2005 14:05,7/1/05 2:05 PM,good\n"
    "Reel,/Reel,0,yes,2005-07-04 10:00:00,,\n"
    "Empty,/Reel/Empty/,5 MB,YES,,,\n";

TEST(Listings, PreRollPostDescribesItsDriveFirst)
{
    ForeignFile file("list.csv", preRoll);
    EXPECT_EQ(file.read(readPreRollPost).kind, ImportOutcome::Imported);
    ASSERT_EQ(file.catalogs.size(), 1u);
    const ForeignCatalog &drive = file.catalogs[0];
    // The 5 MB given for the directory Empty are not used, because a folder has the size of the
    // files in it.
    EXPECT_EQ(drive.tree(), QStringList({"Reel/ 2000", "Reel/clip.mov 2000", "Reel/Empty/ 0"}));
    const ItemRecord clip = drive.record("Reel/clip.mov");
    EXPECT_EQ(clip.modified, timeAt(2005, 7, 3, 14, 5));
    // The short notation has the month first: 7/1/05 is 1 July.
    EXPECT_EQ(clip.created, timeAt(2005, 7, 1, 14, 5));
    EXPECT_TRUE(clip.flags & ItemFlag::HasComment);
    EXPECT_EQ(drive.field("Reel/clip.mov", ItemField::Comment), "good");
    EXPECT_EQ(drive.record("Reel/").modified, timeAt(2005, 7, 4, 10, 0));
    EXPECT_EQ(drive.text(CatalogField::Name), "Backup 3");
    EXPECT_EQ(drive.text(CatalogField::OwnSerialNumber), "AB-12");
    EXPECT_EQ(drive.text(CatalogField::Comment), "first\nsecond");
    EXPECT_EQ(drive.catalog.block.mFreeSpaceOnVolume, 1000u);
    EXPECT_EQ(drive.catalog.block.mVolumeType, 22u);

    // Changes a copy, since replace() works in place. A free space of 1 TB is expected to come out
    // as 0, and a drive name wins over the volume name.
    file.write(QByteArray(preRoll).replace("1 KB", "1 TB").replace(",Backup", "Shelf,Backup"));
    file.read(readPreRollPost);
    EXPECT_EQ(file.catalogs.at(0).catalog.block.mFreeSpaceOnVolume, 0u);
    EXPECT_EQ(file.catalogs.at(0).text(CatalogField::Name), "Shelf");
}

// Paths are not quoted, so their commas look like separators. The first row splits into 8 parts
// for 6 columns, and the 2 surplus ones belong to its path.
static const QByteArray storageDna =
    "# report\n#,,\n"
    "filename,size,write time into archive,tapeserial,last modified time,checksum\n"
    "/Volumes/Raid/Take 1, 2/a,b.mov,10,0,T100,1120392300,cc\n"
    "/Volumes/Raid/c.mov,5,0,T100,0,\n"
    "/Users/me/d.mov,7,0,,1120392300,\n"
    "/loose.mov,1,0,T1,,\n";

TEST(Listings, StorageDnaHasSeveralVolumesAndBareCommas)
{
    // Has to exist during the read, because the listing has Unix times and the expected ones are
    // local: 1120392300 is 12:05 UTC on 3 July 2005, which is 14:05 in summer time.
    const TimeZone berlin("CET-1CEST,M3.5.0,M10.5.0/3");
    ForeignFile file("report 5.csv", storageDna);
    EXPECT_EQ(file.read(readStorageDna).kind, ImportOutcome::Imported);
    ASSERT_EQ(file.catalogs.size(), 3u);
    const ForeignCatalog &raid = file.catalogs[0];
    EXPECT_EQ(raid.text(CatalogField::Name), "Raid");
    EXPECT_EQ(raid.text(CatalogField::Comment), "Imported from storageDNA CSV");
    EXPECT_EQ(raid.tree(),
        QStringList({"Raid/ 15", "Raid/Take 1, 2/ 10", "Raid/Take 1, 2/a,b.mov 10", "Raid/c.mov 5"}));
    EXPECT_EQ(raid.record("Raid/Take 1, 2/a,b.mov").modified, timeAt(2005, 7, 3, 14, 5));
    // The tape serial becomes the comment of the file. Where it is empty, as for d.mov, the
    // comment flag stays unset.
    EXPECT_EQ(raid.field("Raid/c.mov", ItemField::Comment), "T100");
    EXPECT_EQ(raid.record("Raid/c.mov").modified, 0u);
    EXPECT_EQ(file.catalogs[1].text(CatalogField::Name), "Users");
    EXPECT_EQ(file.catalogs[1].tree(), QStringList({"me/ 7", "me/d.mov 7"}));
    EXPECT_FALSE(file.catalogs[1].record("me/d.mov").flags & ItemFlag::HasComment);
    // A file directly below the root names no volume, so the catalog takes the name of the listing
    // without its extension.
    EXPECT_EQ(file.catalogs[2].text(CatalogField::Name), "report 5");
}

// The full path is the last column, so a path shows where a record ends if several share a line.
// The case of /volumes does not matter, and a folder row may follow the files in it.
static const QByteArray mediaCatalog =
    "Filename,Filesize,Modification Date,Creation Date,Filekind,Full path\n"
    "f1,10,2019-03-7 14:05:00,7 Mar 2019 14:05,Movie,/Volumes/Disk A/x/f1\n"
    "x,,,,folder,/Volumes/Disk A/x\n"
    "lonely,,,,Folder,/Volumes/Disk A/lonely\n"
    "f2,,\"March 8, 2019 2:05 PM\",soon,Movie,/volumes/Disk B/f2\n"
    "p.jpg,\"1,234,567\",,,Picture,/Users/me/Pictures/p.jpg\n"
    // Several records in one line, and a name with a comma.
    "f3,1,,,Movie,/Volumes/Disk B/f3,a,b,2,,,Movie,/Volumes/Disk B/y/a;b,f4,4,,,Movie,/Volumes/Disk B/f4\n"
    "f5,5,,,Movie,/Volumes/Disk B/f5\n";

TEST(Listings, MediaCatalogIsSplitIntoRecordsAtItsPaths)
{
    ForeignFile file("list.csv", mediaCatalog);
    EXPECT_EQ(file.read(readMediaCatalog).kind, ImportOutcome::Imported);
    ASSERT_EQ(file.catalogs.size(), 3u);
    const ForeignCatalog &first = file.catalogs[0];
    EXPECT_EQ(first.text(CatalogField::Name), "Disk A");
    EXPECT_EQ(first.text(CatalogField::Comment), "Imported from Media Catalog CSV");
    // The folder lonely does not appear, as no file lies in it.
    EXPECT_EQ(first.tree(), QStringList({"x/ 10", "x/f1 10"}));
    EXPECT_EQ(first.record("x/f1").modified, timeAt(2019, 3, 7, 14, 5));
    EXPECT_EQ(first.record("x/f1").created, timeAt(2019, 3, 7, 14, 5));
    const ForeignCatalog &second = file.catalogs[1];
    EXPECT_EQ(second.text(CatalogField::Name), "Disk B");
    // The name comes from the path: the column says a,b but the item is y/a;b.
    EXPECT_EQ(second.tree(), QStringList({"f2 0", "f3 1", "y/ 2", "y/a;b 2", "f4 4", "f5 5"}));
    EXPECT_EQ(second.record("f2").modified, timeAt(2019, 3, 8, 14, 5));
    EXPECT_EQ(second.record("f2").created, 0u);
    EXPECT_EQ(file.catalogs[2].text(CatalogField::Name), "Startup Disk");
    EXPECT_EQ(file.catalogs[2].tree(), QStringList({"Pictures/ 1234567", "Pictures/p.jpg 1234567"}));
}

// Both arrays have the same order, so listing i belongs to reader i. The tests below rely on this.
static constexpr ReadForeignFile allListings[] = {
    readYoyotta, readPreRollPost, readStorageDna, readMediaCatalog};
static const QByteArray soundListings[] = {
    "Name,Path,Size,Media\na,/Volumes/x/y,1,T\n\"b\",/z,2 KB,T\n", preRoll, storageDna, mediaCatalog};

TEST(Listings, OnlyItsOwnReaderAcceptsEach)
{
    for (size_t i = 0; i < std::size(soundListings); ++i) {
        ForeignFile file("list.csv", soundListings[i]);
        for (size_t reader = 0; reader < std::size(allListings); ++reader) {
            const ImportOutcome outcome = file.read(allListings[reader]);
            EXPECT_EQ(outcome.kind, i == reader ? ImportOutcome::Imported : ImportOutcome::OtherFormat)
                << i << reader;
            // One file goes through all readers, so this also notices catalogs left over from the
            // reader before.
            EXPECT_EQ(file.catalogs.empty(), i != reader) << i << reader;
        }
    }
}

TEST(Listings, StoppingKeepsWhatWasRead)
{
    ForeignFile file("list.csv", "Name,Path,Size\n" + QByteArray("a,/x,1\n").repeated(1000));
    StoppedProgress progress(256);
    file.read(readYoyotta, progress);
    ASSERT_EQ(file.catalogs.size(), 1u);
    // This is the folder x and the 256 files read before the stop. Rows with equal names are not
    // merged.
    EXPECT_EQ(file.catalogs[0].catalog.data.count(), 257u);

    EarlyStop early;
    // The only file comes after 1000 folder rows. A stop before it has seen nothing but folders,
    // and these alone make no catalog.
    file.write("Filename,Filekind,Full path\n" + QByteArray("x,Folder,/Volumes/Disk/x\n").repeated(1000)
        + "a,Movie,/Volumes/Disk/a\n");
    file.read(readMediaCatalog, early);
    EXPECT_TRUE(file.catalogs.empty());
}

TEST(Listings, PathsMayHaveAnyDepth)
{
    // A reader that called itself for each level could use up the stack here.
    constexpr int depth = 100'000;
    ForeignFile file("list.csv", "Name,Path,Size\na," + QByteArray("/d").repeated(depth) + ",1\n");
    EXPECT_EQ(file.read(readYoyotta).kind, ImportOutcome::Imported);
    EXPECT_EQ(file.catalogs.at(0).catalog.data.count(), quint64(depth + 1));
}

TEST(Listings, DamagedOnesHaveAnEnd)
{
    ForeignFile file("list.csv");
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        const size_t listing = fuzzer.upTo(std::size(allListings));
        file.write(fuzzer.damaged(soundListings[listing]).toByteArray());
        file.read(allListings[listing]);
        // The outcome may be anything, but damage must not produce more items than the sound
        // listing has bytes.
        for (const ForeignCatalog &catalog : file.catalogs)
            ASSERT_LE(catalog.tree().size(), soundListings[listing].size());
    }
}
