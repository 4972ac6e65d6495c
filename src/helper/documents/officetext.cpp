#include "helper/documents/officetext.h"

#include "core/formats/zipfile.h"
#include "core/text/strings.h"

#include <QHash>
#include <QMultiMap>
#include <QSet>
#include <QXmlStreamReader>

namespace {
// How to get the text from a document's XML. Element names include the prefix that all programs use.
struct TextRules {
    QSet<QString> texts; // elements that contain text
    QHash<QString, QString> starts; // text to insert where an element starts
    QHash<QString, QString> ends;
    QSet<QString> skipped; // ignored with all their contents
};

const TextRules &wordRules()
{
    static const TextRules rules{{"w:t"},
        {{"w:tab", "\t"}, {"w:br", "\n"}, {"w:cr", "\n"}, {"w:noBreakHyphen", "-"}}, {{"w:p", "\n"}},
        {"w:pPr", "w:del", "mc:Fallback"}}; // tab stops; deleted text; the same text for older programs
    return rules;
}

const TextRules &openDocumentRules()
{
    static const TextRules rules{{"text:p", "text:h"},
        {{"text:tab", "\t"}, {"text:line-break", "\n"}, {"text:s", " "}},
        {{"text:p", "\n"}, {"text:h", "\n"}}, {"office:annotation", "text:tracked-changes", "text:note"}};
    return rules;
}

// Only the texts of a workbook. Numbers are stored elsewhere.
const TextRules &workbookRules()
{
    static const TextRules rules{{"t", "x:t"}, {},
        {{"si", "\n"}, {"x:si", "\n"}, {"is", "\n"}, {"x:is", "\n"}}, {"rPh", "x:rPh"}}; // rPh: pronunciation
    return rules;
}

const TextRules &slideRules()
{
    static const TextRules rules{{"a:t"}, {{"a:br", "\n"}}, {{"a:p", "\n"}}, {"mc:Fallback"}};
    return rules;
}

QString textOf(const QByteArray &content, const TextRules &rules, qsizetype limit)
{
    QString text("");
    int textDepth = 0;
    QXmlStreamReader xml(content);
    while (!xml.atEnd() && text.size() < limit) {
        const auto token = xml.readNext();
        if (token == QXmlStreamReader::Characters && textDepth > 0) {
            text += xml.text();
            continue;
        }
        if (token != QXmlStreamReader::StartElement && token != QXmlStreamReader::EndElement)
            continue;
        const QString name = xml.qualifiedName().toString();
        if (token == QXmlStreamReader::EndElement) {
            textDepth -= rules.texts.contains(name);
            text += rules.ends.value(name);
        } else if (rules.skipped.contains(name)) {
            xml.skipCurrentElement();
        } else {
            textDepth += rules.texts.contains(name);
            text += rules.starts.value(name);
        }
    }
    return text.left(limit);
}

// Returns the parts named BEGINNING1.xml, BEGINNING2.xml and so on, sorted by number. A missing number counts
// as 0.
QStringList numberedParts(const QList<zipFile::Member> &members, const QString &beginning)
{
    QMultiMap<qint64, QString> parts;
    for (const zipFile::Member &member : members) {
        if (member.name.startsWith(beginning) && member.name.endsWith(".xml"))
            parts.insert(leadingNumber(member.name.sliced(beginning.size())).value_or(0), member.name);
    }
    return parts.values();
}
}

QString officeText(zipFile &document, qsizetype limit)
{
    // The first format with any text is used.
    const struct {
        const char *parts;
        const TextRules &rules;
    } formats[] = {
        {"word/document", wordRules()}, {"content", openDocumentRules()}, {"ppt/slides/slide", slideRules()},
        {"xl/sharedStrings", workbookRules()},
        {"xl/worksheets/sheet", workbookRules()}, // some programs store texts in the cells
    };
    const QList<zipFile::Member> members = document.members();
    QString text;
    for (const auto &format : formats) {
        for (const QString &part : numberedParts(members, format.parts)) {
            if (text.size() < limit)
                text += textOf(document.read(part).value_or(QByteArray()), format.rules, limit - text.size());
        }
        if (!text.isEmpty())
            break;
    }
    return text;
}
