#include "helper/documents/htmltext.h"

#include "core/text/strings.h"
#include "helper/documents/documentrecords.h"
#include "metadata/readers/plaintext.h"

#include <QRegularExpression>
#include <QSet>
#include <QStringDecoder>
#include <QTextDocument>

namespace {
// Web pages often declare the wrong encoding, and what they call Latin-1 is really Windows-1252.
QString decodedPage(const QByteArray &bytes, bool isCut)
{
    constexpr char escape = '\x1B'; // ISO-2022-JP uses it to write Japanese in ASCII
    if (!isValidUtf8(bytes) || bytes.contains(escape)) {
        QStringDecoder declared = QStringDecoder::decoderForHtml(bytes);
        const QByteArrayList guessed = {"UTF-8", "ISO-8859-1", "US-ASCII"};
        if (declared.isValid() && !guessed.contains(declared.name()))
            return declared(bytes);
    }
    return decodedPlainText(bytes, isCut);
}

// Removes comments, scripts, styles and titles. They aren't part of the visible text, and may contain what
// looks like tags.
QString withoutCode(const QString &page)
{
    static const QRegularExpression start(
        R"(<!--|<(script|style|title)(?=[\s>])(?!\s*/>))", QRegularExpression::CaseInsensitiveOption);
    QString kept;
    qsizetype done = 0;
    for (const QRegularExpressionMatch &code : start.globalMatch(page)) {
        if (code.capturedStart() < done)
            continue;
        const QString ending = code.capturedLength(1) ? "</" + code.captured(1) : "-->";
        const qsizetype last = page.indexOf(ending, code.capturedStart(), Qt::CaseInsensitive);
        const qsizetype end = last < 0 ? -1 : page.indexOf('>', last);
        if (end < 0)
            break;
        kept += QStringView(page).sliced(done, code.capturedStart() - done);
        done = end + 1;
    }
    return kept + page.sliced(done);
}

// A quoted attribute may contain ">". If a tag never ends, no tags are found after it.
QRegularExpression tagThatBegins(const QString &pattern)
{
    return QRegularExpression('<' + pattern + R"((?:=\s*+"[^"]*+"|=\s*+'[^']*+'|[^>])*+(*COMMIT)>)",
        QRegularExpression::CaseInsensitiveOption);
}

// Returns -1 if there is no such tag.
qsizetype endOfTag(const QString &page, const QString &name, qsizetype from)
{
    return tagThatBegins(name + R"((?=[\s>]))").match(page, from).capturedEnd();
}

// Extracts the text of a page, with one line for each block. QTextDocument would also lay out the page, which
// takes minutes for a list of ten thousand items or a page without closing tags.
class VXHTMLConverter {
public:
    QString convert(const QString &markup, qsizetype enough);

private:
    void addWords(QStringView words);
    void endLine();
    void pass(const QString &tag, bool isEnd);

    QString m_text; // with entities still encoded
    bool m_isPreformatted = false;
};

void VXHTMLConverter::addWords(QStringView words)
{
    for (const QChar c : words) {
        if (c == u'<') // not part of a tag
            m_text += "&lt;";
        else if (m_isPreformatted || !c.isSpace() || c == QChar::Nbsp)
            m_text += c;
        else if (!m_text.isEmpty() && !m_text.back().isSpace())
            m_text += ' ';
    }
}

void VXHTMLConverter::endLine()
{
    if (m_text.endsWith(' '))
        m_text.chop(1);
    if (!m_text.isEmpty() && !m_text.endsWith('\n'))
        m_text += '\n';
}

void VXHTMLConverter::pass(const QString &tag, bool isEnd)
{
    static const QSet<QString> blocks{"address", "article", "aside", "blockquote", "body", "caption",
        "center", "dd", "details", "dialog", "dir", "div", "dl", "dt", "fieldset", "figcaption", "figure",
        "footer", "form", "h1", "h2", "h3", "h4", "h5", "h6", "header", "hr", "legend", "li", "main", "menu",
        "nav", "ol", "option", "p", "pre", "section", "select", "summary", "table", "td", "textarea", "th",
        "tr", "ul"};
    if (blocks.contains(tag))
        endLine();
    else if (tag == "br")
        m_text += '\n';
    if (tag == "pre")
        m_isPreformatted = !isEnd;
}

QString VXHTMLConverter::convert(const QString &markup, qsizetype enough)
{
    static const QRegularExpression tag = tagThatBegins("(/?)([a-z!?][a-z0-9]*+)");
    qsizetype done = 0;
    for (const QRegularExpressionMatch &match : tag.globalMatch(markup)) {
        addWords(QStringView(markup).sliced(done, match.capturedStart() - done));
        pass(match.captured(2).toLower(), match.capturedLength(1) > 0);
        done = m_text.size() > enough ? markup.size() : match.capturedEnd();
        if (done == markup.size())
            break;
    }
    static const QRegularExpression endlessTag("</?[a-z!?]", QRegularExpression::CaseInsensitiveOption);
    const qsizetype cut = markup.indexOf(endlessTag, done);
    addWords(QStringView(markup).sliced(done, (cut < 0 ? markup.size() : cut) - done));
    QTextDocument document; // decodes the entities
    document.setHtml("<pre>" + m_text);
    return document.toPlainText().trimmed();
}
}

// The markup before and after the start of the first paragraph.
struct PageBody {
    QString start, content;
};

QString webPageIn(const QString &path)
{
    constexpr quint32 largestPage = 16 << 20; // headers may contain whole pictures and programs
    const QByteArray bytes = firstBytesOf(path, largestPage);
    return decodedPage(bytes, bytes.size() == largestPage);
}

static PageBody bodyOf(const QString &path)
{
    const QString page = withoutCode(webPageIn(path));
    const qsizetype body = endOfTag(page, "body", 0);
    if (body < 0)
        return {};
    const qsizetype paragraph = std::max(body, endOfTag(page, "p", body));
    return {page.sliced(body, paragraph - body), page.sliced(paragraph)};
}

QString miGetContentOfHTML(const QString &path)
{
    return bodyOf(path).content;
}

QString excerptOfWebPage(const QString &path, quint32 limit)
{
    const PageBody body = bodyOf(path);
    const QString text = extractTextFromHTML(body.content, limit);
    if (text.size() >= limit)
        return beginningOf(text, limit);
    const QString whole = extractTextFromHTML(body.start) + '\n' + text;
    return whole.right(limit).trimmed();
}

QString extractTextFromHTML(const QString &html, quint32 limit)
{
    constexpr qsizetype longest = 256 << 10, longestEntity = 12;
    const qsizetype enough = limit ? limit * longestEntity : longest;
    return VXHTMLConverter().convert(withoutCode(html).left(longest), enough);
}
