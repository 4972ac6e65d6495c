// Imports a Yoyotta listing of a million files, compared with the time that `sqlite3` takes to import it, and
// an LTFS index of 200,000 files, compared with `xmllint`, which only reads it.
#include "../cataloging/runs.h"
#include "../timing.h"

#include "importers/fileimport.h"
#include "importers/listings/listings.h"
#include "importers/tapes/tapes.h"
#include "platform/system/childprocess.h"

#include <cstdio>

namespace {
constexpr int filesInFolder = 100;

QByteArray yoyottaListing(int files)
{
    QByteArray listing = "Name,Path,Size,Media,MD5\n";
    for (int i = 0; i < files; ++i) {
        const int folder = i / filesInFolder;
        // File 12,345 is in folder 123, so it is called A123_C12345_0703AB.mov and lies in "Day
        // 1/Cam 123". The size is calculated with 64 bits, because the product exceeds an int from
        // file 20,506 on. The last column is the number in hexadecimal, filled up to 32 digits:
        // file 16 gets thirty times f and then 10.
        listing += QByteArray("A") + QByteArray::number(folder) + "_C" + QByteArray::number(i)
            + "_0703AB.mov," + "/Volumes/Shuttle/Day " + QByteArray::number(folder / 100) + "/Cam "
            + QByteArray::number(folder) + ',' + QByteArray::number(qint64(i) * 104'729) + ",LTO 42,"
            + QByteArray::number(i, 16).rightJustified(32, 'f') + '\n';
    }
    return listing;
}

// Like the index on a real tape: 27 lines per file.
QByteArray ltfsIndex(int files)
{
    static const QByteArray dates = "<creationtime>2011-02-16T19:41:32.531867000Z</creationtime>\n"
                                    "<changetime>2011-02-16T19:41:32.531867000Z</changetime>\n"
                                    "<modifytime>2011-02-16T19:41:32.531867000Z</modifytime>\n"
                                    "<accesstime>2011-02-16T19:41:32.531867000Z</accesstime>\n"
                                    "<backuptime>2011-02-16T19:41:32.531867000Z</backuptime>\n";
    QByteArray index = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<ltfsindex version=\"2.2.0\">\n"
                       "<directory>\n<name>Reels</name>\n<contents>\n";
    // File 0 opens the first folder, file 99 closes it, and file 100 opens the next, which is
    // called "Day 100". The number of files has to be a multiple of 100. Otherwise the last folder
    // would stay open and the XML would not be well-formed.
    for (int i = 0; i < files; ++i) {
        const QByteArray number = QByteArray::number(i);
        if (i % filesInFolder == 0)
            index += "<directory>\n<name>Day " + number + "</name>\n<readonly>false</readonly>\n" + dates
                + "<contents>\n";
        index += "<file>\n<name>A001_C" + number + "_0703AB.mov</name>\n<length>"
            + QByteArray::number(qint64(i) * 104'729) + "</length>\n<readonly>false</readonly>\n" + dates
            + "<fileuid>" + number
            + "</fileuid>\n<extentinfo>\n<extent>\n<fileoffset>0</fileoffset>\n<partition>b</"
              "partition>\n<startblock>"
            + number
            + "</startblock>\n<byteoffset>0</byteoffset>\n<bytecount>1</bytecount>\n</extent>\n</"
              "extentinfo>\n</file>\n";
        if (i % filesInFolder == filesInFolder - 1)
            index += "</contents>\n</directory>\n";
    }
    // Closes the outer folder "Reels", which was opened before the loop.
    return index + "</contents>\n</directory>\n</ltfsindex>\n";
}

void run(const char *tool, const QStringList &arguments)
{
    const auto child = platform::ChildProcess::start(tool, arguments, 0);
    // A tool that does not start and one that ends with an error both stop the program, so a
    // failed run cannot serve as the reference.
    if (!child || child->wait(600'000) != 0)
        qFatal("%s failed", tool);
}

void import(const QString &path, ReadForeignFile read, quint64 files)
{
    QString message;
    // The importer writes its message only into `message`, so it has to be printed here before the
    // program ends.
    if (!importFileAs({.title = Text::Stop, .read = read}, {.path = path}, &message))
        qFatal("%s", qPrintable(message));
    // Nothing here removes the catalogs of earlier runs, so the list grows with each run. The
    // check takes the last one as the catalog just imported.
    const CatalogRef catalog = CatalogList::singleton().all().last();
    // The catalog has to be saved already, so that the measured time includes saving. The number
    // of files shows whether the import reached the end of the list.
    if (catalog->needsSave() || catalog->block().mNumberOfFiles != files)
        qFatal("the catalog is not whole");
}

void measure(
    const QString &path, const QByteArray &content, ReadForeignFile read, quint64 files, double target,
    const char *tool, const QStringList &arguments, const std::function<void()> &prepare = [] {})
{
    QFile file(path);
    // The file stays open while other code reads it by its path. Without flush(), the end of the
    // content could still be in QFile's buffer, and the tool would see a shorter file.
    if (!file.open(QFile::WriteOnly) || file.write(content) != content.size() || !file.flush())
        qFatal("the file could not be written");
    // The tool and the import read the same file, and each gets three runs, so neither has an
    // advantage from the number of tries.
    const Time reference = bestTime(
        prepare, [&] { run(tool, arguments); }, 3);
    const Time ours = bestTime([] {}, [&] { import(path, read, files); }, 3);
    std::printf("%-12s %6.2f s\n%-12s %6.2f s  %5.2f of it (target %.2f)\n", tool, reference.seconds,
        "import", ours.seconds, ours.seconds / reference.seconds, target);
}
}

int main(int argc, char **argv)
{
    const BenchDatabase bench(argc, argv);
    const QTemporaryDir folder;
    const QString listing = folder.filePath("list.csv"), index = folder.filePath("tape.schema");
    const QString database = folder.filePath("list.db");
    // The number of files is given twice: the generator makes that many, and import() expects that
    // many. The database is removed because .import would add its rows to a table that already
    // exists, and the runs would differ.
    measure(listing, yoyottaListing(1'000'000), readYoyotta, 1'000'000, 2, "sqlite3",
        {database, ".import --csv " + listing + " list"}, [&] { QFile::remove(database); });
    measure(index, ltfsIndex(200'000), readLtfs, 200'000, 4, "xmllint", {"--stream", "--noout", index});
}
