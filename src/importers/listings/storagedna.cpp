/*
 * Imports a report with one file per line into catalogs by volume. The constructor of
 * StorageDnaReport moves to the titles, and next() then compares the fields of a line with their
 * number to find out how far the columns have shifted. path() and item() depend on this, so they
 * describe the line that next() read last. The volume comes from the path or, failing that, from
 * the name of the report.
 */
#include "importers/listings/listings.h"

#include "core/formats/textfileparser.h"
#include "core/text/strings.h"
#include "importers/lines/columnvalues.h"
#include "importers/lines/csvreader.h"
#include "importers/listings/listings.texts.h"
#include "importers/values/listedfolder.h"

#include <QFileInfo>

namespace {

// The path is the first field and isn't quoted, so commas in it shift the following fields.
class StorageDnaReport {
public:
    explicit StorageDnaReport(CsvReader &rows)
        : m_row(rows)
    {
        // Stops at the first line that doesn't begin with "#", which is taken for the titles.
        while (m_row.next() && m_row[0].startsWith('#')) { }
        m_count = m_row.size();
        m_path = m_row.column({u"filename"});
        m_size = m_row.column({u"size"});
        m_tape = m_row.column({u"tapeserial"});
        m_modified = m_row.column({u"last modified time"});
    }

    bool hasColumns() const { return m_path >= 0 && m_size >= 0 && m_tape >= 0; }

    bool next()
    {
        if (!m_row.next())
            return false;
        // With 4 titles, a line of 6 fields has 2 commas in its path. The path is then fields 0 to
        // 2, and column 1 is field 3. A line with too few fields counts as having none.
        m_commas = qMax(0, m_row.size() - m_count);
        return true;
    }

    QString path() const { return m_path == 0 ? m_row.joined(0, m_commas + 1) : value(m_path).toString(); }

    ListedItem item(const QString &path) const
    {
        ListedItem item;
        item.name = nameInPath(path).toString();
        item.size = listedSize(value(m_size));
        // The column is optional; without a number, the time converted is 0.
        item.modified = convDarwinTimeToTamblorTime(leadingNumber(value(m_modified)).value_or(0));
        item.comment = value(m_tape).toString();
        return item;
    }

private:
    QStringView value(qsizetype column) const
    {
        // Column 0 stays in place because the extra commas are inside it; the columns behind it
        // move.
        return column < 0 ? QStringView() : m_row[column > 0 ? column + m_commas : 0];
    }

    CsvReader &m_row;
    qsizetype m_count, m_path, m_size, m_tape, m_modified;
    qsizetype m_commas = 0;
};

}

ImportOutcome readStorageDna(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    const auto lines = TextFileParser::openForeignList(request.path);
    CsvReader rows(*lines);
    StorageDnaReport report(rows);
    if (!report.hasColumns())
        return {ImportOutcome::OtherFormat, Text::NoStorageDnaColumns()};

    for (quint64 files = 0; report.next();) {
        const QString path = report.path();
        const ListedItem item = report.item(path);
        if (item.name.isEmpty())
            continue;
        MacFolder folder = MacFolder::of(folderInPath(path).toString());
        // Without a volume, the first folder takes its place and is removed from the path: Show
        // and Day1 become the folder Day1 on the volume Show. A file without folders goes to a
        // volume named after the report, without its last extension.
        if (folder.volume.isNull())
            folder.volume = folder.names.isEmpty() ? QFileInfo(request.path).completeBaseName()
                                                   : folder.names.takeFirst();
        else
            // For mounted volumes, the reports include the volume's folder.
            folder.names.prepend(folder.volume);
        ListedCatalog &catalog = volumes.volume(folder.volume);
        if (catalog.isEmpty())
            catalog.setText(CatalogField::Comment, Text::FromStorageDna());
        catalog.addFile(item, catalog.folderOfPath(folder.names.join('/'), '/'));
        if (!goesOn(progress, ++files, item.name))
            break;
    }
    return {lines->hasFailed() ? ImportOutcome::Trouble : ImportOutcome::Imported};
}
