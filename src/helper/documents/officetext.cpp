#include "helper/documents/officetext.h"

#include "core/formats/zipfile.h"

#include <QHash>
#include <QSet>
#include <QXmlStreamReader>

namespace {
// Names of elements, with their prefix as every program writes it.
struct TextRules {
    QSet<QString> texts; // whose characters are text
    QHash<QString, QString> starts; // what an element stands for
    QHash<QString, QString> ends;
    QSet<QString> skipped; // with all that is in them
};

const TextRules &wordRules()
{
    static const TextRules rules{{"w:t"},
        {{"w:tab", "\t"}, {"w:br", "\n"}, {"w:cr", "\n"}, {"w:noBreakHyphen", "-"}}, {{"w:p", "\n"}},
        {"w:pPr", "w:del", "mc:Fallback"}}; // tab stops; deleted text; the same text for old programs
    return rules;
}

const TextRules &openDocumentRules()
{
    static const TextRules rules{{"text:p", "text:h"},
        {{"text:tab", "\t"}, {"text:line-break", "\n"}, {"text:s", " "}},
        {{"text:p", "\n"}, {"text:h", "\n"}}, {"office:annotation", "text:tracked-changes", "text:note"}};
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
}

QString officeText(zipFile &document, qsizetype limit)
{
    for (const zipFile::Member &member : document.members()) {
        const bool isWord = member.name.startsWith("word/document") && member.name.endsWith(".xml");
        if (!isWord && member.name != "content.xml")
            continue;
        const auto content = document.read(member.name);
        return content ? textOf(*content, isWord ? wordRules() : openDocumentRules(), limit) : QString();
    }
    return {};
}
