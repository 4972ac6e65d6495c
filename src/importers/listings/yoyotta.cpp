/*
 * Imports a list of files on tapes into one catalog per tape. The first record gives the columns,
 * and the others are added as files in the folder that their path names. The current catalog and
 * tape are kept from line to line and change when a line names a different tape.
 */
#include "importers/listings/listings.h"

#include "core/formats/textfileparser.h"
#include "importers/lines/columnvalues.h"
#include "importers/lines/csvreader.h"
#include "importers/listings/listings.texts.h"
#include "importers/tapes/tapemedium.h"

static constexpr QStringView volumesFolder = u"/Volumes/"; // where a Mac mounts its disks

ImportOutcome readYoyotta(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    const auto lines = TextFileParser::openForeignList(request.path);
    CsvReader row(*lines);
    row.next();
    const qsizetype name = row.column({u"Name"}), size = row.column({u"Size", u"Größe"});
    const qsizetype folder = row.column({u"Path", u"Pfad"}), medium = row.column({u"Media", u"Datenträger"});
    // The column with the tape isn't required. Without it, the first file selects a volume with an
    // empty name, and the others follow it there.
    if (name < 0 || size < 0 || folder < 0)
        return {ImportOutcome::OtherFormat, Text::NoYoyottaColumns()};

    ListedCatalog *catalog = nullptr;
    QString tape;
    for (quint64 files = 0; row.next();) {
        if (row[name].isEmpty() || row.size() <= folder)
            continue;
        // If a line names no tape, that of the previous line is used.
        if (!catalog || (!row[medium].isEmpty() && row[medium] != tape)) {
            // A copy, because the field is valid only until the next line is read.
            tape = row[medium].toString();
            catalog = &volumes.volume(tape);
            catalog->setText(CatalogField::Comment, Text::FromYoyotta());
            catalog->block().mVolumeType = tapeVolume;
            catalog->block().mFSType = ltfsFileSystem;
        }
        ListedItem item;
        item.name = row[name].toString();
        item.size = listedSize(row[size]);
        const QStringView path = row[folder];
        // "/Volumes/Card/Clips" becomes "Card/Clips", so the mounted disk is the top folder on the
        // tape.
        const bool isMounted = path.startsWith(volumesFolder);
        catalog->addFile(
            item, catalog->folderOfPath(isMounted ? path.sliced(volumesFolder.size()) : path, '/'));
        if (!goesOn(progress, ++files, item.name))
            break;
    }
    return {lines->hasFailed() ? ImportOutcome::Trouble : ImportOutcome::Imported};
}
