// Imports large libraries of other cataloging programs. A file that is four times as large should take about
// four times as long. There are SQLite libraries without an index, a list of files, and a list of many disks
// with thumbnails, which must also work under `ulimit -n 256`.
#include "../cataloging/runs.h"

#include "cataloging/listedhandover.h"
#include "importers/exports/exports.h"
#include "importers/sqlite/sqlite.h"
#include "importers/sqlitelibraries.h"

#include <cstdio>
#include <sqlite3.h>

namespace {
// Folders of a hundred files; %1 is the number of items.
const QByteArray winCatalog = QByteArray(winCatalogTables) + R"(
insert into w3_volumes values (0);
insert into w3_items values (0, 'Disk', '', 100);
with recursive number(n) as (select 1 union all select n + 1 from number where n < %1)
    insert into w3_items select n, 'Photo ' || n || '.jpg', '', iif(n % 100 = 1, 200, 1) from number;
insert into w3_decent select id, iif(itype = 200, 0, (id - 1) / 100 * 100 + 1) from w3_items where id > 0;
insert into w3_fileInfo select id, 1000, '2005-03-07 12:00:00', '2005-03-07 12:00:00' from w3_items where itype = 1;
insert into w3_exifInfo select id, 1600, 1200, 'Maker', 'Model', '', '2005-03-07 12:00:00', '2.8', '50', '0 (1/250)',
    100, '0220', 0 from w3_items where itype = 1;
insert into w3_picture select id, randomblob(3000) from w3_items where itype = 1;
)";
// Rows 1, 101, 201 and so on are folders directly on the disk, which is row 0. For the other rows,
// the division without remainder finds the folder: row 250 gives 249 / 100 * 100 + 1 = 201, and
// row 200 gives 101. The tables in winCatalog use the same numbering.
const QByteArray diskLibrary = QByteArray(diskLibraryTables) + R"(
insert into ZSTORAGEITEM (Z_PK, ZNAME) values (0, 'Disk');
with recursive number(n) as (select 1 union all select n + 1 from number where n < %1)
    insert into ZSTORAGEITEM (Z_PK, ZPARTOFCATALOG, ZPARENT, ZISCONTAINER, ZNAME, ZTOTALBYTES, ZCREATIONDATE)
    select n, 0, iif(n % 100 = 1, 0, (n - 1) / 100 * 100 + 1), n % 100 = 1, 'Photo ' || n || '.jpg', 1000, 1e8
    from number;
insert into ZMETADATA (Z4METADATA, ZKEYNAME, ZKEYVALUE) select Z_PK, 'tiff:ImageWidth', '1600' from ZSTORAGEITEM;
insert into ZMETADATA (Z4METADATA, ZKEYNAME, ZKEYVALUE) select Z_PK, 'tiff:ImageLength', '1200' from ZSTORAGEITEM;
insert into ZMETADATA (Z4METADATA, ZKEYNAME, ZKEYVALUE) select Z_PK, 'tiff:Model', 'Model' from ZSTORAGEITEM;
)";

void makeDatabase(const QString &path, const char *sql, int items)
{
    sqlite3 *database = nullptr;
    // Only the exact characters %1 are replaced: for 50,000 items, "n < %1" becomes "n < 50000". A
    // remainder in the SQL therefore needs its space, as in "n % 100". Without it, the %1 of
    // "%100" would be replaced too.
    const QByteArray text = QByteArray(sql).replace("%1", QByteArray::number(items));
    // sqlite3_exec runs all statements of the text and stops at the first that fails. SQLite
    // provides a handle even if opening fails, unless memory runs out, so the message below can be
    // asked for in both cases.
    if (sqlite3_open(path.toUtf8(), &database) || sqlite3_exec(database, text, nullptr, nullptr, nullptr))
        qFatal("the library could not be made: %s", sqlite3_errmsg(database));
    sqlite3_close(database);
}

void makeWinCatalog(const QString &path, int items)
{
    makeDatabase(path, winCatalog, items);
}

void makeDiskLibrary(const QString &path, int items)
{
    makeDatabase(path, diskLibrary, items);
}

void makeCumulusList(const QString &path, int disks)
{
    // The size of this list counts disks, not items: 500 disks make 10,000 lines and 2000 disks
    // 40,000.
    constexpr int filesOnDisk = 20;
    QFile file(path);
    if (!file.open(QFile::WriteOnly))
        qFatal("the list could not be made");
    // The identifiers stand in the same order as the three field names, and each data line below
    // has to keep that order too.
    file.write("Cumulus\n%Fieldnames\nDisk\tFile\tThumbnail\n%FieldUIDs\n"
               "{af4b2e6a-5f6a-11d2-8f20-0000c0e166dc}\t{af4b2e69-5f6a-11d2-8f20-0000c0e166dc}\t"
               "{af4b2e0a-5f6a-11d2-8f20-0000c0e166dc}\n%Data\n");
    // The thumbnail is written as 16 + 6000 + 2 = 6018 hexadecimal digits, or 3009 bytes. 10,000
    // lines therefore make a list of about 60 MB, and 40,000 lines one of about 240 MB.
    const QByteArray thumbnail = "5444617442797465" + QByteArray(3000, 'x').toHex() + "00";
    // With 500 disks, the photos 0, 500, 1000 and so on are on disk 0. Each disk comes back after
    // all others have had their turn, so none is complete before the last 500 lines.
    for (int number = 0; number < filesOnDisk * disks; ++number) // the disks take turns
        file.write("Disk " + QByteArray::number(number % disks) + " of " + QByteArray::number(disks)
            + "\tPhoto " + QByteArray::number(number) + ".jpg\t" + thumbnail + '\n');
}

void makeFileFinderList(const QString &path, int items)
{
    constexpr int itemsInFolder = 100;
    QFile file(path);
    if (!file.open(QFile::WriteOnly))
        qFatal("the list could not be made");
    file.write("Catalog: Disk\nName\tLocation\tSize\tKind\tDate Created\tDate Modified\n");
    for (int number = 0; number < items; ++number) {
        // The numbers 200 to 299 belong to "/Folder 2". Number 200 is the line of the folder
        // itself, so a folder always comes before its files.
        const QByteArray folder = "/Folder " + QByteArray::number(number / itemsInFolder);
        const bool isFolder = number % itemsInFolder == 0;
        // A folder's name is its path without the leading slash. For a file, the name is added to
        // the path of the folder below.
        const QByteArray name = isFolder ? folder.sliced(1) : "Photo " + QByteArray::number(number) + ".jpg";
        file.write(name + '\t' + (isFolder ? folder : folder + '/' + name) + "\t1000\t"
            + (isFolder ? "Folder" : "JPEG") + "\t2005-03-7 12:00:00\t7 Mar 2005 13:00\n");
    }
}

// Runs only once, because catalogs from an earlier round would affect the time.
double secondsFor(const QString &path, ReadForeignFile read)
{
    // The time covers both reading the foreign file and saving the catalogs, but not making the
    // file.
    return secondsOf([&] {
        UnseenProgress progress;
        ListedVolumes volumes(0);
        // A reader that reports success without finding a disk also counts as a failure, because
        // its time would mean nothing.
        if (read({path}, volumes, progress).kind != ImportOutcome::Imported || volumes.isEmpty())
            qFatal("the library was not read");
        // Saves what the reader has collected in `volumes`, so it has to come after it.
        const ListedOutcome saving = addListedVolumes(volumes, true, progress);
        if (!saving.failures.empty() || saving.thumbnailError)
            qFatal("the catalogs were not saved");
    });
}
}

int main(int argc, char **argv)
{
    const BenchDatabase bench(argc, argv);
    const QTemporaryDir folder;
    const struct {
        const char *name;
        void (*make)(const QString &path, int size);
        ReadForeignFile read;
        int size;
    } libraries[] = {
        {"WinCatalog, items", makeWinCatalog, readWinCatalog, 50'000},
        {"DiskLibrary, items", makeDiskLibrary, readDiskLibrary, 50'000},
        {"FileFinder, items", makeFileFinderList, readFileFinder, 100'000},
        {"Cumulus, disks", makeCumulusList, readCumulus, 500},
    };
    for (const auto &library : libraries) {
        double first = 0;
        // The smaller size has to come first, because its time is the measure for the larger one.
        for (const int size : {library.size, 4 * library.size}) {
            const QString path = folder.filePath(library.name);
            // Both sizes use the same path. SQLite would open the database that is left there, and
            // the script would run on top of its tables and rows.
            QFile::remove(path);
            library.make(path, size);
            const double seconds = secondsFor(path, library.read);
            // Set only in the first round, which therefore prints 1.00. If the time grows in step
            // with the size, the second round prints about 4.00.
            first = first ? first : seconds;
            std::printf(
                "%-20s %8d %7.3f s  %5.2f of the first\n", library.name, size, seconds, seconds / first);
        }
    }
}
