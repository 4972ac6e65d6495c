/*
 * Runs small sample files through the registered import formats and checks which reading function
 * takes each one. takerOf() imitates the walk over the groups of formats, and the table pairs a
 * name and content with the expected function, or with nullptr where all formats must refuse. The
 * samples share the suffixes csv, txt and xml on purpose, so a format that accepts too much shows
 * up as the wrong taker of a sample further down.
 */
#include "importers/exports/exports.h"
#include "importers/foreignfile.h"
#include "importers/importformat.h"
#include "importers/listings/listings.h"
#include "importers/markup/markup.h"
#include "importers/tapes/tapes.h"
#include "support/chosenfolder.h"

// Files that are opened or dropped go to one format after the other, until one knows them. Many formats share
// a suffix, so each has to leave the files of all others alone.

static ReadForeignFile takerOf(ForeignFile &file)
{
    // The order of groups and formats decides: the first format that does not refuse wins, and
    // later ones are not asked.
    for (const std::vector<ImportFormat> &group : importFormats()) {
        for (const ImportFormat &format : group) {
            // mayRead() comes first, so a format that rules out the path is never run. Any outcome
            // but OtherFormat counts as taking the file, even Trouble, since a damaged file still
            // belongs to its format.
            if (format.mayRead(file.path()) && file.read(format.read).kind != ImportOutcome::OtherFormat)
                return format.read;
        }
    }
    // The catalogs in file are now those of the last format that was run, if there was one.
    return nullptr;
}

// A new format needs a sample here, and its reader must also refuse the samples of the others that
// share its suffix.
TEST(FormatWalk, EveryFileComesToItsOwnFormat)
{
    const ChosenFolder noFolder({});
    const struct {
        // The suffix is part of the case: "a.CSV" shows that capital letters make no difference.
        const char *name;
        QByteArray content;
        ReadForeignFile taker;
    } cases[] = {
        {"a.csv", "Name,Path,Size\na,/b,1\n", readYoyotta},
        {"a.csv", "Drive Name\nDisk\n\nFile Name,Full Path,File Size,Is Directory\na,/b/a,1,NO\n",
            readPreRollPost},
        {"a.CSV", "filename,size,tapeserial\n/b/a,1,T\n", readStorageDna},
        {"a.csv", "Filename,Full path,Filesize\na,/Volumes/b/a,1\n", readMediaCatalog},
        {"a.csv", "a,b\n1,2\n", nullptr},
        {"a.txt", "Dateiname\tVerzeichnispfad\tLaufwerk\tDateigröße\na\tDisk:b:\tDisk\t1\n", readPortfolio},
        {"a.txt", "label = T\nVL: f|x|1|      /Volumes/b/a\n", readBru},
        {"a.txt", "Name\tPfad\tGröße\na\tDisk:VL:b/c\t1\n", readDiskCatalogMaker},
        {"a.txt",
            "Catalog: b\nLocation: /Volumes/b\nLabel: none\n\n"
            "Name\tLocation\tSize\tKind\tDate Created\tDate Modified\na\t/Volumes/b/a\t1\tText\t\t\n",
            readFileFinder},
        {"a.txt", "Dear Ann,\nthe disk is at http://example.org/a\n", nullptr},
        {"a.xml",
            "<?xml version=\"1.0\"?>\n<ltfsindex><directory><name/><contents><file><name>a</name></file>"
            "</contents></directory></ltfsindex>",
            readLtfs},
        {"a.schema", "<ltfsindex>\n<file>\n<name>a</name>\n<fullpath>b\\a</fullpath>\n</file>\n", readProMax},
        {"a.xml", "<File>\n<filename>a</>\n<dirname>/b</>\n</File>\n", readCacheA},
        {"a.xml",
            "<CatalogType><Catalog "
            "pathType=\"DOS\"/><MediaItemList><MediaItem><AssetProperties><Filepath>b:\\a"
            "</Filepath><Filename>a</Filename></AssetProperties></MediaItem></MediaItemList></CatalogType>",
            readIView},
        {"a.xml",
            "<?xml version=\"1.0\"?><plist version=\"1.0\"><array><dict><key>type</key><string>Movie</string>"
            "</dict></array></plist>",
            readDeliciousLibrary},
        {"a.xml",
            "<?xml version=\"1.0\"?>\n<REPORT>\n<ITEM ItemType=\"File\">\n<NAME>a</NAME>\n<PATH>\\</PATH>\n"
            "</ITEM>\n</REPORT>\n",
            readWhereIsIt},
        {"a.xml",
            "<?xml version=\"1.0\"?><Broken_X_Database><CD_DVD Name=\"b\"><File Name=\"a\"/></CD_DVD>"
            "</Broken_X_Database>",
            readBrokenCross},
        {"a.xml",
            "<?xml version=\"1.0\"?><DOC_Index><File_Info><Disk_Name>b</Disk_Name><File_Name>a</File_Name>"
            "</File_Info></DOC_Index>",
            readAdc},
        {"a.xml", "<?xml version=\"1.0\"?>\n<feed><file><name>a</name></file></feed>\n", nullptr},
    };
    for (const auto &c : cases) {
        // The name is fixed when a ForeignFile is made, so each case gets its own file and starts
        // without catalogs.
        ForeignFile file(c.name, c.content);
        EXPECT_EQ(takerOf(file), c.taker) << c.content.constData();
        // A taker has to produce exactly one catalog from its sample. For a refused file this
        // checks that the last format tried left nothing behind.
        EXPECT_EQ(file.catalogs.size(), c.taker ? 1u : 0u) << c.content.constData();
    }
}
