/*
 * Imports the list of a single drive into one new catalog. The same reader runs from top to
 * bottom, and the order of the calls decides what a record means: two for PreRollDrive, one to
 * skip, one with the titles for PreRollColumns, and then the items. One next() more or less would
 * shift them all. A second reader looks through the dates beforehand to find the order of day and
 * month.
 */
#include "importers/listings/listings.h"

#include "core/formats/textfileparser.h"
#include "importers/lines/columnvalues.h"
#include "importers/lines/csvreader.h"
#include "importers/listings/listings.texts.h"
#include "importers/tapes/tapemedium.h"

namespace {

// The first two lines have the titles and values that describe the drive.
struct PreRollDrive {
    explicit PreRollDrive(CsvReader &row)
    {
        row.next();
        // The columns have to be looked up before the second next(), which replaces the titles
        // with the values.
        const qsizetype driveName = row.column({u"Drive Name"}), volumeName = row.column({u"Volume Name"});
        const qsizetype free = row.column({u"Size Avaliable"});
        const qsizetype identifier = row.column({u"Volume Unique Identifier"}), note = row.column({u"Notes"});
        row.next();
        // Copied, because the fields are valid only until the next record is read. The volume's
        // name is used if the drive has none.
        name = (row[driveName].isEmpty() ? row[volumeName] : row[driveName]).toString();
        serialNumber = row[identifier].toString();
        notes = row[note].toString();
        freeSpace = listedSize(row[free]);
    }

    QString name, serialNumber, notes;
    quint64 freeSpace = 0;
};

// Keeps the positions of the columns, since the titles themselves are gone once the first item is
// read.
struct PreRollColumns {
    explicit PreRollColumns(const CsvReader &titles)
        : name(titles.column({u"File Name"}))
        , path(titles.column({u"Full Path"}))
        , size(titles.column({u"File Size"}))
        , isFolder(titles.column({u"Is Directory"}))
        , modified(titles.column({u"Modification Date"}))
        , created(titles.column({u"Creation Date"}))
        , comment(titles.column({u"Comment"}))
    {
    }

    // The smallest is negative as soon as one of the four is missing. Dates and comment may be
    // missing; their fields are then empty.
    bool areComplete() const { return std::min({name, path, size, isFolder}) >= 0; }

    ListedItem itemIn(const CsvReader &row, NumericDate order) const
    {
        ListedItem item;
        item.name = row[name].toString();
        item.size = listedSize(row[size]);
        item.modified = listedDate(row[modified], order);
        item.created = listedDate(row[created], order);
        item.comment = row[comment].toString();
        return item;
    }

    const qsizetype name, path, size, isFolder, modified, created, comment;
};

}

ImportOutcome readPreRollPost(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    const auto lines = TextFileParser::openForeignList(request.path);
    CsvReader row(*lines);
    const PreRollDrive drive(row);
    row.next(); // has no information
    row.next();
    const PreRollColumns columns(row);
    if (!columns.areComplete())
        return {ImportOutcome::OtherFormat, Text::NoPreRollPostColumns()};

    // Starts again at the top of the file, so that row stays at the titles and the loop below
    // begins with the first item.
    const auto linesAhead = TextFileParser::openForeignList(request.path);
    CsvReader ahead(*linesAhead);
    const NumericDate order =
        orderOfDates(ahead, NumericDate::MonthFirst, {columns.created, columns.modified}, progress);

    ListedCatalog &catalog = volumes.add();
    catalog.setText(CatalogField::Name, drive.name);
    catalog.setText(CatalogField::OwnSerialNumber, drive.serialNumber);
    catalog.setText(CatalogField::Comment, drive.notes.isEmpty() ? Text::FromPreRollPost() : drive.notes);
    catalog.block().mVolumeType = tapeVolume;
    for (quint64 items = 0; row.next();) {
        const ListedItem item = columns.itemIn(row, order);
        // A record that ends before its path is left out, since its folder is unknown. If the path
        // is field 3, at least 4 fields are needed.
        if (item.name.isEmpty() || row.size() <= columns.path)
            continue;
        const quint32 parent = catalog.folderOfPath(folderInPath(row[columns.path]), '/');
        // Other values than "YES", including an empty one, make the item a file.
        const bool isFolder = row[columns.isFolder].compare(u"YES", Qt::CaseInsensitive) == 0;
        isFolder ? catalog.addFolder(item, parent) : catalog.addFile(item, parent);
        // The item has been added by now, so stopping here keeps it.
        if (!goesOn(progress, ++items, item.name))
            break;
    }
    // The volume's size is the total size of its files.
    catalog.block().mFreeSpaceOnVolume = drive.freeSpace > catalog.totalSize() ? 0 : drive.freeSpace;
    return {lines->hasFailed() ? ImportOutcome::Trouble : ImportOutcome::Imported};
}
