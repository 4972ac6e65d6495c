/*
 * Imports a tape index with one XML element per line into a single catalog. The function at the
 * end checks that the list starts like such an index, then gives line after line to a small state
 * machine, which collects the values of one file until its closing tag and adds it to the catalog.
 * An index with an XML declaration is accepted only if its files name their folders; otherwise the
 * new catalog is removed again and the outcome is OtherFormat.
 */
#include "importers/tapes/tapes.h"

#include "core/formats/textfileparser.h"
#include "core/formats/xmlscanning.h"
#include "core/text/strings.h"
#include "importers/lines/entities.h"
#include "importers/tapes/tapemedium.h"
#include "importers/tapes/tapes.texts.h"
#include "importers/tapes/tapetimes.h"

#include <QFileInfo>

namespace {

// Reads a file that looks like the index of an LTFS tape, but has a flat list of files with the names of
// their folders. It may not be well-formed XML, and has one element per line.
class ProMaxIndex {
public:
    explicit ProMaxIndex(ListedCatalog &catalog)
        : m_catalog(catalog)
    {
    }

    // Returns true at the end of a file's entry.
    bool read(const QString &line)
    {
        // The values of the previous file are cleared, so that an entry that lacks an element
        // doesn't inherit it. The first entry also ends the header.
        if (line.contains(u"<file>")) {
            m_item = {};
            m_directory.clear();
            m_fullPath.clear();
            m_isInFile = true;
            m_isInHeader = false;
        }
        if (m_isInHeader)
            readHeader(line);
        // Must come before the return below, because the closing tag of the index follows the last
        // file, when no entry is open.
        m_hasEnded |= line.contains(u"</ltfsindex>");
        if (!m_isInFile)
            return false;
        readValue(line);
        if (!line.contains(u"</file>"))
            return false;
        m_isInFile = false;
        m_catalog.addFile(m_item, parent());
        return true;
    }

    const QString &name() const { return m_item.name; }
    const QString &comment() const { return m_comment; }
    bool hasEnded() const { return m_hasEnded; }
    bool hasPaths() const { return m_hasPaths; }

private:
    static QString valueIn(const QString &line, const char *element)
    {
        return withoutEntities(XMLTagContent(line, element));
    }

    void readHeader(const QString &line)
    {
        const QString creator = valueIn(line, "creator"), generation = valueIn(line, "generationnumber");
        if (!creator.isEmpty())
            m_comment += m_comment.isEmpty() ? creator : '\n' + creator;
        if (!generation.isEmpty())
            m_comment += m_comment.isEmpty() ? generation : '\n' + Text::IndexGeneration(generation);
    }

    void readValue(const QString &line)
    {
        static const QString encodedName = "<name percentencoded=\"true\">";
        if (line.contains(u"<name>")) {
            m_item.name = valueIn(line, "name");
        } else if (line.contains(encodedName)) {
            // The opening tag is replaced by the plain one so that the same lookup finds it. The
            // percent codes are UTF-8 bytes and must be joined before they become text: "%C3%A9"
            // is two bytes, but one letter.
            const QByteArray encoded = valueIn(QString(line).replace(encodedName, "<name>"), "name").toUtf8();
            m_item.name = PMRStringFromUTF8(QByteArray::fromPercentEncoding(encoded));
        }
        if (line.contains(u"<size>"))
            m_item.size = valueIn(line, "size").toULongLong();
        if (line.contains(u"<directoryname>"))
            m_directory = valueIn(line, "directoryname");
        if (line.contains(u"<fullpath>"))
            m_fullPath = valueIn(line, "fullpath");
        if (line.contains(u"<creationtime>"))
            m_item.created = m_times(valueIn(line, "creationtime"));
        if (line.contains(u"<changetime>"))
            m_item.modified = m_times(valueIn(line, "changetime"));
        m_hasPaths |= !m_directory.isEmpty() || !m_fullPath.isEmpty();
    }

    quint32 parent()
    {
        if (m_item.name.isEmpty())
            return 0;
        if (const quint32 folder = m_catalog.folderOfPath(m_directory, '\\'))
            return folder;
        // If the directory name gives no folder, the full path is cut at its last backslash:
        // "A\B\c.mov" becomes "A\B". Without a backslash, lastIndexOf returns -1, and qMax turns
        // that into an empty path instead of an invalid length.
        return m_catalog.folderOfPath(
            QStringView(m_fullPath).first(qMax(0, m_fullPath.lastIndexOf('\\'))), '\\');
    }

    ListedCatalog &m_catalog;
    const TapeTimes m_times;
    ListedItem m_item;
    QString m_directory, m_fullPath, m_comment;
    bool m_isInHeader = true;
    bool m_isInFile = false;
    bool m_hasEnded = false;
    bool m_hasPaths = false;
};

}

ImportOutcome readProMax(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    const ImportOutcome otherFormat = {ImportOutcome::OtherFormat, Text::NoProMaxIndex()};
    const auto lines = TextFileParser::openForeignList(request.path);
    QString line = lines->readLine();
    // If there is an XML declaration, this may also be the tape's own index, which has no folder names.
    const bool isDeclared = line.contains(u"<?xml");
    // The root element may share the line of the declaration or be on the next one, but not later.
    if (isDeclared && !line.contains(u"<ltfsindex"))
        line = lines->readLine();
    if (!line.contains(u"<ltfsindex"))
        return otherFormat;

    ListedCatalog &catalog = volumes.add();
    ProMaxIndex index(catalog);
    for (quint64 files = 0; !line.isNull(); line = lines->readLine()) {
        if (index.read(line) && !goesOn(progress, ++files, index.name()))
            break;
        // The first complete entry decides, so a long index of the other kind isn't read to its
        // end.
        if (isDeclared && !index.hasPaths() && !catalog.isEmpty())
            break;
    }
    // This is also the case if a declared index has no files at all.
    if (isDeclared && !index.hasPaths()) {
        volumes.clear();
        return otherFormat;
    }
    catalog.setText(CatalogField::Name, QFileInfo(request.path).completeBaseName());
    catalog.setText(CatalogField::Comment, index.comment());
    catalog.block().mVolumeType = tapeVolume;
    catalog.block().mFSType = ltfsFileSystem;
    // Without its closing tag, the list is incomplete, unless Stop ended the loop early. A failure
    // to read is trouble in both cases.
    const bool isCut = lines->hasFailed() || (!index.hasEnded() && !progress.isCancelled());
    return {isCut ? ImportOutcome::Trouble : ImportOutcome::Imported};
}
