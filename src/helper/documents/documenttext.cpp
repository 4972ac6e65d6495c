/*
 * Extracts plain text from office documents, either with the project's own readers or by running a
 * command line tool. For word processing documents the first bytes alone choose the reader. For
 * the others the suffix comes first, and then the first bytes. Both public functions cut the
 * result to the limit at the end, because the tools and the plain text reader aren't told about
 * it.
 */
#include "helper/documents/documenttext.h"

#include "core/files/fileengine.h"
#include "core/formats/zipfile.h"
#include "core/text/strings.h"
#include "helper/documents/documentrecords.h"
#include "helper/documents/htmltext.h"
#include "helper/documents/officetext.h"
#include "helper/documents/rtftext.h"
#include "metadata/readers/plaintext.h"
#include "platform/system/childprocess.h"

#include <QHash>
#include <QRegularExpression>

// Runs a tool that prints a document's text. Null if the tool is missing or fails.
static QString textByTool(const char *name, const QStringList &arguments)
{
    const QString tool = platform::findProgram(name);
    if (tool.isEmpty())
        return {};
    const auto result = platform::runChild(tool, arguments, longestToolTime());
    return result.exitCode == 0 ? QString::fromUtf8(result.output) : QString();
}

static constexpr QByteArrayView compoundFileMark = "\xD0\xCF\x11\xE0"; // marks old, binary office formats

// Some programs save web pages as "report.doc", and people do the same with plain notes.
static QString textOfMisnamedFile(const QString &path, quint32 limit)
{
    const QString text = webPageIn(path);
    if (text.contains(QChar::Null)) // another format
        return {};
    // A page is recognised by "<" as its first visible character; anything else is returned as
    // plain text, uncut.
    return text.trimmed().startsWith('<') ? extractTextFromHTML(text, limit) : text;
}

static QString documentText(const QString &path, quint32 limit)
{
    constexpr quint64 largestFile = 256 << 20;
    constexpr quint32 longestMark = 8;
    const QByteArray beginning = firstBytesOf(path, longestMark);
    if (beginning.startsWith("{\\rtf")) {
        QByteArray content;
        return feLoadFile(path, &content, largestFile) == 0 ? rtfText(content, limit) : QString();
    }
    if (beginning.startsWith(compoundFileMark))
        return textByTool("catdoc", {"-w", "-dutf-8", path});
    // Zip archives begin with "PK", and the newer office formats are such archives. What has none
    // of the three marks is treated as a web page or plain text.
    if (!beginning.startsWith("PK"))
        return textOfMisnamedFile(path, limit);
    const auto archive = zipFile::open(path);
    return archive ? officeText(*archive, limit) : QString();
}

QByteArray pmrThumbGetRTFContent(const QString &path, quint32 limit, tmMediaInfo *)
{
    // A limit of 0 gives an empty result here, although extractTextFromHTML takes 0 as no limit.
    return PMRStringGetUTF8Bytes(beginningOf(documentText(path, limit), limit));
}

// Removes empty cells and lines, because tables have lots of them.
static QString withoutBlankRuns(QString text)
{
    static const QRegularExpression lineEnds(R"([ \t]?[\f\r\n]\s*)"), tabs(R"(\t{2,})");
    // Tabs must be merged first, because lineEnds removes just one blank before a line end.
    // "a\t\t\t\n\nb" becomes "a\t\n\nb" and then "a\nb"; in the other order a tab would stay
    // behind "a".
    return text.replace(tabs, "\t").replace(lineEnds, "\n").trimmed();
}

static QString wholeOfficeText(const QString &path, qsizetype limit)
{
    static const QHash<QString, const char *> tools = {
        {"pages", "pages2text"}, {"numbers", "numbers2text"}, {"key", "key2text"}};
    // For other suffixes the table returns a null pointer, and the content decides.
    if (const char *tool = tools.value(path.section('.', -1).toLower()))
        return textByTool(tool, {path});
    // Cells are separated by tabs and sheets by line ends, which withoutBlankRuns can then merge.
    if (firstBytesOf(path, compoundFileMark.size()) == compoundFileMark)
        return textByTool("xls2csv", {"-dutf-8", "-q0", "-c\t", "-b\n", path});
    const auto archive = zipFile::open(path);
    return archive ? officeText(*archive, limit) : QString();
}

QString officeDocumentText(const QString &path, quint32 limit)
{
    return beginningOf(withoutBlankRuns(wholeOfficeText(path, limit)), limit);
}
