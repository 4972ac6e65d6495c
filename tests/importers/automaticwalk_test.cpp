/*
 * Writes small sample files for the import formats and checks that VXImportManager picks the right
 * reader by itself. The first test goes from format to format, finds the sample by title, imports
 * it once with the format given and once without, and expects the same catalog. The others cover
 * files that fit no format and tape indexes that are truncated, out of order or older than the
 * catalog they would replace. Results are read from CatalogList and from the alerts that the
 * Workbench collects, after importFile() and then doPeridicalTasks() have been called.
 */
#include "catalog/library/catalogdata.h"
#include "cataloging/workbench/workbench.h"
#include "core/feedback/modalprogress.h"
#include "core/files/fileengine.h"
#include "importers/foreignfile.h"
#include "importers/importers.texts.h"
#include "importers/importmanager.h"
#include "importers/macdatabases.h"
#include "importers/sqlitelibraries.h"
#include "platform/files/attributes.h"
#include "support/chosenfolder.h"

#include <QTemporaryDir>
#include <sqlite3.h>

// An opened or dropped file of each format must reach its own reader, and all others must ignore it. The
// readers' own tests check the details.
namespace {
// One file that its format must accept. The title ties it to the ImportFormat with the same title,
// so a new format needs an entry in samples unless people choose folders for it.
struct ForeignSample {
    TextID title; // of its format
    QString name;
    QByteArray content; // for an SQLite database, the SQL that creates it
    QByteArray typeAndCreator = {};
    bool isSql = false;
};

// Must be defined above samples, which copies it: variables of one file are initialised in the
// order of their definition. Item 1 is the disk and item 2 lies in it.
const QByteArray diskLibrary = QByteArray(diskLibraryTables) + R"(
insert into ZSTORAGEITEM (Z_PK, ZNAME) values (1, 'Disk');
insert into ZSTORAGEITEM (Z_PK, ZPARTOFCATALOG, ZPARENT, ZISCONTAINER, ZNAME) values (2, 1, 1, 0, 'a');
)";
const QByteArray winCatalog = QByteArray(winCatalogTables) + R"(
insert into w3_volumes values (1);
insert into w3_items values (1, 'Disk', '', 100), (2, 'a', '', 1);
insert into w3_decent values (2, 1);
)";

QByteArray pellimor()
{
    // The first record stays blank and the file is in the second, so its name is written at 2192 +
    // 60 + 8 = 2260 of 2312 bytes.
    constexpr qsizetype headerSize = 2192, recordSize = 60;
    return MacBytes(headerSize + 2 * recordSize)
        .u32(0, 1)
        .text(12, "Disk")
        .text(44, "Disk")
        .text(76, "Disk")
        .u16(128, 1)
        .text(headerSize + recordSize + 8, "a");
}

QByteArray neometricFile()
{
    NeometricTrees trees(1);
    trees.beginFolder("top", 1);
    trees.file("a", 1);
    trees.endFolder();
    return trees.result({"Disk"}, {"/Volumes/Disk"}, {""});
}

// Many contain a line that another format looks for.
const ForeignSample samples[] = {
    {Text::ReadingPellimorCatalog, "old disk", pellimor(), "CTLGKVCD"},
    {Text::ReadingCumulus, "a.cre",
        "Exported from Cumulus\n%Fieldnames\nx\n%FieldUIDs\n{af4b2e6a-5f6a-11d2-8f20-0000c0e166dc}\t"
        "{AF4B2E69-5F6A-11D2-8F20-0000C0E166DC}\n%Data\nDisk\ta.jpg\n"},
    {Text::ReadingPortfolio, "a.txt",
        "Dateiname\tVerzeichnispfad\tLaufwerk\tDateigröße\na\tDisk:b:\tDisk\t1\n"},
    {Text::ReadingIView, "a.xml",
        "<CatalogType><Catalog pathType=\"DOS\"/><MediaItemList><MediaItem><AssetProperties>"
        "<Filepath>b:\\a</Filepath><Filename>a</Filename></AssetProperties></MediaItem></MediaItemList>"
        "</CatalogType>"},
    {Text::ReadingYoyotta, "a.csv", "Name,Path,Size,Media\na.mov,/Volumes/Disk/Day,1 KB,Tape\n"},
    {Text::ReadingPreRollPost, "a.csv",
        "Drive Name\nDisk\n\nFile Name,Full Path,File Size,Is Directory\na.mov,/Day/a.mov,5,NO\n"},
    {Text::ReadingStorageDna, "a.CSV", "filename,size,tapeserial\n/Volumes/Raid/a.mov,10,T1\n"},
    {Text::ReadingLtfs, "a.xml",
        "<?xml version=\"1.0\"?>\n<ltfsindex><directory><name/><contents><file><name>a</name></file>"
        "</contents></directory></ltfsindex>"},
    {Text::ReadingBru, "a.txt", "label = T\nVL: f|x|2048|   /Volumes/Disk/a.mov\n"},
    {Text::ReadingCacheA, "a.xml", "<File>\n<filename>a</>\n<dirname>/b</>\n</File>\n"},
    {Text::ReadingProMax, "a.schema",
        "<ltfsindex>\n<file>\n<name>a</name>\n<size>1</size>\n<directoryname>x\\y</directoryname>\n</file>\n"
        "</ltfsindex>\n"},
    {Text::ReadingDiskCatalogMaker, "a.txt", "Name\tPfad\tGröße\na\tDisk:VL:b/c\t1\n"},
    {Text::ReadingDiskTracker1, "old", diskTracker1({{"Disk", "", "", 1, fileOf1("a", 1)}})},
    {Text::ReadingDiskTracker2, "newer", diskTracker2({diskOf2("Disk", "", 1, entryOf2("a", 1))})},
    {Text::ReadingDiskLibrary, "a.disklibrary", diskLibrary, {}, true},
    {Text::ReadingCatFinder, "found",
        catFinderHeader("Disk") + catFinderRecord(0, "a", 0, catFinderTag(8, 1)), "CDFLCDMN"},
    {Text::ReadingDeliciousLibrary, "a.xml",
        "<plist><array><dict><key>type</key><string>Music</string><key>title</key><string>a</string></dict>"
        "</array></plist>"},
    {Text::ReadingIomegaFindIt, "zip", wizardHeader("Disk", wizardPlace(0)) + wizardEntry(1, "a", 0, 0, 1),
        "diskFdIt"},
    {Text::ReadingDiskWizard, "wizard", wizardHeader("Disk", wizardPlace(0)) + wizardEntry(1, "a", 0, 0, 1),
        "diskMgc?"},
    {Text::ReadingNeometricCatalog, "My disks.CATALOG", neometricFile()},
    {Text::ImportTitle, "recalled", diskRecall({recalledDisk("Disk", "Disk", 1, recalledFile("a", 0))}),
        "FCDAF1CT"},
    {Text::ReadingCatalogue, "listed", catalogueHeader("Disk") + catalogueFile("a", 1), "catdcatl"},
    {Text::ReadingFileFinder, "a.txt",
        "Catalog: Disk\nLocation: /Volumes/Disk\nLabel: none\n\n"
        "Name\tLocation\tSize\tKind\tDate Created\tDate Modified\na\t/Volumes/Disk/a\t9\tText\t\t\n"},
    {Text::ReadingMediaCatalog, "a.csv",
        "Filename,Filesize,Modification Date,Creation Date,Filekind,Full path\n"
        "a,10,,,Movie,/Volumes/Disk/x/a\n"},
    {Text::ReadingWhereIsIt, "a.xml",
        "<?xml version=\"1.0\"?>\n<REPORT>\n<ITEM ItemType=\"File\">\n<NAME>a</NAME>\n"
        "<DISK_NAME>A</DISK_NAME>\n<PATH>\\x</PATH>\n</ITEM>\n</REPORT>\n"},
    {Text::ReadingBrokenCross, "a.xml",
        "<Broken_X_Database><CD_DVD Name=\"A\" Size=\"1\"><File Name=\"y\" Size=\"5\"/></CD_DVD>"
        "</Broken_X_Database>"},
    {Text::ReadingAdc, "a.xml",
        "<DOC_Index><File_Info><Disk_Name>A</Disk_Name><File_Path>C:</File_Path><File_Name>y</File_Name>"
        "</File_Info></DOC_Index>"},
    {Text::ReadingSupercat, "a.idx", "<Serial>1\r\nC:\\Photos\\a.jpg/1/2005/3/7\r\n"},
    {Text::ReadingWinCatalog, "a.w3cat", winCatalog, {}, true},
    {Text::ReadingToast, "disc.toastcat",
        gzipped(
            "<plist><dict><key>Contents</key><array><dict><key>Name</key><string>Disc</string>"
            "<key>Contents</key><array><dict><key>Name</key><string>a</string></dict></array></dict></array>"
            "</dict></plist>")},
};

std::vector<ImportFormat> everyFormat()
{
    std::vector<ImportFormat> formats;
    for (const std::vector<ImportFormat> &group : importFormats())
        formats.insert(formats.end(), group.begin(), group.end());
    return formats;
}

// Returns nothing because ASSERT_EQ leaves the function by a plain return. Such a failure ends
// make() but not the test that called it.
void make(const ForeignSample &sample, const QString &path)
{
    if (!sample.isSql) {
        ASSERT_EQ(feSaveFile(path, sample.content), 0);
        return;
    }
    sqlite3 *database = nullptr;
    ASSERT_EQ(sqlite3_open(path.toUtf8(), &database), SQLITE_OK);
    // EXPECT instead of ASSERT, so that the database is closed even if the SQL fails.
    EXPECT_EQ(sqlite3_exec(database, sample.content, nullptr, nullptr, nullptr), SQLITE_OK);
    sqlite3_close(database);
}

// The Finder keeps type and creator in the first 8 of 32 bytes, so 24 zeros follow them. Returns
// false if the attribute could not be written, for example on a file system without attributes.
bool giveCodes(const QString &path, const QByteArray &typeAndCreator)
{
    return platform::writeAttribute(
               path.toUtf8(), "user.com.apple.FinderInfo", typeAndCreator + QByteArray(24, '\0'))
        == 0;
}

// Catalogs added since the last call: their names and all items.
QStringList newCatalogs(quint32 *last)
{
    QStringList found;
    for (const CatalogRef &catalog : CatalogList::singleton().all()) {
        // Relies on ids that grow along the list: a catalog listed behind one with a higher id
        // would be passed over, since last is raised within the loop.
        if (catalog->id() <= *last)
            continue;
        found << catalog->name() + ": " + pathsOf(catalog).join(", ");
        *last = catalog->id();
    }
    return found;
}
}

TEST(AutomaticWalk, FindsTheRightFormatForEveryFile)
{
    Workbench bench;
    const QTemporaryDir folder;
    const std::vector<ImportFormat> formats = everyFormat();
    VXImportManager manager(formats);
    const ChosenFolder noFolder({});
    quint32 last = 0;
    for (const ImportFormat &own : formats) {
        SCOPED_TRACE(own.title().toStdString());
        if (own.choice == ImportFormat::Choice::Folders) // people always choose these folders themselves
            continue;
        // A format without a sample ends the test here, and two formats with one title would share
        // the first sample.
        const auto sample = std::ranges::find(samples, own.title, &ForeignSample::title);
        ASSERT_NE(sample, std::end(samples));
        const QString path = folder.filePath(sample->name);
        make(*sample, path);
        if (!sample->typeAndCreator.isEmpty()) {
            if (!giveCodes(path, sample->typeAndCreator))
                continue; // the file system has no attributes
            // With codes, one format alone must claim the file. Samples without them may share a
            // name such as a.xml, so for these the content has to decide in the second import.
            EXPECT_EQ(std::ranges::count_if(formats, [&](auto &format) { return format.mayRead(path); }), 1);
        }
        EXPECT_TRUE(own.mayRead(path));
        // The first import names the format and shows what its reader makes of the file. The
        // second leaves the choice to the manager and must add a new catalog with the same name
        // and items.
        manager.importFile(path, 0, &own);
        // importFile() can leave work waiting, so the catalogs are looked up after this call.
        manager.doPeridicalTasks();
        const QStringList chosen = newCatalogs(&last);
        manager.importFile(path, 0);
        manager.doPeridicalTasks();
        EXPECT_FALSE(chosen.isEmpty());
        EXPECT_TRUE(chosen.filter("untitled", Qt::CaseInsensitive).isEmpty()); // at least the file has a name
        EXPECT_EQ(newCatalogs(&last), chosen);
        // The message is evaluated on failure only, so alerts[0] is not touched while the list is
        // empty.
        EXPECT_TRUE(bench.alerts.isEmpty()) << qPrintable(bench.alerts[0].message);
        bench.alerts.clear();
        // Several samples share a name, and the next one must not meet this file.
        QFile::remove(path);
    }
    EXPECT_TRUE(noFolder.messages.isEmpty()); // formats ask nothing before they recognize the file
}

TEST(AutomaticWalk, ReportsAFileOfUnknownFormatOnce)
{
    Workbench bench;
    const QTemporaryDir folder;
    VXImportManager manager(everyFormat());
    // Near misses: the feed has the file and name elements of a tape index but another root, and
    // the text has a colon and slashes as a path would. The empty file must be reported as well.
    const std::pair<QString, QByteArray> foreign[] = {
        {"a.xml", "<?xml version=\"1.0\"?>\n<recipe>\n<name>Soup</name>\n</recipe>\n"},
        {"a.csv", "Day,Hours\nMonday,8\n"},
        {"a.txt", "Dear Ann,\nthe disk is at http://example.org/a\n"},
        {"b.xml", "<?xml version=\"1.0\"?>\n<feed><file><name>a</name></file></feed>\n"},
        {"empty.xml", ""},
    };
    for (const auto &[name, content] : foreign) {
        ASSERT_EQ(feSaveFile(folder.filePath(name), content), 0);
        manager.importFile(folder.filePath(name), 0);
        manager.doPeridicalTasks();
        EXPECT_EQ(bench.alerts.size(), 1) << qPrintable(name);
        EXPECT_TRUE(CatalogList::singleton().all().isEmpty()) << qPrintable(name);
        bench.alerts.clear();
    }
}

TEST(AutomaticWalk, ATruncatedIndexKeepsTheOldCatalogOfItsTape)
{
    Workbench bench;
    const QTemporaryDir folder;
    const QString path = folder.filePath("tape.schema");
    VXImportManager manager(everyFormat());
    const auto import = [&](const QByteArray &index) {
        EXPECT_EQ(feSaveFile(path, index), 0);
        manager.importFile(path, 0);
        manager.doPeridicalTasks();
    };
    // Cutting before the name of b leaves file a, an opened second file and no closing tags for
    // what surrounds them. The volumeuuid stays, which ties the remains to the catalog of the
    // first import.
    const QByteArray index =
        "<?xml version=\"1.0\"?>\n<ltfsindex><volumeuuid>0815-4711</volumeuuid><directory><contents>"
        "<file><name>a</name></file><file><name>b</name></file></contents></directory></ltfsindex>";
    import(index);
    import(index.first(index.indexOf("<name>b")));
    ASSERT_EQ(CatalogList::singleton().all().size(), 1);
    EXPECT_EQ(pathsOf(CatalogList::singleton().all().front()), QStringList({"a", "b"}));
    ASSERT_EQ(bench.alerts.size(), 1);
    EXPECT_TRUE(bench.alerts[0].message.contains("'tape' was not changed"))
        << qPrintable(bench.alerts[0].message);
}

TEST(AutomaticWalk, TheNewestCompleteIndexWinsAndPeopleHearOfTheTruncatedOne)
{
    // Both orders must end alike: 9 is the newest but truncated, 8 is the newest complete one and
    // 7 is older. The result may not depend on which was opened first.
    for (const QStringList &opened : {QStringList{"7", "8", "9"}, QStringList{"9", "8", "7"}}) {
        Workbench bench;
        const QTemporaryDir folder;
        VXImportManager manager(everyFormat());
        for (const QString &generation : opened) {
            const QByteArray number = generation.toLatin1();
            const QByteArray index = "<?xml version=\"1.0\"?>\n<ltfsindex><volumeuuid>0815-4711</volumeuuid>"
                                     "<generationnumber>"
                + number + "</generationnumber><directory><contents><file><name>" + number
                + "</name></file><file><name>b</name></file></contents></directory></ltfsindex>";
            const QString path = folder.filePath(generation + ".schema");
            ASSERT_EQ(feSaveFile(path, generation == "9" ? index.first(index.indexOf("<name>b")) : index), 0);
            // The three indexes are handed over before doPeridicalTasks() runs, so the manager has
            // them together when it decides.
            manager.importFile(path, 0);
        }
        while (!manager.isIdle())
            manager.doPeridicalTasks();
        ASSERT_EQ(CatalogList::singleton().all().size(), 1);
        EXPECT_EQ(pathsOf(CatalogList::singleton().all().front()), QStringList({"8", "b"}));
        ASSERT_EQ(bench.alerts.size(), 1);
        EXPECT_TRUE(bench.alerts[0].message.contains("'8' was not changed"))
            << qPrintable(bench.alerts[0].message);
    }
}

TEST(AutomaticWalk, TheNewestIndexOfATapeWinsAndAnOlderOneAsks)
{
    Workbench bench;
    const QTemporaryDir folder;
    VXImportManager manager(everyFormat());
    // Each index lists one more file than the one before. Returns how many the catalog has.
    const auto filesAfter = [&](const std::vector<int> &indexes) {
        // The number of files equals the generation, so the returned size tells which index won.
        // The name a repeats, so equal names must not be merged.
        for (const int generation : indexes) {
            const QString path = folder.filePath(QString("%1.schema").arg(generation));
            EXPECT_EQ(
                feSaveFile(path,
                    "<?xml version=\"1.0\"?>\n<ltfsindex><volumeuuid>0815-4711</volumeuuid><generationnumber>"
                        + QByteArray::number(generation) + "</generationnumber><directory><contents>"
                        + QByteArray("<file><name>a</name></file>").repeated(generation)
                        + "</contents></directory></ltfsindex>"),
                0);
            manager.importFile(path, 0);
        }
        while (!manager.isIdle())
            manager.doPeridicalTasks();
        EXPECT_EQ(CatalogList::singleton().all().size(), 1);
        return pathsOf(CatalogList::singleton().all().front()).size();
    };
    // Generations compare as numbers: as text, 9 would beat 11. Indexes handed over together are
    // settled without a question.
    EXPECT_EQ(filesAfter({1, 10, 11, 2, 9}), 11);
    // A catalog with a comment of its own must still take the newer index 12 without asking.
    EXPECT_EQ(dbSetCatalogComment(CatalogList::singleton().all().front()->id(), "Weddings"), 0);
    EXPECT_EQ(filesAfter({12}), 12);
    EXPECT_TRUE(bench.alerts.isEmpty());
    // Index 3 is older than 12, so there is an alert, which the Workbench answers with Keep
    // existing, and 12 files stay.
    bench.answer = AlertAnswer::FirstButton;
    EXPECT_EQ(filesAfter({3}), 12);
    ASSERT_EQ(bench.alerts.size(), 1);
    EXPECT_EQ(bench.alerts[0].buttons, QStringList({"Keep existing", "Replace"}));
    bench.answer = AlertAnswer::SecondButton;
    // Of 4 and 3 the newer one wins: Replace leaves 4 files, with a single question for both.
    EXPECT_EQ(filesAfter({4, 3}), 4);
    // 5 is newer than the 4 now in place, so the number of alerts stays at 2.
    EXPECT_EQ(filesAfter({5}), 5);
    EXPECT_EQ(bench.alerts.size(), 2);
}
