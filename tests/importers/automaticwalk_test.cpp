#include "cataloging/workbench/workbench.h"
#include "core/feedback/modalprogress.h"
#include "core/files/fileengine.h"
#include "importers/fileimport.h"
#include "importers/importers.texts.h"
#include "importers/importmanager.h"
#include "importers/macdatabases.h"
#include "platform/attributes.h"

#include <QTemporaryDir>
#include <sqlite3.h>

// A file of each format that is opened or dropped reaches its own reader, and all others stay silent. What
// the readers make of it in detail is the business of their own tests.
namespace {
struct ForeignSample {
    TextID format;
    QString name;
    QByteArray content;
    QByteArray typeAndCreator = {};
    QByteArray sql = {}; // makes the file
};

const ForeignSample samples[] = {
    {Text::CumulusFormat, "a.cre",
        "Exported from Cumulus\n%Fieldnames\nx\n%FieldUIDs\n{af4b2e6a-5f6a-11d2-8f20-0000c0e166dc}\t"
        "{AF4B2E69-5F6A-11D2-8F20-0000C0E166DC}\n%Data\nDisk\ta.jpg\n"},
    {Text::PortfolioFormat, "a.txt", "Filename\tDirectory Path\tVolume\na.jpg\tDisk:Photos:\tDisk\n"},
    {Text::YoyottaFormat, "a.csv", "Name,Path,Size,Media\na.mov,/Volumes/Disk/Day,1 KB,Tape\n"},
    {Text::PreRollPostFormat, "a.csv",
        "Drive Name\nDisk\n\nFile Name,Full Path,File Size,Is Directory\n"
        "a.mov,/Day/a.mov,5,NO\n"},
    {Text::StorageDnaFormat, "a.csv",
        "filename,size,write time into archive,tapeserial,last modified time,checksum\n"
        "/Volumes/Raid/a.mov,10,0,T1,1120392300,cc\n"},
    {Text::MediaCatalogFormat, "a.csv",
        "Filename,Filesize,Modification Date,Creation Date,Filekind,Full path\n"
        "a,10,,,Movie,/Volumes/Disk/x/a\n"},
    {Text::LtfsFormat, "a.schema",
        "<?xml version=\"1.0\"?>\n<ltfsindex>\n<directory><name>Tape</name><contents>\n"
        "<file><name>a</name><length>1</length></file>\n</contents></directory>\n</ltfsindex>\n"},
    {Text::ProMaxFormat, "a.xml",
        "<ltfsindex>\n<file>\n<name>a</name>\n<size>1</size>\n<directoryname>x\\y</directoryname>\n</file>\n"
        "</ltfsindex>\n"},
    {Text::CacheAFormat, "a.xml",
        "<Catalog>\n<TOC>\n<vol_name>Reel</>\n</TOC>\n<File>\n<filename>a</>\n<dirname>/</>\n</File>\n"
        "</Catalog>\n"},
    {Text::BruFormat, "a.txt", "VL: f|x|2048|   /Volumes/Disk/a.mov\n"},
    {Text::DiskCatalogMakerFormat, "a.txt", "Name\tPath\tSize\tKind\na.jpg\tDisk:Photos\t5\tJPEG\n"},
    {Text::FileFinderFormat, "a.txt",
        "Catalog: Disk\nLocation: /Volumes/Disk\n\nName\tLocation\tSize\tKind\tDate Created\tDate Modified\n"
        "a\t/Volumes/Disk/a\t9\tText\t\t\n"},
    {Text::SupercatFormat, "a.idx", "<Serial>1\r\nC:\\Photos\\a.jpg/1/2005/3/7\r\n"},
    {Text::IViewFormat, "a.xml",
        "<CatalogType><Catalog pathType=\"Posix\"/><MediaItemList><MediaItem><AssetProperties>"
        "<Filepath>file:///Volumes/A/x/p.jpg</Filepath><Filename>p.jpg</Filename></AssetProperties></"
        "MediaItem>"
        "</MediaItemList></CatalogType>"},
    {Text::DeliciousLibraryFormat, "a.xml",
        "<plist><array><dict><key>type</key><string>Music</string><key>title</key><string>a</string></dict>"
        "</array></plist>"},
    {Text::WhereIsItFormat, "a.xml",
        "<ITEM ItemType=\"Disk\">\n<NAME>A</NAME>\n</ITEM>\n<ITEM ItemType=\"File\">\n<NAME>a</NAME>\n"
        "<DISK_NAME>A</DISK_NAME>\n<PATH>\\x</PATH>\n</ITEM>\n"},
    {Text::BrokenCrossFormat, "a.xml",
        "<Broken_X_Database><CD_DVD Name=\"A\" Size=\"1\"><File Name=\"y\" Size=\"5\"/></CD_DVD>"
        "</Broken_X_Database>"},
    {Text::AdcFormat, "a.xml",
        "<DOC_Index><File_Info><Disk_Name>A</Disk_Name><File_Path>C:</File_Path><File_Name>y</File_Name>"
        "</File_Info></DOC_Index>"},
    {Text::DiskTracker1Format, "old", diskTracker1({{"Disk", "", "", 1, fileOf1("a", 1)}})},
    {Text::DiskTracker2Format, "newer", diskTracker2({diskOf2("Disk", "", 1, entryOf2("a", 1))})},
    {Text::CatFinderFormat, "found", catFinderHeader("Disk") + catFinderRecord(0, "a", 0, catFinderTag(8, 1)),
        "CDFLCDMN"},
    {Text::DiskRecallFormat, "recalled", diskRecall({recalledDisk("Disk", "Disk", 1, recalledFile("a", 0))}),
        "FCDAF1CT"},
    {Text::CatalogueFormat, "listed", catalogueHeader("Disk") + catalogueFile("a", 1), "catdcatl"},
    {Text::DiskWizardFormat, "wizard", wizardHeader("Disk", wizardPlace(0)) + wizardEntry(1, "a", 0, 0, 1),
        "diskMgc?"},
};

std::vector<ImportFormat> everyFormat()
{
    std::vector<ImportFormat> formats;
    for (const std::vector<ImportFormat> &group : importFormats())
        formats.insert(formats.end(), group.begin(), group.end());
    return formats;
}

void make(const ForeignSample &sample, const QString &path)
{
    if (sample.sql.isEmpty()) {
        ASSERT_EQ(feSaveFile(path, sample.content), 0);
    } else {
        sqlite3 *database = nullptr;
        ASSERT_EQ(sqlite3_open(path.toUtf8(), &database), SQLITE_OK);
        EXPECT_EQ(sqlite3_exec(database, sample.sql, nullptr, nullptr, nullptr), SQLITE_OK);
        sqlite3_close(database);
    }
}

bool giveCodes(const QString &path, const QByteArray &typeAndCreator)
{
    return platform::writeAttribute(
               path.toUtf8(), "user.com.apple.FinderInfo", typeAndCreator + QByteArray(24, '\0'))
        == 0;
}

// What has come since the last call: names and all items.
QStringList newCatalogs(quint32 *last)
{
    QStringList found;
    for (const CatalogRef &catalog : CatalogList::singleton().all()) {
        if (catalog->id() <= *last)
            continue;
        found << catalog->name() + ": " + pathsOf(catalog).join(", ");
        *last = catalog->id();
    }
    return found;
}
}

TEST(AutomaticWalk, BringsEveryFileToItsOwnFormat)
{
    Workbench bench;
    const QTemporaryDir folder;
    const std::vector<ImportFormat> formats = everyFormat();
    VXImportManager manager(formats);
    quint32 last = 0;
    for (const ForeignSample &sample : samples) {
        const QString path = folder.filePath(sample.name);
        make(sample, path);
        if (!sample.typeAndCreator.isEmpty() && !giveCodes(path, sample.typeAndCreator))
            continue; // no attributes here
        const auto own = std::ranges::find(formats, sample.format, &ImportFormat::name);
        ASSERT_NE(own, formats.end());
        manager.importFile(path, 0, &*own);
        manager.doPeridicalTasks();
        const QStringList chosen = newCatalogs(&last);
        manager.importFile(path, 0);
        manager.doPeridicalTasks();
        EXPECT_FALSE(chosen.isEmpty()) << qPrintable(sample.format());
        EXPECT_EQ(newCatalogs(&last), chosen) << qPrintable(sample.format());
        EXPECT_TRUE(bench.alerts.isEmpty()) << qPrintable(sample.format() + ": " + bench.alerts[0].message);
        bench.alerts.clear();
        QFile::remove(path);
    }
}

TEST(AutomaticWalk, SaysOnceThatAFileIsOfNoFormat)
{
    Workbench bench;
    const QTemporaryDir folder;
    VXImportManager manager(everyFormat());
    const std::pair<QString, QByteArray> foreign[] = {
        {"a.xml", "<?xml version=\"1.0\"?>\n<recipe>\n<name>Soup</name>\n</recipe>\n"},
        {"a.csv", "Day,Hours\nMonday,8\n"},
        {"a.txt", "Dear Ann,\nall is well.\n"},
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
