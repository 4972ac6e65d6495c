/*
 * Checks readers for catalogs that other programs export as text. The samples at the top are
 * gathered in formats together with their readers, so that the last tests can run all of them
 * through mix-ups, stops, cuts and random damage, while the tests in between compare the results
 * in detail. ForeignFile holds a sample, and its read() returns the outcome and fills catalogs
 * anew. In the lists with columns, tabs carry meaning, so a changed row must keep its number of
 * fields unless the test wants it otherwise.
 */
#include "importers/exports/exports.h"

#include "catalog/fixtures/testdatabase.h"
#include "catalog/records/exifrecord.h"
#include "catalog/records/iptcrecord.h"
#include "importers/exports/tabbedtext.h"
#include "importers/foreignfile.h"
#include "importers/listings/listings.h"
#include "importers/markup/markup.h"
#include "support/chosenfolder.h"
#include "support/fuzz.h"

namespace {
// The line of field names is useless on purpose: columns are known by their UIDs, in capital or
// small letters. Each record has 15 fields. The caption in the second one contains a line break,
// so a record ends when its fields are complete and not at the end of a line. The last record has
// a disk but no file, and adds no item.
constexpr char cumulusExport[] =
    "Exported from Cumulus\r\n"
    "%Fieldnames\r\nnames\r\n"
    "%FieldUIDs\r\n"
    "{af4b2e6a-5f6a-11d2-8f20-0000c0e166dc}\t{C02ADB32-5C2C-4014-B86A-A53CF83F7E6C}\t"
    "{AF4B2E0B-5F6A-11D2-8F20-0000C0E166DC}\t{AF4B2E5E-5F6A-11D2-8F20-0000C0E166DC}\t"
    "{AF4B2E69-5F6A-11D2-8F20-0000C0E166DC}\t{af4b2e00-5f6a-11d2-8f20-0000c0e166dc}\t"
    "{af4b2e14-5f6a-11d2-8f20-0000c0e166dc}\t{af4b2e06-5f6a-11d2-8f20-0000c0e166dc}\t"
    "{af4b2e0f-5f6a-11d2-8f20-0000c0e166dc}\t{af4b2e11-5f6a-11d2-8f20-0000c0e166dc}\t"
    "{a89e881e-df7a-4c7c-9bf7-840bf3df707e}\t{af4b2e0a-5f6a-11d2-8f20-0000c0e166dc}\t"
    "{af4b2e34-5f6a-11d2-8f20-0000c0e166dc}\tother\tother\r\n"
    "%Data\r\n"
    "Disk\tCatalog\tNice\tDisk:Photos\timg.jpg\tMy photo\t600\t2005-03-07 12:00:00\t300\t2.5\t500\t"
    "00005444617442797465FFD8FFE0ABC00\tSea\t$Categories:One\t$Categories:Two\r\n"
    "\r\n"
    "\tCatalog\tNice\t\tb.txt\tb.txt\t5\t\t\t\t\t\tA caption on\r\ntwo lines\t\t\r\n"
    "\t\tMüll\t\tc.txt\t\t7\t\t\t\t\t\t\t\t\r\n"
    "Disk\t\t\tDisk\t\t\t\t\t\t\t\t\t\t\t\r\n";

// The header mixes German, English and French column names. The second record leaves the drive
// empty, so its disk has to come from the path. The line with two fields and the one without a
// file name yield nothing.
constexpr char portfolioExport[] =
    "Dateiname\tVerzeichnispfad\tLaufwerk\tDateigröße\tModifiziert\tObjekt-"
    "ID\tSchlüsselwörter\tBeschreibung\t"
    "Long Text\tDroits d’auteur\tKameramarke\tEXIF - Blende\tBreite\tHöhe\tVertikale Auflösung\n"
    "a.jpg\tDisk:Photos:2001:\tDisk\t2048\t07/03/05 12:00\t12345\tSea\x1DSand\tShort\tLong\tMe\tMaker\t2.8\t"
    "1600\t1200\t300\n"
    "b.jpg\tOther:\t\t1\t\t12346\t\tShort\t\t\t\t\t\t\t\n"
    "short\tline\n"
    "\tDisk:\t\t\t\t\t\t\t\t\t\t\t\t\t\n";

// Each catalog has a head of "key: value" lines, then column names and rows. The first describes a
// folder on a volume and the second a whole volume. The row called lost lies outside the folder
// that its catalog describes.
constexpr char fileFinderExport[] =
    "Catalog: Müll\nLocation: /Volumes/Disk/Work/Letters\nLabel: none\nComment: Mine\n"
    "\nName\tLocation\tSize\tKind\tDate Created\tDate Modified\tComment\tLabel\n"
    "Letters\t/Volumes/Disk/Work/Letters\t30\tFolder\t\t\t\t\n"
    "Old\t/Volumes/Disk/Work/Letters/Old\t30\tFolder\t\t\t\t\n"
    "to Ann\t/Volumes/Disk/Work/Letters/Old/to Ann\t30\tText\t2005-03-7 12:00:00\t7 Mar 2005 13:00\tNice\t\n"
    "lost\t/Volumes/Disk/elsewhere/lost\t2\tText\t\t\t\t\n"
    "Catalog: Second\nLocation: /Volumes/Whole\nComment: \n\n"
    "Name\tLocation\tSize\tKind\tDate Created\tDate Modified\tComment\tLabel\n"
    "Whole\t/Volumes/Whole\t9\tVolume\t\t\t\t\n"
    "song\t/Volumes/Whole/song\t9\tLogic X Project\t\t\t\t\n";

// A title precedes the column names. The row "two, parts" has seven fields instead of six because
// its name contains a tab. Volume B has no row of its own and is known only from paths, which may
// end with a colon.
constexpr char diskCatalogMakerExport[] = "My catalogue\n"
                                          "Name\tPfad\tGröße\tÄnderungsdatum\tTyp\tKommentar\n"
                                          "A\tA:\t\t\tDisk\t\n"
                                          "Photos\tA\t1.234.567\t\tOrdner\t\n"
                                          "a.jpg\tA:Photos\t1.234.567\t07/03/05\tJPEG\tNice\n"
                                          "two\tparts\tA:Photos\t1,2 MB\t\tJPEG\t\n"
                                          "b.txt\tB:Work:Letters:\t5\t2005-03-7 12:00:00\tText\t\n"
                                          "C\tB:Work:Letters\t\t\tOrdner\t\n"
                                          "c.txt\tB:Work:Letters:C\t6\t\tText\t\n";

// Items are written as path/size/year/month/day, and the last one breaks off after the size. \xFC
// is ü in a single-byte Windows encoding, not UTF-8. The line "no item" has to be ignored.
constexpr char superCatExport[] = "<Serial>AB-12\r\n<TOTALSPACE>1,5 GB\r\n<Other>\r\n\r\nno item\r\n"
                                  "C:\\Photos\\2005\\img.jpg/123456/2005/3/7\r\n"
                                  "C:\\readme.txt/10/2001/1/1\r\n"
                                  "C:\\Photos\\2005\\M\xFCll.jpg/4\r\n";

// furtherFile must be a complete row for its format, since a test appends it a thousand times to
// the sound sample. The name carries the extension that belongs to the format.
const struct {
    const char *name;
    ReadForeignFile read;
    QByteArray sound;
    QByteArray furtherFile;
} formats[] = {
    {"a.cre", readCumulus, cumulusExport, "Disk\t\t\t\tc.txt\t\t\t\t\t\t\t\t\t\t\n"},
    {"a.txt", readPortfolio, portfolioExport, "c.jpg\tDisk:\t\t\t\t\t\t\t\t\t\t\t\t\t\n"},
    {"a.txt", readFileFinder, fileFinderExport, "c.txt\t/c.txt\t\tText\t\t\t\t\n"},
    {"a.txt", readDiskCatalogMaker, diskCatalogMakerExport, "c.txt\tB\t\t\tText\t\n"},
    {"a.idx", readSuperCat, superCatExport, "C:\\c.txt/1/2001/1/1\n"},
};
}

// The catalog is named by the first column that has a value: the disk, then the catalog, then the
// third column. The three records with files show one case each, so there are three catalogs.
TEST(Cumulus, RecordsAreSortedByTheirDisks)
{
    TestDatabase database;
    database.open();
    ForeignFile file("export.cre", cumulusExport);
    EXPECT_EQ(file.read(readCumulus).kind, ImportOutcome::Imported);
    ASSERT_EQ(file.catalogs.size(), 3u);

    const ForeignCatalog &disk = file.catalogs[0];
    const QString photo = "Disk/Photos/My photo";
    EXPECT_EQ(disk.text(CatalogField::Name), "Disk");
    EXPECT_EQ(disk.text(CatalogField::Comment), "Import from Cumulus");
    EXPECT_EQ(disk.tree(), QStringList({"Disk/ 600", "Disk/Photos/ 600", photo + " 600"}));
    // The record is listed under its own name, My photo, and the differing name of the file is
    // kept beside it with the flag. For b.txt both names are equal, so the flag stays off.
    EXPECT_EQ(disk.field(photo, ItemField::NameOnDisk), "img.jpg");
    EXPECT_TRUE(disk.record(photo).flags & ItemFlag::RenamedInCatalog);
    EXPECT_EQ(disk.record(photo).modified, makeTamblorFullDateTime(2005, 3, 7, 12, 0, 0));
    EXPECT_EQ(disk.field(photo, ItemField::Comment), "Nice");
    // The picture begins at FFD8, the start of a JPEG. The digits before it and the last three,
    // C00, do not belong to it.
    EXPECT_EQ(disk.thumbnail(photo), QByteArray::fromHex("FFD8FFE0AB"));
    // Width and height share one number, with the width in the upper 16 bits. The width is 300 ×
    // 2.5 = 750, the height 500.
    EXPECT_EQ(tmMediaInfo::decode(disk.field(photo, ItemField::MediaInfo)),
        (tmMediaInfo{MediaType::Jpeg, 8, 750 << 16 | 500}));
    const auto iptc = iptcFullData::decode(disk.field(photo, ItemField::Iptc));
    ASSERT_TRUE(iptc);
    EXPECT_EQ(iptc->texts[IptcText::Caption], "Sea");
    // The two categories stand in separate columns and are joined with a carriage return.
    EXPECT_EQ(iptc->texts[IptcText::Category], "One\rTwo");

    EXPECT_EQ(file.catalogs[1].text(CatalogField::Name), "Catalog");
    EXPECT_EQ(file.catalogs[1].field("b.txt", ItemField::Comment), "Nice");
    EXPECT_FALSE(file.catalogs[1].record("b.txt").flags & ItemFlag::RenamedInCatalog);
    EXPECT_EQ(
        iptcFullData::decode(file.catalogs[1].field("b.txt", ItemField::Iptc))->texts[IptcText::Caption],
        "A caption on\ntwo lines");
    // Here the third column had to name the catalog, so it is not used as the comment as well.
    EXPECT_EQ(file.catalogs[2].text(CatalogField::Name), "Müll");
    EXPECT_EQ(file.catalogs[2].tree(), QStringList("c.txt 7"));
    EXPECT_TRUE(file.catalogs[2].field("c.txt", ItemField::Comment).isEmpty());

    // This removes the line end and eight tabs, so the last record has too few of its 15 fields.
    // The catalogs read before it must survive.
    file.write(QByteArray(cumulusExport).chopped(10)); // in the middle of the last record
    EXPECT_EQ(file.read(readCumulus).kind, ImportOutcome::Trouble);
    EXPECT_EQ(file.catalogs.size(), 3u);
}

TEST(Portfolio, ColumnsAreRecognizedInThreeLanguages)
{
    TestDatabase database;
    database.open();
    ForeignFile file("export.txt", portfolioExport);
    const Installed<ChosenFolder> chosen(file.folder());
    QDir(file.folder()).mkpath("00/00/01/23");
    // Thumbnails are found by the object ID in two layouts. For 12345 the ID is padded to
    // 0000012345, and its first eight digits give the folders 00/00/01/23. Each file contains its
    // own path, so the comparison below tells which one was read.
    for (const char *thumbnail : {"00/00/01/23/p0000012345.jpg", "12346.jpg"}) {
        QFile jpeg(file.folder() + '/' + thumbnail);
        ASSERT_TRUE(jpeg.open(QFile::WriteOnly));
        jpeg.write(thumbnail);
    }
    EXPECT_EQ(file.read(readPortfolio).kind, ImportOutcome::Imported);
    ASSERT_EQ(file.catalogs.size(), 2u);

    const ForeignCatalog &disk = file.catalogs[0];
    const QString photo = "Photos/2001/a.jpg";
    EXPECT_EQ(disk.text(CatalogField::Name), "Disk");
    EXPECT_EQ(disk.text(CatalogField::Comment), "Import from Extensis Portfolio");
    // Sizes are given in kilobytes of 1024 bytes: 2048 × 1024 = 2097152.
    EXPECT_EQ(disk.tree(), QStringList({"Photos/ 2097152", "Photos/2001/ 2097152", photo + " 2097152"}));
    EXPECT_EQ(disk.record(photo).modified, makeTamblorFullDateTime(2005, 3, 7, 12, 0, 0));
    EXPECT_EQ(disk.thumbnail(photo), "00/00/01/23/p0000012345.jpg");
    const auto iptc = iptcFullData::decode(disk.field(photo, ItemField::Iptc));
    ASSERT_TRUE(iptc);
    // The separator 0x1D between keywords becomes a carriage return. Of the two descriptions, the
    // long one is preferred for the caption.
    EXPECT_EQ(iptc->texts[IptcText::Keywords], "Sea\rSand");
    EXPECT_EQ(iptc->texts[IptcText::Caption], "Long");
    EXPECT_EQ(iptc->texts[IptcText::CopyrightNotice], "Me");
    EXPECT_EQ(exifDataRecord::decode(disk.field(photo, ItemField::Exif))->exifFNumber, makeRational(28, 10));
    EXPECT_EQ(tmMediaInfo::decode(disk.field(photo, ItemField::MediaInfo)),
        (tmMediaInfo{MediaType::Jpeg, 8, 1600 << 16 | 1200, 300 << 16 | 300}));

    EXPECT_EQ(file.catalogs[1].text(CatalogField::Name), "Other"); // from the path
    EXPECT_EQ(file.catalogs[1].tree(), QStringList("b.jpg 1024"));
    EXPECT_EQ(file.catalogs[1].thumbnail("b.jpg"), "12346.jpg");

    // Without a folder the import still succeeds, only without thumbnails to draw on. The two
    // messages are one for each of the two reads so far.
    chosen->path.clear();
    EXPECT_EQ(file.read(readPortfolio).kind, ImportOutcome::Imported);
    EXPECT_EQ(file.catalogs.size(), 2u);
    EXPECT_EQ(chosen->messages.size(), 2);
    file.write("Name\tSize\na\t1\n");
    const ImportOutcome outcome = file.read(readPortfolio);
    EXPECT_EQ(outcome.kind, ImportOutcome::OtherFormat);
    EXPECT_EQ(outcome.message, "Portfolio Importer Error: No field 'Filename' found");
    EXPECT_EQ(chosen->messages.size(), 2); // asks only about files of this format
}

// Only the name tells the type, and a name without an extension is taken for a JPEG. For the
// video, neither the 8 bits nor the resolution of 72 is carried over.
TEST(Portfolio, NamesTellWhichFilesAreVideosAndRawPhotos)
{
    ForeignFile file("export.txt",
        "Filename\tPath\tWidth\tHeight\tVertical Resolution\n"
        "a.NEF\tD:\t6000\t4000\t300\nfilm.mov\tD:\t720\t576\t72\nscan 1\tD:\t6000\t4000\t300\n");
    EXPECT_EQ(file.read(readPortfolio).kind, ImportOutcome::Imported);
    const std::pair<const char *, tmMediaInfo> cases[] = {
        {"a.NEF", {MediaType::CameraRaw, 8, 6000 << 16 | 4000, 300 << 16 | 300}},
        {"film.mov", {MediaType::QuickTime, 0, 720 << 16 | 576}}, // without a duration or frame rate
        {"scan 1", {MediaType::Jpeg, 8, 6000 << 16 | 4000, 300 << 16 | 300}},
    };
    for (const auto &[name, info] : cases)
        EXPECT_EQ(tmMediaInfo::decode(file.catalogs.at(0).field(name, ItemField::MediaInfo)), info) << name;
}

// The location splits into the volume, Disk, and the path below it with colons, Work:Letters. Only
// the first catalog starts below its volume, so only that one is flagged as a folder catalog.
TEST(FileFinder, EveryCatalogLineStartsACatalog)
{
    ForeignFile file("export.txt", fileFinderExport);
    EXPECT_EQ(file.read(readFileFinder).kind, ImportOutcome::Imported);
    ASSERT_EQ(file.catalogs.size(), 2u);

    const ForeignCatalog &folder = file.catalogs[0];
    EXPECT_EQ(folder.text(CatalogField::Name), "Müll");
    EXPECT_EQ(folder.text(CatalogField::Comment), "Mine");
    EXPECT_EQ(folder.text(CatalogField::VolumeName), "Disk");
    EXPECT_EQ(folder.text(CatalogField::FolderPath), "Work:Letters");
    EXPECT_TRUE(folder.catalog.block.mMoreFlags & CatalogFlag::FolderCatalog);
    // Only files count: 30 + 2. Adding the 30 that is listed for each folder as well would count
    // the same bytes again.
    EXPECT_EQ(folder.catalog.block.mSizeOfVolume, 32u);
    // Letters is the catalog itself and not an item. The file outside it is not lost but put at
    // the top with its folder.
    EXPECT_EQ(folder.tree(), QStringList({"Old/ 30", "Old/to Ann 30", "elsewhere/ 2", "elsewhere/lost 2"}));
    EXPECT_EQ(folder.record("Old/to Ann").created, makeTamblorFullDateTime(2005, 3, 7, 12, 0, 0));
    EXPECT_EQ(folder.record("Old/to Ann").modified, makeTamblorFullDateTime(2005, 3, 7, 13, 0, 0));
    EXPECT_TRUE(folder.record("Old/to Ann").flags & ItemFlag::HasComment);

    const ForeignCatalog &whole = file.catalogs[1];
    EXPECT_EQ(whole.text(CatalogField::Comment), "Imported from FileFinder");
    EXPECT_EQ(whole.text(CatalogField::VolumeName), "Whole");
    EXPECT_FALSE(whole.catalog.block.mMoreFlags & CatalogFlag::FolderCatalog);
    // The kind Logic X Project makes the item a folder although nothing is listed within it.
    EXPECT_EQ(whole.tree(), QStringList("song/ 9"));

    // No line "Catalog:" precedes this list, so the catalog takes the name of the file.
    file.write("Location: /Volumes/Disk/Work\nName\tLocation\tSize\tKind\tDate Created\tDate Modified\n"
               "Work\t/Volumes/Disk/Work\t\tFolder\t\t\na\t/Volumes/Disk/Work/a\t1\tText\t\t\n");
    file.read(readFileFinder);
    EXPECT_EQ(file.catalogs.at(0).text(CatalogField::Name), "export");
    EXPECT_EQ(file.catalogs.at(0).tree(), QStringList("a 1"));
}

TEST(DiskCatalogMaker, EveryVolumeBecomesACatalog)
{
    ForeignFile file("export.txt", diskCatalogMakerExport);
    EXPECT_EQ(file.read(readDiskCatalogMaker).kind, ImportOutcome::Imported);
    ASSERT_EQ(file.catalogs.size(), 2u);

    const ForeignCatalog &a = file.catalogs[0];
    EXPECT_EQ(a.text(CatalogField::Name), "A");
    EXPECT_EQ(a.text(CatalogField::VolumeName), "A");
    EXPECT_EQ(a.text(CatalogField::Comment), "Imported from DiskCatalogMaker");
    // 1.234.567 has German thousands separators, and 1,2 MB means 1.2 million bytes. Photos keeps
    // its listed size, although its files add up to 2,434,567.
    EXPECT_EQ(a.tree(), QStringList({"Photos/ 1234567", "Photos/a.jpg 1234567", "Photos/two parts 1200000"}));
    EXPECT_EQ(a.record("Photos/a.jpg").modified, makeTamblorFullDateTime(2005, 3, 7, 0, 0, 0));
    EXPECT_EQ(a.field("Photos/a.jpg", ItemField::Comment), "Nice");

    const ForeignCatalog &b = file.catalogs[1];
    EXPECT_EQ(b.text(CatalogField::Comment), "Import from DiskCatalogMaker"); // the last one's
    EXPECT_EQ(b.text(CatalogField::VolumeName), "B");
    // All paths on B begin with Work:Letters, so this becomes the path of the catalog and its
    // items start below it.
    EXPECT_EQ(b.text(CatalogField::FolderPath), "Work:Letters");
    EXPECT_EQ(b.tree(), QStringList({"b.txt 5", "C/ 6", "C/c.txt 6"}));

    // The first row for a disk may follow files of that disk and joins their catalog, so a and b
    // stay together. A second row for the same disk begins another catalog.
    file.write("Name\tPath\tKind\na\tUntitled\tText\nUntitled\tUntitled:\tDisk\nb\tUntitled\tText\n"
               "Other\tOther:\tDisk\nc\tOther\tText\nUntitled\tUntitled:\tDisk\nb\tUntitled\tText\n");
    EXPECT_EQ(file.read(readDiskCatalogMaker).kind, ImportOutcome::Imported);
    ASSERT_EQ(file.catalogs.size(), 3u); // two disks have the same name
    EXPECT_EQ(file.catalogs[0].tree(), QStringList({"a 0", "b 0"}));
    EXPECT_EQ(file.catalogs[2].text(CatalogField::Name), "Untitled");
    EXPECT_EQ(file.catalogs[2].tree(), QStringList("b 0"));

    file.write("Name\tSize\tKind\nDisk\t9\tDisk\nDisk:a.txt\t1\tText\n");
    EXPECT_EQ(file.read(readDiskCatalogMaker).kind, ImportOutcome::Imported); // only the disk has no path
    file.write("Name\tSize\nDisk:a.txt\t1\nDisk:Photos\t\n");
    EXPECT_EQ(file.read(readDiskCatalogMaker).kind, ImportOutcome::Imported); // the first field has the path
    // Without a column for the kind, both entries are listed as folders, whatever their names look
    // like.
    EXPECT_EQ(file.catalogs.at(0).tree(), QStringList({"a.txt/ 1", "Photos/ 0"}));
    file.write("Name\tSize\nno path\t1\n");
    EXPECT_EQ(file.read(readDiskCatalogMaker).message, "DiskCatalogMaker Importer Error: We need a Path!");
    // These paths are separated by slashes. They must be refused as another format, since this
    // reader expects colons.
    for (const char *list : {"Name\tPath\na.txt\t/home/anna/a.txt\n",
             "Name\tPath\na.txt\tDisk/Letters/a.txt\n", "Path\tSize\nLetters/a.txt\t1\n"}) {
        file.write(list); // as Tavrolind and many other programs write them
        EXPECT_EQ(file.read(readDiskCatalogMaker).kind, ImportOutcome::OtherFormat);
    }
}

// This happens if people sort the list by name before they export it.
TEST(TextExports, FoldersMayFollowTheirContents)
{
    // Both lists describe the same tree in different columns, so one set of results fits both.
    // Folders are first known from the paths of files, and their own rows come later.
    const struct {
        ReadForeignFile read;
        QByteArray list;
    } cases[] = {
        {readFileFinder,
            "Catalog: Disk\nLocation: /Volumes/Disk/Work\n"
            "Name\tLocation\tSize\tKind\tDate Created\tDate Modified\n"
            "a.txt\t/Volumes/Disk/Work/Letters/Old/a.txt\t1,234,567\tText\t\t\n"
            "b.txt\t/Volumes/Disk/Work/b.txt\t1\tText\t\t\n"
            "Letters\t/Volumes/Disk/Work/Letters\t\tFolder\t\t2005-03-07 12:00:00\n"
            "Old\t/Volumes/Disk/Work/Letters/Old\t\tFolder\t\t\n"
            "Work\t/Volumes/Disk/Work\t\tFolder\t\t\n"},
        {readDiskCatalogMaker,
            "Name\tPath\tSize\tKind\tDate Modified\n"
            "a.txt\tDisk:Work:Letters:Old\t1,234,567\tText\t\n"
            "b.txt\tDisk:Work\t1\tText\t\n"
            "Letters\tDisk:Work\t\tFolder\t2005-03-07 12:00:00\n"
            "Old\tDisk:Work:Letters\t\tFolder\t\n"},
    };
    for (const auto &test : cases) {
        ForeignFile file("export.txt", test.list);
        EXPECT_EQ(file.read(test.read).kind, ImportOutcome::Imported);
        ASSERT_EQ(file.catalogs.size(), 1u);
        const ForeignCatalog &work = file.catalogs[0];
        EXPECT_EQ(work.tree(),
            QStringList(
                {"Letters/ 1234567", "Letters/Old/ 1234567", "Letters/Old/a.txt 1234567", "b.txt 1"}));
        // The row for Letters comes after its contents and must add the date to the folder that
        // exists by then, not create a second one.
        EXPECT_EQ(work.record("Letters/").modified, makeTamblorFullDateTime(2005, 3, 7, 12, 0, 0));
        EXPECT_EQ(work.text(CatalogField::FolderPath), "Work");
        // 1,234,567 + 1, with the commas read as thousands separators and no folder counted.
        EXPECT_EQ(work.catalog.block.mSizeOfVolume, 1'234'568u);
    }
}

// 03/07/05 may be March 7 or July 3. The second row settles it, as 27 can only be a day: 03/27/05
// puts the month first, 27/03/05 the day. The ambiguous date stands in front, so its order can be
// settled only after a later row has been read.
TEST(TextExports, OneUnambiguousDateDecidesTheOrderForItsList)
{
    const struct {
        ReadForeignFile read;
        const char *list; // with placeholders for two dates
    } cases[] = {
        {readAdc,
            "<DOC_Index><File_Info><Disk_Name>D</Disk_Name><File_Name>a</File_Name><File_Date>%1</File_Date>"
            "</File_Info><File_Info><File_Name>b</File_Name><File_Date>%2</File_Date></File_Info></"
            "DOC_Index>"},
        {readPortfolio, "Filename\tPath\tModified\na\tD:\t%1\nb\tD:\t%2\n"},
        {readDiskCatalogMaker, "Name\tPath\tDate Modified\tKind\na\tD:\t%1\tText\nb\tD:\t%2\tText\n"},
        {readFileFinder,
            "Name\tLocation\tSize\tKind\tDate Created\tDate Modified\n"
            "a\t/a\t1\tText\t\t%1\nb\t/b\t1\tText\t\t%2\n"},
        {readMediaCatalog, "Filename,Full path,Modification Date\na,/Volumes/D/a,%1\nb,/Volumes/D/b,%2\n"},
        {readPreRollPost,
            "Drive Name\nD\n\nFile Name,Full Path,File Size,Is Directory,Modification Date\n"
            "a,/a,1,NO,%1\nb,/b,1,NO,%2\n"},
    };
    for (const auto &[read, list] : cases) {
        for (const auto &[certain, month, day] :
            {std::tuple("03/27/05", 3, 7), std::tuple("27/03/05", 7, 3)}) {
            ForeignFile file("list.txt", QString(list).arg("03/07/05 2:05 PM", certain).toUtf8());
            file.read(read);
            ASSERT_EQ(file.catalogs.size(), 1u) << list;
            EXPECT_EQ(
                file.catalogs[0].record("a").modified, makeTamblorFullDateTime(2005, month, day, 14, 5, 0))
                << list << certain;
            EXPECT_EQ(file.catalogs[0].record("b").modified, makeTamblorFullDateTime(2005, 3, 27, 0, 0, 0))
                << list << certain;
        }
    }
}

// The file has no name for the disk, so the catalog is called after the file. Folders exist only
// as parts of paths, and the drive C: is not listed.
TEST(SuperCat, FoldersComeFromThePaths)
{
    ForeignFile file("My disk.idx", superCatExport);
    EXPECT_EQ(file.read(readSuperCat).kind, ImportOutcome::Imported);
    ASSERT_EQ(file.catalogs.size(), 1u);
    const ForeignCatalog &disk = file.catalogs[0];
    EXPECT_EQ(disk.text(CatalogField::Name), "My disk");
    EXPECT_EQ(disk.text(CatalogField::Comment), "Import from Supercat (Windows)");
    EXPECT_EQ(disk.text(CatalogField::OwnSerialNumber), "AB-12");
    EXPECT_EQ(disk.catalog.block.mSizeOfVolume, 1'500'000'000u);
    // 123456 + 10. The third file breaks off after its size and is expected with 0 bytes, so its 4
    // are missing here.
    EXPECT_EQ(disk.catalog.block.mRealContentSize, 123'466u);
    EXPECT_EQ(disk.tree(),
        QStringList({"Photos/ 123456", "Photos/2005/ 123456", "Photos/2005/img.jpg 123456", "readme.txt 10",
            "Photos/2005/Müll.jpg 0"}));
    // The list gives days without times, and noon is expected for them.
    EXPECT_EQ(disk.record("Photos/2005/img.jpg").modified, makeTamblorFullDateTime(2005, 3, 7, 12, 0, 0));

    // The same values may also stand inside the angle brackets.
    file.write("<Serial AB-12>\r\n<Totalspace 1,5 GB>\r\nC:\\a\r\n");
    file.read(readSuperCat);
    EXPECT_EQ(file.catalogs.at(0).text(CatalogField::OwnSerialNumber), "AB-12");
    EXPECT_EQ(file.catalogs.at(0).catalog.block.mSizeOfVolume, 1'500'000'000u);
}

// Each file gets the name that the reader under test would expect, with the content of another
// format. The extension therefore cannot decide, only the content can. Refused files must leave no
// catalog.
TEST(TextExports, EachFormatAcceptsOnlyItsOwnFiles)
{
    for (const auto &own : formats) {
        for (const auto &other : formats) {
            ForeignFile file(own.name, other.sound);
            const ImportOutcome outcome = file.read(own.read);
            const bool isOwn = own.read == other.read;
            EXPECT_EQ(outcome.kind, isOwn ? ImportOutcome::Imported : ImportOutcome::OtherFormat)
                << own.sound.first(20).data() << " reads " << other.sound.first(20).data();
            EXPECT_EQ(file.catalogs.empty(), !isOwn);
        }
    }
}

// A million tabs would make 1,000,001 empty fields. The number kept for a line has to be limited,
// and the rest of that line must be passed over so that the next one is read correctly.
TEST(TextExports, ALineOfTabsTakesLittleMemory)
{
    const ForeignFile file("a.txt", QByteArray(1'000'000, '\t') + "\na\tb");
    UnseenProgress progress;
    TabbedText lines(file.path(), progress);
    ASSERT_TRUE(lines.next());
    EXPECT_LE(lines.size(), 10'000);
    ASSERT_TRUE(lines.next());
    EXPECT_EQ(lines.fields(), QStringList({"a", "b"}));
}

// A stop is not trouble: the outcome stays Imported and the items read so far are kept. A count
// below 1000 proves that the reader did not go through all the appended rows.
TEST(TextExports, StoppingKeepsWhatWasRead)
{
    for (const auto &format : formats) {
        ForeignFile file(format.name, format.sound + format.furtherFile.repeated(1000));
        StoppedProgress stopped(1);
        EXPECT_EQ(file.read(format.read, stopped).kind, ImportOutcome::Imported);
        quint64 count = 0;
        for (const ForeignCatalog &catalog : file.catalogs)
            count += catalog.catalog.data.count();
        EXPECT_GT(count, 0u);
        EXPECT_LT(count, 1000u);
    }
}

// Outcomes are not compared, as a shortened or damaged file may still be valid. What matters is
// that each read returns and does not make up items.
TEST(TextExports, TruncatedAndDamagedFilesHaveAnEnd)
{
    for (const auto &format : formats) {
        ForeignFile file(format.name);
        // Steps of 7 bytes cut at many different places, also within fields and multi-byte
        // characters, and begin with an empty file.
        for (qsizetype size = 0; size < format.sound.size(); size += 7) {
            file.write(format.sound.first(size));
            file.read(format.read);
        }
        Fuzzer fuzzer;
        while (fuzzer.goesOn()) {
            file.write(fuzzer.damaged(format.sound).toByteArray());
            file.read(format.read);
            // Each item needs more than one byte of text, so a count near the size of the sample
            // would mean that items are repeated or invented.
            for (const ForeignCatalog &catalog : file.catalogs)
                EXPECT_LT(catalog.catalog.data.count(), quint64(format.sound.size()));
        }
    }
}
