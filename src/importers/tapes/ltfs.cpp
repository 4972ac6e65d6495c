/*
 * Turns the XML index of an LTFS tape into one catalog, and tells whether an index is older than a
 * catalog of the same tape. The index is walked with a list of open elements, while the values of
 * the current file or directory collect in one shared item. A directory is therefore added before
 * its contents are read, as they overwrite that item. For the comparison, only the beginning and
 * the end of the file are read, which gives the tape's ID, the generation and whether the index is
 * complete.
 */
#include "importers/tapes/tapes.h"

#include "catalog/entries/entries.texts.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "core/text/common.texts.h"
#include "core/text/strings.h"
#include "importers/markup/xmlexport.h"
#include "importers/tapes/tapemedium.h"
#include "importers/tapes/tapes.texts.h"
#include "importers/tapes/tapetimes.h"
#include "metadata/readers/plaintext.h"

#include <QFileInfo>

namespace {

// Reads the index of an LTFS tape: nested directories with names, dates and contents. They can have any
// depth, so the open ones are in a list instead of on the stack.
class LtfsIndex {
public:
    LtfsIndex(const QString &path, ListedCatalog &catalog, Progress &progress)
        : m_xml(path)
        , m_catalog(catalog)
        , m_progress(progress)
    {
    }

    ImportOutcome read()
    {
        while (!m_xml.atEnd() && m_isLtfs && !m_progress.isCancelled()) {
            switch (m_xml.readNext()) {
            case QXmlStreamReader::StartDocument:
                // Without an XML declaration the version is empty, and the file is taken for
                // another format.
                m_isLtfs = !m_xml.documentVersion().isEmpty();
                break;
            case QXmlStreamReader::StartElement:
                begin(m_xml.name());
                break;
            case QXmlStreamReader::EndElement:
                end();
                break;
            default:
                break;
            }
        }
        if (!m_isLtfs || !m_hasIndex)
            return {ImportOutcome::OtherFormat, Text::NoLtfsIndex()};
        return m_xml.outcome();
    }

    QString uuid() const { return m_uuid; }
    QString rootName() const { return m_rootName; }
    QString comment() const { return m_comment; }

private:
    // Contents is a place of its own because it marks the moment when the values of its directory
    // are complete.
    enum class Place { Index, Directory, Contents, File };
    struct Open {
        Place place;
        quint32 folder = 0; // folder of the item or, for Contents, the folder itself
        bool isAdded = false;
    };

    // Elements are either put on the list or read to their end tag at once, by readElementText()
    // or skipCurrentElement(). So end() is called only for those on the list, and the two stay in
    // step.
    void begin(QStringView element)
    {
        if (m_open.empty()) {
            m_hasIndex = m_isLtfs = element == u"ltfsindex";
            m_open.push_back({Place::Index});
            return;
        }
        // This is a copy, because push_back() may move the entries of the list.
        const Open around = m_open.back();
        switch (around.place) {
        case Place::Index:
            return beginInIndex(element);
        case Place::Directory:
            if (element != u"contents")
                return readValue(element);
            // The directory is added while it is still the last entry. Its ID then goes to
            // Contents, which passes it to the items inside.
            return void(m_open.push_back({Place::Contents, addDirectory()}));
        case Place::Contents:
            if (element != u"directory" && element != u"file")
                return m_xml.skipCurrentElement();
            // The directory around this item has been added already, so its values are no longer
            // needed.
            m_item = {};
            return void(
                m_open.push_back({element == u"file" ? Place::File : Place::Directory, around.folder}));
        case Place::File:
            return readValue(element);
        }
    }

    void beginInIndex(QStringView element)
    {
        if (element == u"directory") {
            m_item = {};
            m_open.push_back({Place::Directory});
        } else if (element == u"volumeuuid") {
            m_uuid = m_xml.readElementText(QXmlStreamReader::SkipChildElements).trimmed();
        } else if (element == u"creator") {
            addToComment(m_xml.readElementText(QXmlStreamReader::SkipChildElements));
        } else if (element == u"generationnumber") {
            const QString number = m_xml.readElementText(QXmlStreamReader::SkipChildElements);
            // After a creator, the number gets a line with the words that generationOf() looks
            // for. If the comment is still empty, the number stands alone.
            if (!number.isEmpty())
                addToComment(m_comment.isEmpty() ? number : Text::IndexGeneration(number));
        } else if (element == u"file") {
            m_isLtfs = false; // a flat list is from ProMax
        } else {
            m_xml.skipCurrentElement();
        }
    }

    void addToComment(const QString &line)
    {
        // The line break goes only between two texts, so there is no empty line at the start or
        // end.
        if (!m_comment.isEmpty() && !line.isEmpty())
            m_comment += '\n';
        m_comment += line;
    }

    void readValue(QStringView element)
    {
        const auto text = [this] { return m_xml.readElementText(QXmlStreamReader::SkipChildElements); };
        if (element == u"name") {
            // The attribute must be read before the text, because reading the text moves on to the
            // end tag. With it, "a%3Ab" becomes "a:b".
            const bool isEncoded = m_xml.attributes().value(QLatin1String("percentencoded")) == u"true";
            const QString name = text();
            m_item.name =
                isEncoded ? PMRStringFromUTF8(QByteArray::fromPercentEncoding(name.toUtf8())) : name;
        } else if (element == u"length") {
            m_item.size = text().toULongLong();
        } else if (element == u"creationtime") {
            m_item.created = m_times(text());
        } else if (element == u"modifytime") {
            // A valid modification date replaces a change date that came first, but one of 0
            // doesn't. The result is the same in either order.
            if (const TMTime modified = m_times(text()))
                m_item.modified = modified;
        } else if (element == u"changetime") {
            // Copying a file to the tape also changes this, so it counts only if there is no other date.
            const TMTime changed = m_times(text());
            if (!m_item.modified)
                m_item.modified = changed;
        } else if (element == u"fullpath" || element == u"directoryname") {
            m_isLtfs = false; // only ProMax uses these
        } else {
            m_xml.skipCurrentElement();
        }
    }

    // The outermost directory is the tape itself.
    quint32 addDirectory()
    {
        // The number of open elements when the last one is the outermost directory: the index and
        // the directory itself.
        constexpr size_t ofTape = 2;
        Open &directory = m_open.back();
        // This runs when the contents begin and again at the directory's end. The second call only
        // returns the ID, as the shared item may hold a child by then. A directory without
        // contents is added at its end.
        if (std::exchange(directory.isAdded, true))
            return directory.folder;
        // The tape's own directory adds no folder and keeps the ID 0, so its contents are at the
        // top of the catalog.
        if (m_open.size() == ofTape)
            m_rootName = m_item.name;
        else
            directory.folder = m_catalog.addFolder(m_item, directory.folder);
        return directory.folder;
    }

    void end()
    {
        if (m_open.back().place == Place::Directory)
            addDirectory();
        if (m_open.back().place == Place::File) {
            m_catalog.addFile(m_item, m_open.back().folder);
            goesOn(m_progress, ++m_files, m_item.name);
        }
        m_open.pop_back();
    }

    XmlExport m_xml;
    ListedCatalog &m_catalog;
    Progress &m_progress;
    const TapeTimes m_times;
    std::vector<Open> m_open;
    ListedItem m_item;
    quint64 m_files = 0;
    QString m_uuid, m_rootName, m_comment;
    // Starts as true so that the loop runs. A sign of another format sets it to false, which ends
    // the loop.
    bool m_isLtfs = true;
    bool m_hasIndex = false;
};

// In catalogs of earlier versions, only the comment has the number.
quint64 generationOf(const Catalog &catalog)
{
    if (const QByteArray number = catalog.field(CatalogField::IndexGeneration); !number.isEmpty())
        return number.toULongLong();
    const QString comment = PMRStringFromUTF8(catalog.field(CatalogField::Comment));
    const QString start = Text::IndexGeneration(QString());
    // Searches from the end because this line comes after other text in the comment. The number
    // must be the last part of IndexGeneration's words. Without a match the generation is 0, which
    // is never newer than an index.
    const qsizetype place = comment.lastIndexOf(start);
    return place < 0 ? 0 : quint64(leadingNumber(comment.sliced(place + start.size())).value_or(0));
}
}

static bool isCutOff(const QString &path)
{
    constexpr quint64 enoughForEnd = 1024;
    int file;
    if (feOpenExistingFilePath(path, &file, false) != 0)
        return false;
    // Reads the last 1024 bytes, or the whole file if it is shorter. If reading fails, the buffer
    // keeps its zeros and the file counts as cut off.
    const quint64 size = feGetEOF(file), count = std::min(size, enoughForEnd);
    QByteArray end(qsizetype(count), '\0');
    quint64 done = 0;
    feReadFromFile(file, size - count, count, end.data(), &done);
    feCloseFile(file);
    // The ">" isn't part of the search, because XML allows spaces before it.
    return !end.contains("</ltfsindex");
}

ListEdition ltfsEdition(const QString &path)
{
    constexpr quint32 longestHeader = 131072; // a tape's comment can have 64 KB
    DataXml xml(firstBytesOf(path, longestHeader));
    ListEdition edition;
    if (!xml.readNextStartElement() || xml.name() != u"ltfsindex")
        return {};
    // Goes through the elements before the first directory. Each text is read to its end tag, so
    // the next call finds the following sibling.
    while (xml.readNextStartElement() && xml.name() != u"directory") {
        const QString text = xml.readElementText(QXmlStreamReader::SkipChildElements);
        // After its text was read, the reader is at the end tag, which still has the element's
        // name.
        if (xml.name() == u"volumeuuid")
            edition.medium = text.trimmed();
        else if (xml.name() == u"generationnumber")
            edition.number = text.toULongLong();
    }
    edition.isComplete = !isCutOff(path);
    // If the header didn't reach a directory, because it is damaged or too long, the edition is
    // empty.
    return xml.name() == u"directory" ? edition : ListEdition();
}

// Asks only if a tape catalog with the same ID has a higher generation. If the catalog has 12 and
// the index 12 or 13, the result is true without a question.
bool mayReplaceNewerCatalog(const ListEdition &index, const QString &fileName)
{
    const std::vector<CatalogRef> known = CatalogList::singleton().allByUuid(index.medium);
    const auto newer = std::ranges::find_if(known, [&](const CatalogRef &catalog) {
        return catalog->block().mVolumeType == tapeVolume && generationOf(*catalog) > index.number;
    });
    if (newer == known.end())
        return true;
    const Alert question = {Text::IndexIsOlder(fileName, (*newer)->name()), Text::OlderIndexLacksFiles(),
        {Text::KeepExisting(), Text::Replace()}};
    // The second button is Replace, so any other answer keeps the existing catalog.
    return runAlert(question) == AlertAnswer::SecondButton;
}

ImportOutcome readLtfs(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    ListedCatalog &catalog = volumes.add();
    LtfsIndex index(request.path, catalog, progress);
    const ImportOutcome outcome = index.read();
    if (outcome.kind == ImportOutcome::OtherFormat) {
        // Removes the catalog that was added above. After other outcomes, even trouble, the
        // entries read so far stay.
        volumes.clear();
        return outcome;
    }
    const QString fileName = QFileInfo(request.path).completeBaseName();
    const bool isNamedByTape =
        !index.uuid().isEmpty() && fileName.contains(index.uuid(), Qt::CaseInsensitive);
    // A file name that contains the tape's ID says little to people, so the name of the outermost
    // directory is used if there is one. In other cases the file name without its last suffix is
    // the name.
    const bool hasName = isNamedByTape && !index.rootName().isEmpty();
    catalog.setText(CatalogField::Name, hasName ? index.rootName() : fileName);
    catalog.setText(CatalogField::VolumeName, index.uuid());
    catalog.setText(CatalogField::Comment, index.comment());
    // A generation of 0 isn't stored, and generationOf() then looks in the comment.
    if (const quint64 generation = ltfsEdition(request.path).number)
        catalog.setText(CatalogField::IndexGeneration, QString::number(generation));
    if (!index.uuid().isEmpty())
        catalog.setIdentity(index.uuid());
    catalog.block().mVolumeType = tapeVolume;
    catalog.block().mFSType = ltfsFileSystem;
    return outcome;
}
