/*
 * Imports a CSV list of files into one catalog per volume, reading the file twice. The first pass
 * looks at the dates to find out whether the day or the month comes first, and the second adds the
 * files. Both go through MediaCatalogRows, which takes the width of a row from the reader's
 * current record, so the titles must have been read just before it is created.
 */
#include "importers/listings/listings.h"

#include "core/formats/textfileparser.h"
#include "importers/lines/columnvalues.h"
#include "importers/lines/csvreader.h"
#include "importers/listings/listings.texts.h"
#include "importers/values/listedfolder.h"

namespace {

// A line may have several records, and names with commas aren't always quoted. If a line has more fields than
// there are titles, this splits it again so that the path ends up in its column.
class MediaCatalogRows {
public:
    MediaCatalogRows(CsvReader &titles, qsizetype name, qsizetype path)
        : m_lines(titles)
        , m_width(titles.size())
        , m_name(name)
        , m_path(path)
    {
    }

    bool next()
    {
        // Fields that are waiting are used up before another record is read. With 6 titles, a
        // record of 12 fields gives two rows, the second without reading on.
        while (m_waiting.size() < m_width) {
            if (!m_lines.next())
                return false;
            QStringList fields;
            for (qsizetype i = 0; i < m_lines.size(); ++i)
                fields += m_lines[i].toString();
            if (fields.size() <= m_width) {
                m_row = fields;
                return true;
            }
            m_waiting += fields;
        }
        takeWaiting();
        return true;
    }

    // Gives an empty string for -1 and for fields that a short row doesn't have, so columns
    // without a title need no check.
    QString operator[](qsizetype column) const { return m_row.value(column); }

private:
    // Expects at least m_width waiting fields, so that the search can begin at the path's column.
    void takeWaiting()
    {
        const auto isPath = [](const QString &field) { return field.startsWith('/'); };
        const auto path = std::find_if(m_waiting.begin() + m_path, m_waiting.end(), isPath);
        // If the path belongs in column 2 but is found at field 3, start is 1: the row begins one
        // field later, and the field before it is dropped.
        const qsizetype start = path == m_waiting.end() ? 0 : path - m_waiting.begin() - m_path;
        m_row = m_waiting.mid(start, m_width);
        if (start > 0 && m_name < m_row.size())
            m_row[m_name] = nameInPath(*path).toString(); // a comma may have split the name
        // This comes last because it invalidates the iterator to the path. Without a path, no
        // further row can be aligned, so everything that is waiting goes. The last row may be
        // shorter than m_width.
        m_waiting.remove(
            0, path == m_waiting.end() ? m_waiting.size() : qMin(start + m_width, m_waiting.size()));
    }

    CsvReader &m_lines;
    const qsizetype m_width, m_name, m_path;
    QStringList m_waiting, m_row;
};

}

ImportOutcome readMediaCatalog(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    const auto lines = TextFileParser::openForeignList(request.path);
    CsvReader titles(*lines);
    titles.next();
    const qsizetype name = titles.column({u"Filename"}), path = titles.column({u"Full path"});
    const qsizetype size = titles.column({u"Filesize"}), kind = titles.column({u"Filekind"});
    const qsizetype modified = titles.column({u"Modification Date"}),
                    created = titles.column({u"Creation Date"});
    // The other columns are optional; their values are then empty.
    if (name < 0 || path < 0)
        return {ImportOutcome::OtherFormat};

    // Needs its own reader, as titles has to stay in front of the first file.
    const auto linesAhead = TextFileParser::openForeignList(request.path);
    CsvReader titlesAhead(*linesAhead);
    titlesAhead.next();
    MediaCatalogRows ahead(titlesAhead, name, path);
    const NumericDate order = orderOfDates(ahead, NumericDate::MonthFirst, {created, modified}, progress);

    quint64 files = 0;
    for (MediaCatalogRows row(titles, name, path); !progress.isCancelled() && row.next();) {
        // Folders are created from the paths of their contents.
        if (row[name].isEmpty() || row[path].isEmpty()
            || row[kind].compare(u"Folder", Qt::CaseInsensitive) == 0)
            continue;
        ListedItem item;
        item.name = row[name];
        item.size = listedSize(row[size]);
        item.created = listedDate(row[created], order);
        item.modified = listedDate(row[modified], order);
        MacFolder folder = MacFolder::of(folderInPath(row[path]).toString());
        if (folder.volume.isNull()) {
            // On the startup disk, leave out the first two folders, which belong to the system and the user.
            folder.volume = Text::StartupDisk();
            // Of the folders Users, me and Movies, just Movies is left. With two folders or fewer,
            // the file lies at the top.
            folder.names = folder.names.mid(2);
        }
        ListedCatalog &catalog = volumes.volume(folder.volume);
        // Asked before the file is added, so the comment is set with the volume's first file and
        // not again for later ones.
        if (catalog.isEmpty())
            catalog.setText(CatalogField::Comment, Text::FromMediaCatalog());
        catalog.addFile(item, catalog.folderOfPath(folder.names.join('/'), '/'));
        goesOn(progress, ++files, item.name);
    }
    return {lines->hasFailed() ? ImportOutcome::Trouble : ImportOutcome::Imported};
}
