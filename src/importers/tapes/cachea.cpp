/*
 * Turns a Cache-A table of contents, a text with one element per line, into one tape catalog. The
 * reader gets the lines in order and remembers whether it is inside the table of contents or a
 * file element. Lines of the first kind describe the tape, while those of the second fill a single
 * item that is added when its element ends. A listing that ends inside a file element is reported
 * as incomplete.
 */
#include "importers/tapes/tapes.h"

#include "core/formats/textfileparser.h"
#include "importers/tapes/tapemedium.h"
#include "importers/tapes/tapes.texts.h"

namespace {

// Returns the text between the first tag of a line and `end`, which is how this format ends its values.
QString valueOf(const QString &line, QStringView end)
{
    const qsizetype start = line.indexOf('>') + 1;
    // In "<size>2048</I>" the value starts at 6 and its end is found at 10, so the size is 4. If
    // the ">" or the end is missing, the size is negative and the result is a null text.
    const qsizetype size = start > 0 ? line.indexOf(end, start, Qt::CaseInsensitive) - start : -1;
    return size < 0 ? QString() : line.sliced(start, size);
}

QString textOf(const QString &line)
{
    return valueOf(line, u"</>");
}

quint64 numberOf(const QString &line)
{
    // A missing or unreadable number gives 0.
    return valueOf(line, u"</I>").toULongLong();
}

// The file has one element per line. The table of contents describes the tape, and each "File" a file or
// folder.
class CacheACatalog {
public:
    explicit CacheACatalog(ListedCatalog &catalog)
        : m_catalog(catalog)
    {
    }

    // Returns true at the end of an entry.
    bool read(const QString &line)
    {
        // The line must hold nothing but the tag, apart from spaces around it. Upper and lower
        // case are the same.
        const auto is = [element = line.trimmed()](const char *tag) {
            return element.compare(QLatin1String(tag), Qt::CaseInsensitive) == 0;
        };
        if (is("<TOC>") || is("</TOC>")) {
            m_isInContents = is("<TOC>");
        } else if (is("<File>")) {
            // Everything is reset, because an entry may lack some elements and would otherwise
            // keep the values of the one before.
            m_item = {};
            m_folder.clear();
            m_isFolder = false;
            m_isInFile = true;
        } else if (is("</File>")) {
            m_isInFile = false;
            addEntry();
            return true;
        } else {
            // The two states are independent. Lines of a file element inside the table of contents
            // are read both ways.
            if (m_isInContents)
                readTape(line);
            if (m_isInFile)
                readEntry(line);
        }
        return false;
    }

    // Remains valid after the entry's end, until the next one begins, so the caller can show it as
    // progress.
    const QString &name() const { return m_item.name; }
    bool isInFile() const { return m_isInFile; }
    bool hasEntries() const { return m_hasEntries; }

private:
    void readTape(const QString &line)
    {
        // Each tag with the catalog field that gets its text.
        static constexpr struct {
            const char *tag;
            quint32 field;
        } texts[] = {{"<vol_name>", CatalogField::Name}, {"<serial>", CatalogField::OwnSerialNumber},
            {"<media_pool>", CatalogField::Location}};
        for (const auto &[tag, field] : texts) {
            if (line.contains(QLatin1String(tag), Qt::CaseInsensitive))
                m_catalog.setText(field, textOf(line));
        }
        if (line.contains(u"<date_time_last_written>", Qt::CaseInsensitive))
            m_catalog.block().mVolumeCreated =
                convCFDateRefToMacTime(convISODateStringToNSDate(textOf(line)));
    }

    void readEntry(const QString &line)
    {
        // The number in the type element that marks a folder. Every other number makes a file.
        constexpr quint64 folderType = 5;
        const auto has = [&line](const char *tag) {
            return line.contains(QLatin1String(tag), Qt::CaseInsensitive);
        };
        if (has("<filename>"))
            m_item.name = textOf(line);
        if (has("<dirname>"))
            m_folder = textOf(line);
        if (has("<mtime>"))
            m_item.modified = convConvertCumulusDateTime(textOf(line));
        if (has("<atime>"))
            m_item.created = convConvertCumulusDateTime(textOf(line));
        if (has("<size>"))
            m_item.size = numberOf(line);
        if (has("<type>"))
            m_isFolder = numberOf(line) == folderType;
    }

    void addEntry()
    {
        // An entry without a name isn't added and doesn't count as a sign of the right format,
        // though read() still reports its end.
        if (m_item.name.isEmpty())
            return;
        m_hasEntries = true;
        const quint32 parent = m_catalog.folderOfPath(m_folder, '/');
        m_isFolder ? m_catalog.addFolder(m_item, parent) : m_catalog.addFile(m_item, parent);
    }

    ListedCatalog &m_catalog;
    ListedItem m_item;
    QString m_folder;
    bool m_isInContents = false;
    bool m_isInFile = false;
    bool m_isFolder = false;
    bool m_hasEntries = false;
};

}

ImportOutcome readCacheA(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    const auto lines = TextFileParser::openForeignList(request.path);
    ListedCatalog &catalog = volumes.add();
    catalog.ignoreInvisible(request.ignoresInvisible);
    catalog.setText(CatalogField::Comment, Text::FromCacheA());
    catalog.block().mVolumeType = tapeVolume;
    CacheACatalog reader(catalog);
    quint64 entries = 0;
    for (QString line = lines->readLine(); !line.isNull() && !progress.isCancelled();
         line = lines->readLine()) {
        if (reader.read(line))
            goesOn(progress, ++entries, reader.name());
    }
    if (!reader.hasEntries())
        return {ImportOutcome::OtherFormat};
    // An open entry at the end means that the listing was cut off, unless Stop ended the loop
    // early.
    const bool isCut = lines->hasFailed() || (reader.isInFile() && !progress.isCancelled());
    return {isCut ? ImportOutcome::Trouble : ImportOutcome::Imported};
}
