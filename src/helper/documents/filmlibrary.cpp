/*
 * Collects the version, keywords and source files of a film library in one pass over its XML. The
 * elements may come in any order, since keywords and files go into lists of their own and are put
 * together after the loop. The keywords end up in the encoded IPTC record, the rest in the text.
 */
#include "helper/documents/filmlibrary.h"

#include "catalog/records/iptcrecord.h"
#include "core/text/strings.h"
#include "helper/documents/documentrecords.h"
#include "metadata/readers/plaintext.h"

#include <QUrl>
#include <QXmlStreamReader>

static QString extractPathFromXML(const QXmlStreamAttributes &attributes)
{
    constexpr QStringView scheme = u"file://";
    const QStringView source = attributes.value("src");
    return QUrl::fromPercentEncoding(source.sliced(source.startsWith(scheme) ? scheme.size() : 0).toUtf8());
}

cgSimpleResult filmLibraryRecords(const QString &path)
{
    constexpr quint32 largestLibrary = 256 << 20;
    constexpr qsizetype longestText = 1 << 20;
    QString text;
    QStringList keywords, files;
    QXmlStreamReader xml(firstBytesOf(path, largestLibrary));
    while (!xml.atEnd()) {
        // Malformed or cut XML yields an invalid token and ends the loop. What was found up to
        // there is kept.
        if (xml.readNext() != QXmlStreamReader::StartElement)
            continue;
        const QXmlStreamAttributes attributes = xml.attributes();
        if (xml.name() == u"fcpxml" && attributes.hasAttribute("version"))
            text = "Version: " + attributes.value("version").toString() + "\n\n";
        else if (xml.name() == u"keyword-collection" && attributes.hasAttribute("name"))
            keywords.append(attributes.value("name").toString());
        else if ((xml.name() == u"asset" || xml.name() == u"media-rep") && attributes.hasAttribute("src"))
            files.append(extractPathFromXML(attributes));
    }
    if (!files.isEmpty())
        text += "Resource files\n" + files.join('\n') + '\n';
    keywords.removeDuplicates(); // each event has its own list
    iptcFullData iptc;
    iptc.texts[IptcText::Keywords] = keywords.join('\r');

    cgSimpleResult result;
    result.compressedIPTCData = iptc.encode();
    result.textContentData = PMRStringGetUTF8Bytes(beginningOf(text, longestText));
    return result;
}
