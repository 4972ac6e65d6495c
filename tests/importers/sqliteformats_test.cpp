/*
 * Builds small SQLite libraries of two disk catalogers, reads them with readDiskLibrary and
 * readWinCatalog and compares the resulting catalogs with the rows that went in. The constructors
 * of DiskLibraryFile and WinCatalogFile run a script of tables and rows on the path of a
 * ForeignFile, and tests append SQL to the default rows or replace them to get loops, missing
 * tables or huge libraries. Further tests cover journals left behind, stopping and damaged files.
 * Tests that compare thumbnails open a TestDatabase before they read.
 */
#include "importers/sqlite/sqlite.h"

#include "catalog/fixtures/testdatabase.h"
#include "catalog/records/exifrecord.h"
#include "catalog/records/id3record.h"
#include "catalog/records/iptcrecord.h"
#include "core/base/bytes.h"
#include "importers/foreignfile.h"
#include "importers/sqlitelibraries.h"
#include "support/fuzz.h"
#include "support/pictures.h"

#include <QDirIterator>
#include <numeric>
#include <sqlite3.h>

namespace {
// Small pages, so that even a small library has many places to damage.
constexpr char smallPages[] = "pragma page_size = 512;";

// Creates the database if there is none at the path, then executes all statements of the script. A
// failed ASSERT leaves only this function: the failure is recorded, but the constructor that
// called it carries on.
void run(const QString &path, const QByteArray &sql)
{
    sqlite3 *database = nullptr;
    // SQLite expects file names in UTF-8 on every platform.
    ASSERT_EQ(sqlite3_open(path.toUtf8(), &database), SQLITE_OK);
    ASSERT_EQ(sqlite3_exec(database, sql, nullptr, nullptr, nullptr), SQLITE_OK) << sqlite3_errmsg(database);
    sqlite3_close(database);
}

// Sorted, because QDirIterator promises no order and the lists from before and after a reading are
// compared as a whole.
QStringList filesIn(const QString &folder)
{
    QStringList files;
    for (QDirIterator it(folder, QDir::Files, QDirIterator::Subdirectories); it.hasNext();)
        files << it.next();
    files.sort();
    return files;
}

// 2005-03-07 12:00 UTC in the tests' time zone.
constexpr qint64 seven = 1'110'196'800;

// Items 1 and 2 belong to no catalog and so become catalogs themselves. The others name their
// catalog in ZPARTOFCATALOG and their folder in ZPARENT. Dates count seconds from the start of
// 2001, which is 978,307,200 in Unix time: 131,889,600 + 978,307,200 = 1,110,196,800, the constant
// above.
constexpr char diskLibraryRows[] = R"(
insert into ZSTORAGEITEM (Z_PK, ZNAME, ZTOTALBYTES, ZFREEBYTES, ZMEDIATYPEDESCRIPTION, ZCREATIONDATE, ZLOCATION)
    values (1, 'Müll', 1000, 400, 'DVD+R', 131889600.5, 'Shelf 3');
insert into ZSTORAGEITEM (Z_PK, ZNAME, ZTOTALBYTES, ZMEDIATYPEDESCRIPTION, ZFULLPATH, ZCOMMENTTEXT)
    values (2, 'Letters', 7, 'Folder', '/Volumes/Work/Office/Letters', 'All of them');
insert into ZSTORAGEITEM (Z_PK, ZPARTOFCATALOG, ZPARENT, ZISCONTAINER, ZNAME, ZTOTALBYTES, ZLASTMODIFIEDDATE,
    ZCREATORCODE, ZFILETYPECODE, ZCOMMENTTEXT, ZUUID) values
    (10, 1, 1, 1, 'Photos', 600, null, null, null, null, null),
    (11, 1, 1, 0, 'read me', 5, null, 'ttxt', 'JPG', null, null),
    (12, 1, 10, 1, '2005', 600, null, null, null, 'Spring', null),
    (13, 1, 12, 0, 'a.jpg', 600, 131889600, '8BIM', 'JPEG', 'Me', '1A2B3C4D'),
    (14, 1, 10, 0, 'song.mp3', 0, null, null, null, null, '../../../outside'),
    (20, 2, 2, 0, 'to Ann', 7, null, null, null, null, null);
insert into ZMETADATA (Z4METADATA, ZKEYNAME, ZKEYVALUE) values
    (13, 'tiff:ImageWidth', '1600'), (13, 'tiff:ImageLength', '1200'), (13, 'tiff:XResolution', '300/1'),
    (13, 'tiff:YResolution', '300/1'), (13, 'exif:FNumber', '971/340'), (13, 'exif:GPSLatitude', '52,31.5N'),
    (13, 'exif:GPSLongitude', '13,24E'), (13, 'dc:subject', 'Sea'), (13, 'dc:subject', 'Sand'),
    (14, 'Title', 'Waves'), (14, 'Track', '3/12'), (14, 'Duration', '3:05'), (14, 'Frequency', '44.1 kHz');
)";

class DiskLibraryFile : public ForeignFile {
public:
    // Rows that are passed in replace the default ones, so a test that only wants to add something
    // has to pass diskLibraryRows as well.
    explicit DiskLibraryFile(const QByteArray &rows = diskLibraryRows)
        : ForeignFile("My disks.DiskLibrary")
    {
        // The page size has to come first, as it only takes effect while the database is still
        // empty.
        run(path(), smallPages + QByteArray(diskLibraryTables) + rows);
    }
};

// Each row of w3_decent names an item and then its parent: (11, 10) puts a.jpg into Photos. Volume
// 3 has no row in w3_volumeInfo, and photo 11 has a row in w3_id3Info that must not make it a
// song.
constexpr char winCatalogRows[] = R"(
insert into w3_volumes values (7), (3);
insert into w3_volumeInfo values (7, 'X', 5000, 1000, 'S', 'D:\', '2019-05-06 07:08:09', '2020-01-02 03:04:05');
insert into w3_items values (3, 'Second', '', 100), (7, 'Müll', '', 100), (10, 'Photos', '', 200),
    (11, 'a.jpg', 'Me', 1), (12, 'song.mp3', '', 1), (13, 'Empty', null, 200), (14, 'b.txt', '', 1);
insert into w3_decent values (10, 7), (13, 7), (11, 10), (12, 10), (14, 3);
insert into w3_fileInfo values (11, 600, '2005-03-07 12:00:00', '2005-03-8 13:00:00'), (12, 30, null, null),
    (14, 5, '', '');
insert into w3_picture values (11, x'FFD8FFE0');
insert into w3_exifInfo values (11, 1600, 1200, 'Maker', 'Model', '', '2005-03-07 12:00:00', '2.8', '50', '0 (1/250)',
    200, '0220', 1);
insert into w3_id3Info values (11, '', 'Album of a photo', '', '', '', '', 0, 0, 0, 0, '', ''),
    (12, 'Band', 'Album', '2001-02-03', 'Pop', 'Waves', '', 185, 2, 192, 44100, '3/12', 'La');
)";

// Works like DiskLibraryFile, with the tables and rows of the other format.
class WinCatalogFile : public ForeignFile {
public:
    explicit WinCatalogFile(const QByteArray &rows = winCatalogRows)
        : ForeignFile("disks.w3cat")
    {
        run(path(), smallPages + QByteArray(winCatalogTables) + rows);
    }
};
}

TEST(DiskLibrary, EveryVolumeAndFolderBecomesACatalog)
{
    DiskLibraryFile file;
    EXPECT_EQ(file.read(readDiskLibrary).kind, ImportOutcome::Imported);
    ASSERT_EQ(file.catalogs.size(), 2u);

    const ForeignCatalog &disk = file.catalogs[0];
    // Items come level by level: both entries of the top level stand before the contents of
    // Photos.
    EXPECT_EQ(disk.tree(),
        QStringList(
            {"Photos/ 600", "read me 5", "Photos/2005/ 600", "Photos/song.mp3 0", "Photos/2005/a.jpg 600"}));
    EXPECT_EQ(disk.text(CatalogField::Name), "Müll");
    EXPECT_EQ(disk.text(CatalogField::VolumeName), "Müll");
    EXPECT_EQ(disk.text(CatalogField::Comment), "Import from DiskLibrary");
    EXPECT_EQ(disk.text(CatalogField::Location), "Shelf 3");
    const dbmemCatBlock &block = disk.catalog.block;
    EXPECT_EQ(block.mSizeOfVolume, 1000u);
    EXPECT_EQ(block.mFreeSpaceOnVolume, 400u);
    // Only files count: 600 for a.jpg and 5 for "read me". The 600 of each folder is the same
    // content again.
    EXPECT_EQ(block.mRealContentSize, 605u);
    EXPECT_EQ(block.mVolumeType, 17u);
    // The half second in 131889600.5 is dropped.
    EXPECT_EQ(block.mVolumeCreated, convCFDateRefToMacTime(civilFromUnixTime(seven)));
    EXPECT_EQ(block.mVolumeModified, 0u);

    const ForeignCatalog &folder = file.catalogs[1];
    EXPECT_EQ(folder.tree(), QStringList("to Ann 7"));
    EXPECT_EQ(folder.text(CatalogField::Comment), "All of them");
    // The path /Volumes/Work/Office/Letters is split: the part after /Volumes names the volume,
    // and the rest becomes a folder path with colons.
    EXPECT_EQ(folder.text(CatalogField::VolumeName), "Work");
    EXPECT_EQ(folder.text(CatalogField::FolderPath), "Office:Letters");
    EXPECT_TRUE(folder.catalog.block.mMoreFlags & CatalogFlag::FolderCatalog);
}

TEST(DiskLibrary, FilesHaveTheirValuesAndPictures)
{
    TestDatabase database; // thumbnails are kept in its folder meanwhile
    database.open();
    DiskLibraryFile file;
    // The folders come from the ZUUID of a.jpg, 1A2B3C4D. Its first three bytes in decimal are
    // 0x1A = 26, 0x2B = 43 and 0x3C = 60, and the whole ID is the file name.
    const QString pictures = file.folder() + "/images/26/43/60";
    QDir().mkpath(pictures);
    ASSERT_TRUE(quarteredPicture(64, 48).save(pictures + "/1A2B3C4D", "PNG"));
    // The ZUUID of song.mp3 is a path that climbs out of its folder. Even with a real picture
    // outside the images folder, the song must not get a thumbnail.
    ASSERT_TRUE(quarteredPicture(64, 48).save(file.folder() + "/outside", "PNG"));
    file.read(readDiskLibrary);
    const ForeignCatalog &disk = file.catalogs.at(0);

    const ItemRecord photo = disk.record("Photos/2005/a.jpg");
    EXPECT_EQ(photo.type, fileCode("JPEG"));
    EXPECT_EQ(photo.creator, fileCode("8BIM"));
    EXPECT_EQ(photo.modified, convDarwinTimeToTamblorTime(seven));
    // The row of a.jpg has no creation date, which gives 0 and not the date of modification.
    EXPECT_EQ(photo.created, 0u);
    EXPECT_EQ(disk.record("read me").type, 0u); // a type code needs four letters
    EXPECT_EQ(disk.field("Photos/2005/a.jpg", ItemField::Comment), "Me");
    EXPECT_EQ(disk.field("Photos/2005/", ItemField::Comment), "Spring");
    // The picture was saved as PNG but the thumbnail is a JPEG, so its bytes can't be compared.
    // The colours of the four quarters show that it's the right picture and neither turned nor
    // mirrored.
    EXPECT_EQ(quarterColors(QImage::fromData(disk.thumbnail("Photos/2005/a.jpg"), "JPEG")), "rgbw");
    EXPECT_TRUE(disk.thumbnail("Photos/song.mp3").isEmpty());

    const auto info = tmMediaInfo::decode(disk.field("Photos/2005/a.jpg", ItemField::MediaInfo));
    // Width and height share one number, with the width in the upper 16 bits. The two resolutions
    // are packed in the same way.
    EXPECT_EQ(info, (tmMediaInfo{MediaType::Jpeg, 8, 1600 << 16 | 1200, 300 << 16 | 300}));
    const QByteArray exif = disk.field("Photos/2005/a.jpg", ItemField::Exif);
    // "52,31.5N" means degrees and minutes: 52 + 31.5 / 60 = 52.525. If no position was stored,
    // value_or supplies a default one, so that the comparison can still be made.
    EXPECT_NEAR(exifGetGPSValues(exif).value_or(ExifPosition()).latitude, 52.525, 1e-6);
    // 971/340 is about 2.856, which is rounded to tenths: 29/10.
    EXPECT_EQ(exifDataRecord::decode(exif)->exifFNumber, makeRational(29, 10));
    const auto iptc = iptcFullData::decode(disk.field("Photos/2005/a.jpg", ItemField::Iptc));
    // The two dc:subject rows become one text, separated by a carriage return.
    EXPECT_EQ(iptc->texts[IptcText::Keywords], "Sea\rSand");

    const auto song = mp3CompressedTags::decode(disk.field("Photos/song.mp3", ItemField::Id3));
    ASSERT_TRUE(song);
    EXPECT_EQ(song->title, "Waves");
    // "3/12" holds both the track and the number of tracks.
    EXPECT_EQ(song->track, 3);
    EXPECT_EQ(song->trackCount, 12);
    // "3:05" is 3 * 60 + 5 seconds.
    EXPECT_EQ(song->duration, 185);
    EXPECT_EQ(song->sampleRate, 44100u);
}

// Volume 7 precedes volume 3 in the rows, and the catalogs must keep that order.
TEST(WinCatalog, VolumesAreReadInOrderWithTheirContents)
{
    TestDatabase database;
    database.open();
    WinCatalogFile file;
    EXPECT_EQ(file.read(readWinCatalog).kind, ImportOutcome::Imported);
    ASSERT_EQ(file.catalogs.size(), 2u);
    // This volume has no w3_volumeInfo row. Its name from w3_items is enough for a catalog.
    EXPECT_EQ(file.catalogs[1].text(CatalogField::Name), "Second");
    EXPECT_EQ(file.catalogs[1].tree(), QStringList("b.txt 5"));

    const ForeignCatalog &disk = file.catalogs[0];
    // Folders have no row in w3_fileInfo, so their sizes are sums: 600 + 30 for Photos and 0 for
    // Empty.
    EXPECT_EQ(
        disk.tree(), QStringList({"Photos/ 630", "Photos/a.jpg 600", "Photos/song.mp3 30", "Empty/ 0"}));
    EXPECT_EQ(disk.text(CatalogField::Name), "Müll");
    EXPECT_EQ(disk.text(CatalogField::Comment), "Import from WinCatalog");
    EXPECT_EQ(disk.text(CatalogField::FolderPath), "D:\\");
    const dbmemCatBlock &block = disk.catalog.block;
    EXPECT_EQ(block.mSizeOfVolume, 5000u);
    EXPECT_EQ(block.mFreeSpaceOnVolume, 1000u);
    EXPECT_EQ(block.mCatalogCreated, convCFDateRefToMacTime(civilDateTime(2019, 5, 6, 7, 8, 9)));
    EXPECT_EQ(block.mCatalogUpdated, convCFDateRefToMacTime(civilDateTime(2020, 1, 2, 3, 4, 5)));

    const ItemRecord photo = disk.record("Photos/a.jpg");
    EXPECT_EQ(photo.created, makeTamblorFullDateTime(2005, 3, 7, 12, 0, 0));
    // The day is written with a single digit in the row, "2005-03-8", and must be understood all
    // the same.
    EXPECT_EQ(photo.modified, makeTamblorFullDateTime(2005, 3, 8, 13, 0, 0));
    EXPECT_TRUE(photo.flags & ItemFlag::HasComment);
    // The song has an empty comment, which must not count as one.
    EXPECT_FALSE(disk.record("Photos/song.mp3").flags & (ItemFlag::HasComment | ItemFlag::HasBlocks));
    // The stored bytes are handed on unchanged. They are too few for a real picture, so decoding
    // them and encoding them again couldn't give this result.
    EXPECT_EQ(disk.thumbnail("Photos/a.jpg"), QByteArray::fromHex("FFD8FFE0"));
    EXPECT_EQ(tmMediaInfo::decode(disk.field("Photos/a.jpg", ItemField::MediaInfo)),
        (tmMediaInfo{MediaType::Jpeg, 8, 1600 << 16 | 1200})); // not that of the song with the same ID
    const auto exif = exifDataRecord::decode(disk.field("Photos/a.jpg", ItemField::Exif));
    ASSERT_TRUE(exif);
    // These are the characters "022" followed by a zero byte, made from "0220" in the row.
    EXPECT_EQ(exif->exifVersion, 0x30323200u); // like for a photo on a disk: "2.2"
    EXPECT_EQ(exif->exifFocalLength, 50u);
    // The row says "0 (1/250)", and the fraction in parentheses is the value that counts: 1 / 250
    // = 0.004.
    EXPECT_NEAR(convRationalToFloat(exif->exifExposureTime), 0.004, 1e-5);
    EXPECT_TRUE(exif->exifFlash);
    // The same library with the version written as "2.2" must lead to exactly the same Exif data.
    WinCatalogFile shorter(QByteArray(winCatalogRows).replace("'0220'", "'2.2'"));
    shorter.read(readWinCatalog);
    EXPECT_EQ(shorter.catalogs.at(0).field("Photos/a.jpg", ItemField::Exif),
        disk.field("Photos/a.jpg", ItemField::Exif));

    const auto song = mp3CompressedTags::decode(disk.field("Photos/song.mp3", ItemField::Id3));
    ASSERT_TRUE(song);
    // Only the year is kept of "2001-02-03".
    EXPECT_EQ(song->year, 2001);
    EXPECT_EQ(song->lyrics, "La");
    EXPECT_EQ(tmMediaInfo::decode(disk.field("Photos/song.mp3", ItemField::MediaInfo)),
        (tmMediaInfo{MediaType::Mp3, 185, 192, 44100}));
}

// A missing table just means that its details are absent, while a table without an expected column
// is reported as trouble.
TEST(WinCatalog, LibrariesOfEarlierVersionsMayLackTables)
{
    TestDatabase database;
    database.open();
    const QByteArray rows(winCatalogRows);
    WinCatalogFile early(rows + "drop table w3_id3Info; drop table w3_picture;");
    EXPECT_EQ(early.read(readWinCatalog).kind, ImportOutcome::Imported);
    // All four items of the first volume are still there, though songs and pictures have lost
    // their tables.
    EXPECT_EQ(early.catalogs.at(0).tree().size(), 4);
    WinCatalogFile odd(rows + "alter table w3_fileInfo rename column size to bytes;");
    EXPECT_EQ(odd.read(readWinCatalog).kind, ImportOutcome::Trouble);
}

TEST(SqliteFormats, OtherFilesAreLeftToOtherFormats)
{
    // A sound SQLite database isn't enough: without the tables of its own format a reader has to
    // decline.
    WinCatalogFile other;
    EXPECT_EQ(other.read(readDiskLibrary).kind, ImportOutcome::OtherFormat);
    // The empty file matters because SQLite itself accepts one as an empty database.
    for (const QByteArray &content :
        {QByteArray(), QByteArray("<?xml version='1.0'?>"), QByteArray(5000, 'x')}) {
        ForeignFile file("a.w3cat", content);
        EXPECT_EQ(file.read(readDiskLibrary).kind, ImportOutcome::OtherFormat);
        EXPECT_EQ(file.read(readWinCatalog).kind, ImportOutcome::OtherFormat);
        // Trying a reader on a file of another format must not alter it.
        EXPECT_EQ(contentOf(file.path()), content);
    }
}

// The other program was killed in the middle of its work.
TEST(SqliteFormats, OnlyCompletedChangesAreReadAndNothingIsWritten)
{
    const struct {
        // The SQL to run on the open library, and the ending of the log file that SQLite then
        // keeps beside it.
        const char *change, *log;
        // What the second catalog must contain. The first change is complete but stands only in
        // the write-ahead log, so the new name counts. The second is never committed. Its many
        // rows and tiny cache force SQLite to write changed pages into the library early, and only
        // the journal still has the old name. The added rows belong to a catalog 9 that doesn't
        // exist, so they don't show up.
        QString name;
    } cases[] = {
        {"pragma journal_mode = wal; update ZSTORAGEITEM set ZNAME = 'new name' where Z_PK = 20", "-wal",
            "new name 7"},
        {"with recursive number(n) as (select 100 union all select n + 1 from number where n < 2000)"
         "insert into ZSTORAGEITEM (Z_PK, ZPARTOFCATALOG, ZNAME) select n, 9, 'elsewhere' from number;"
         "pragma cache_size = 1; begin; update ZSTORAGEITEM set ZNAME = 'half done'",
            "-journal", "to Ann 7"},
    };
    for (const auto &[change, log, name] : cases) {
        DiskLibraryFile file;
        DiskLibraryFile opened;
        sqlite3 *database = nullptr;
        ASSERT_EQ(sqlite3_open(opened.path().toUtf8(), &database), SQLITE_OK);
        ASSERT_EQ(sqlite3_exec(database, change, nullptr, nullptr, nullptr), SQLITE_OK);
        // The copies are made while the connection is still open, as after a crash. Closing it
        // would merge the write-ahead log or roll back the transaction, and delete the log. The
        // empty ending stands for the library itself.
        for (const char *part : {"", log}) {
            // QFile::copy doesn't overwrite an existing file.
            QFile::remove(file.path() + part);
            ASSERT_TRUE(QFile::copy(opened.path() + part, file.path() + part));
        }
        sqlite3_close(database);

        const QStringList files = filesIn(file.folder());
        const QByteArray before = contentOf(file.path()), logBefore = contentOf(file.path() + log);
        EXPECT_EQ(file.read(readDiskLibrary).kind, ImportOutcome::Imported) << log;
        ASSERT_EQ(file.catalogs.size(), 2u) << log;
        EXPECT_EQ(file.catalogs[1].tree(), QStringList(name));
        // The reader must neither delete the log nor leave files of its own in the folder.
        EXPECT_EQ(filesIn(file.folder()), files);
        EXPECT_EQ(contentOf(file.path()), before);
        EXPECT_EQ(contentOf(file.path() + log), logBefore);
    }
}

// SQLite would delete that file together with the journal.
TEST(SqliteFormats, AJournalThatRefersToAnotherFileIsIgnored)
{
    // Its path is written into the journal below, so this is the file at risk.
    const DiskLibraryFile other;
    DiskLibraryFile file;
    // SQLite starts a rollback journal with these eight bytes and looks for them again at the end,
    // after the name of another journal.
    const QByteArray mark = QByteArray::fromHex("d9d505f920a163d7"), name = other.path().toUtf8();
    // SQLite compares this sum of the name's bytes with the name, and ignores a name that doesn't
    // match.
    const quint32 sum = std::accumulate(name.begin(), name.end(), quint32(0));
    // The mark and 504 zeros fill a header of 512 bytes. The record with the other file's name
    // follows: a number, the name, its length, its sum and the mark again.
    writeFile(file.path() + "-journal",
        ByteWriter(ByteReader::BigEndian)
            .bytes(mark)
            .zeros(504)
            .u32(0)
            .bytes(name)
            .u32(quint32(name.size()))
            .u32(sum)
            .bytes(mark)
            .result());
    // The library isn't imported in this state, and the named file has to outlive the attempt.
    EXPECT_EQ(file.read(readDiskLibrary).kind, ImportOutcome::Trouble);
    EXPECT_TRUE(QFile::exists(other.path()));
}

TEST(SqliteFormats, LoopsAreCutAndNothingIsReadTwice)
{
    // Volume 1 now lies in folder 12, which lies in 10, which lies in volume 1. Item 13 becomes a
    // folder inside itself, so it can't be reached from the volume, and four of the five items
    // remain.
    DiskLibraryFile library(QByteArray(diskLibraryRows) + R"(
        update ZSTORAGEITEM set ZPARENT = 12 where Z_PK = 1;
        update ZSTORAGEITEM set ZPARENT = 13, ZISCONTAINER = 1 where Z_PK = 13;)");
    EXPECT_EQ(library.read(readDiskLibrary).kind, ImportOutcome::Imported);
    EXPECT_EQ(library.catalogs.at(0).tree().size(), 4);

    // Photos (10) now contains its own volume and itself, and also lies in Empty and in volume 3.
    // It's read once, at its first place, so the second catalog keeps only b.txt.
    WinCatalogFile catalog(
        QByteArray(winCatalogRows) + "insert into w3_decent values (7, 10), (10, 10), (10, 13), (10, 3);");
    EXPECT_EQ(catalog.read(readWinCatalog).kind, ImportOutcome::Imported);
    EXPECT_EQ(catalog.catalogs.at(0).tree().size(), 4);
    EXPECT_EQ(catalog.catalogs.at(1).tree().size(), 1);
}

TEST(SqliteFormats, StoppingSkipsTheUnfinishedVolume)
{
    StoppedProgress stopped(6); // the first volume and its items
    DiskLibraryFile library;
    library.read(readDiskLibrary, stopped);
    // A catalog that was complete before the stop is kept.
    EXPECT_EQ(library.catalogs.size(), 1u);

    QByteArray rows(winCatalogRows);
    // Gives volume 3 another 1901 files, numbered 100 to 2000, so that the stop at 1000 falls in
    // the middle of it.
    rows +=
        "with recursive number(n) as (select 100 union all select n + 1 from number where n < 2000) "
        "insert into w3_decent select n, 3 from number;"
        "insert into w3_items select id_item, 'file ' || id_item, '', 1 from w3_decent where id_item >= 100;";
    WinCatalogFile catalog(rows);
    StoppedProgress late(1000);
    catalog.read(readWinCatalog, late);
    ASSERT_EQ(catalog.catalogs.size(), 1u);
    EXPECT_EQ(catalog.catalogs[0].text(CatalogField::Name), "Müll");
}

// None of these tables has an index. Reading a whole table for every item would take an hour.
TEST(SqliteFormats, LargeLibrariesWithoutIndexesAreReadFast)
{
    // The numbers below run to 200,001, because the last n that passes the condition still yields
    // n + 1. Item 1 is the volume, which leaves 200,000 files.
    constexpr size_t files = 200'000;
    WinCatalogFile catalog(
        "with recursive number(n) as (select 1 union all select n + 1 from number where n <= 200000) "
        "insert into w3_items select n, 'file ' || n, '', 1 from number;"
        "insert into w3_decent select id, 1 from w3_items where id > 1;"
        "insert into w3_fileInfo select id, id, '', '' from w3_items;"
        "insert into w3_volumes values (1);");
    EXPECT_EQ(catalog.read(readWinCatalog).kind, ImportOutcome::Imported);
    ASSERT_EQ(catalog.catalogs.size(), 1u);
    EXPECT_EQ(catalog.catalogs[0].catalog.data.count(), files);
}

TEST(SqliteFormats, FoldersCanBeNestedDeeply)
{
    // Counts from 1 to 100,000. Each item gets the number before its own as parent, which makes a
    // single chain of folders that starts at volume 0.
    const QByteArray number(
        "with recursive number(n) as (select 1 union all select n + 1 from number where n < 100000) ");
    // Here 0 is a real ID. A reader that took it for "no parent" or "no catalog" would lose the
    // whole chain.
    DiskLibraryFile library("insert into ZSTORAGEITEM (Z_PK, ZNAME) values (0, 'Disk');" + number
        + "insert into ZSTORAGEITEM (Z_PK, ZPARTOFCATALOG, ZPARENT, ZISCONTAINER, ZNAME) "
          "select n, 0, n - 1, 1, 'a' from number;");
    library.read(readDiskLibrary);
    EXPECT_EQ(library.catalogs.at(0).catalog.data.count(), 100'000u);

    // Volume 0 has no row in w3_items and therefore no name, yet it must become a catalog.
    WinCatalogFile catalog("insert into w3_volumes values (0);" + number
        + "insert into w3_items select n, 'a', '', 200 from number;"
        + "insert into w3_decent select id, id - 1 from w3_items;");
    catalog.read(readWinCatalog);
    EXPECT_EQ(catalog.catalogs.at(0).catalog.data.count(), 100'000u);
}

TEST(SqliteFormats, TruncatedAndDamagedLibrariesHaveAnEnd)
{
    const struct {
        ReadForeignFile read;
        // A copy of the whole library, taken before the temporary file object is gone.
        QByteArray sound;
    } cases[] = {{readDiskLibrary, contentOf(DiskLibraryFile().path())},
        {readWinCatalog, contentOf(WinCatalogFile().path())}};
    ForeignFile file("damaged.db");
    for (const auto &[read, sound] : cases) {
        // Steps of half a page cut the library both between pages and within them. The first round
        // writes an empty file.
        for (qsizetype size = 0; size < sound.size(); size += 256) {
            file.write(sound.first(size));
            // Either of the other outcomes will do, but a library with its end missing must not
            // pass as imported.
            EXPECT_NE(file.read(read).kind, ImportOutcome::Imported) << size;
        }
        Fuzzer fuzzer;
        while (fuzzer.goesOn()) {
            file.write(fuzzer.damaged(sound).toByteArray());
            file.read(read);
            // A row takes several bytes in the library, so even a damaged one can't hold as many
            // items as it has bytes, unless pages are read over and over.
            for (const ForeignCatalog &catalog : file.catalogs)
                EXPECT_LT(catalog.catalog.data.count(), quint64(sound.size()));
        }
    }
}
