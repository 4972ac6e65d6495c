/*
 * Decodes the package document of an e-book and turns its metadata into a labelled text. decode()
 * passes through the document once: the wanted elements fill the values, and the others go to
 * CoverSearch. That one only collects hints, because they can come in any order, and ranks the
 * pictures at the end. date() and processOPFData() then work on the decoded values alone.
 */
#include "helper/documents/bookpackage.h"

#include "catalog/records/fields.texts.h"
#include "core/formats/elementtext.h"
#include "core/values/datedetail.h"
#include "core/values/dates.h"
#include "core/values/datescanner.h"
#include "helper/documents/documents.texts.h"
#include "helper/documents/htmltext.h"

#include <QXmlStreamReader>

namespace {
bool miEpubCouldBeCoverFileFormat(const QString &name)
{
    // Compares only what follows the last dot, so "Cover.JPG" passes and "cover.xhtml" doesn't.
    return QStringList{"jpg", "jpeg", "png"}.contains(name.section('.', -1), Qt::CaseInsensitive);
}

// Finds the cover in all the ways that books have used to mark it over the years.
class CoverSearch {
public:
    void meet(QStringView element, const QXmlStreamAttributes &attributes);
    QStringList candidates() const;

private:
    struct Picture {
        QString id;
        QString reference;
    };
    QStringList m_marked;
    QStringList m_inGuide;
    // Usually an ID from the manifest, but some books give the picture's path.
    QString m_namedId;
    QList<Picture> m_pictures;
};

void CoverSearch::meet(QStringView element, const QXmlStreamAttributes &attributes)
{
    const QString reference = attributes.value("href").toString();
    if (element == u"meta" && attributes.value("name") == u"cover" && m_namedId.isEmpty())
        m_namedId = attributes.value("content").toString();
    // Stands before the check of the file format, so a marked cover counts whatever its extension.
    // If it passes that check, too, it appears twice among the candidates.
    if (element == u"item" && attributes.value("properties").contains(u"cover-image"))
        m_marked.append(reference);
    if (!miEpubCouldBeCoverFileFormat(reference))
        return;
    if (element == u"reference" && attributes.value("title").startsWith(u"Cover"))
        m_inGuide.append(reference);
    if (element == u"item")
        m_pictures.append({attributes.value("id").toString(), reference});
}

QStringList CoverSearch::candidates() const
{
    QStringList named, calledSo, others;
    for (const auto &[id, reference] : m_pictures) {
        // Without the check for an empty name, pictures without an ID would count as named in
        // books that name none. If "p2" is named, the IDs "p1", "cover1", "p2" are ranked "p2",
        // "cover1", "p1".
        const bool isNamed = !m_namedId.isEmpty() && (id == m_namedId || reference == m_namedId);
        (isNamed ? named : id.startsWith("cover") ? calledSo : others).append(reference);
    }
    return m_marked + m_inGuide + named + calledSo + others;
}
}

BookPackage BookPackage::decode(const QByteArray &document)
{
    static const QStringList wanted = {
        "title", "publisher", "creator", "identifier", "description", "rights", "date"};
    BookPackage package;
    CoverSearch search;
    QXmlStreamReader xml(document);
    xml.setNamespaceProcessing(false); // many books don't declare their prefixes
    while (!xml.atEnd()) {
        if (xml.readNext() != QXmlStreamReader::StartElement)
            continue;
        // Both "dc:Title" and "title" become "title".
        const QString name = xml.qualifiedName().toString().section(':', -1).toLower();
        // A blank value is stored as empty, so a later element of the same name can still replace
        // it.
        if (wanted.contains(name) && package.values.value(name).isEmpty())
            package.values.insert(name, readWholeElementText(xml).trimmed());
        else
            search.meet(name, xml.attributes());
    }
    package.covers = search.candidates();
    return package;
}

QDateTime BookPackage::date() const
{
    constexpr qsizetype yearLength = 4;
    const QString text = values.value("date");
    if (text.startsWith("0101-01-01")) // some programs write this for an unknown date
        return {};
    const QDateTime moment = QDateTime::fromString(text, Qt::ISODate);
    // Only a moment with a time zone needs converting: 22:00 UTC on May 3 is already May 4 two
    // hours further east. A plain date goes to scanDate() below, which can't shift it to another
    // day.
    if (moment.isValid() && moment.timeSpec() != Qt::LocalTime)
        return civilFromUnixTime(moment.toSecsSinceEpoch());
    // A year alone, such as "1998", is read as "1998-01-01".
    return scanDate(text.size() == yearLength ? text + "-01-01" : text, "yyyy-MM-dd");
}

QString processOPFData(const BookPackage &package, bool isEncrypted)
{
    constexpr int withoutTime = 1;
    const QDateTime date = package.date();
    // The order here is that of the text. Descriptions can contain HTML, so their markup is
    // removed.
    const std::pair<QString, QString> blocks[] = {
        {Text::BookTitle(), package.values.value("title")},
        {Text::BookPublisher(), package.values.value("publisher")},
        {Text::BookAuthor(), package.values.value("creator")},
        {Text::BookIdentifier(), package.values.value("identifier")},
        {Text::Description(), extractTextFromHTML(package.values.value("description"))},
        {Text::Copyright(), package.values.value("rights")},
        {Text::BookDate(), date.isValid() ? dateWithDetail(date, withoutTime) : QString()},
    };
    // The note stands even if no value follows, so the text of an encrypted book is never empty.
    QString text = isEncrypted ? Text::BookIsEncrypted() + "\n\n" : QString();
    for (const auto &[label, value] : blocks) {
        if (!value.isEmpty())
            text += label + '\n' + value + "\n\n";
    }
    return text;
}
