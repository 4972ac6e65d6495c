#include "helper/documents/htmltext.h"

#include "core/text/strings.h"
#include "metadata/readers/plaintext.h"

#include <QRegularExpression>
#include <QStringDecoder>
#include <QTextDocument>

namespace {
class VXHTMLConverter : public QTextDocument {
protected:
    QVariant loadResource(int, const QUrl &) override { return {}; }
};

// Pages are often wrong about themselves, and what they call Latin-1 is Windows-1252.
QString decodedPage(const QByteArray &bytes, bool isCut)
{
    constexpr char escape = '\x1B'; // by which ISO-2022-JP writes Japanese in ASCII
    if (!isValidUtf8(bytes) || bytes.contains(escape)) {
        QStringDecoder declared = QStringDecoder::decoderForHtml(bytes);
        const QByteArrayList guessed = {"UTF-8", "ISO-8859-1", "US-ASCII"};
        if (declared.isValid() && !guessed.contains(declared.name()))
            return declared(bytes);
    }
    return decodedPlainText(bytes, isCut);
}

// Qt takes a "<" in a script for a tag, and then loses the text behind it. Nor is a tag in these one of the
// page.
QString withoutCode(const QString &page)
{
    static const QRegularExpression start(
        R"(<!--|<(script|style)(?=[\s>]))", QRegularExpression::CaseInsensitiveOption);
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

// -1 when there is no such tag. A quoted attribute may hold ">". One that never ends is the last.
qsizetype endOfTag(const QString &page, const QString &name, qsizetype from)
{
    const QRegularExpression tag('<' + name + R"((?=[\s>])(?:=\s*+"[^"]*+"|=\s*+'[^']*+'|[^>])*+(*COMMIT)>)",
        QRegularExpression::CaseInsensitiveOption);
    return tag.match(page, from).capturedEnd();
}
}

QString webPageIn(const QString &path)
{
    constexpr quint32 largestPage = 16 << 20; // heads hold whole pictures and programs
    const QByteArray bytes = firstBytesOf(path, largestPage);
    return decodedPage(bytes, bytes.size() == largestPage);
}

QString miGetContentOfHTML(const QString &path)
{
    const QString page = withoutCode(webPageIn(path));
    const qsizetype body = endOfTag(page, "body", 0);
    return body < 0 ? QString() : page.sliced(std::max(body, endOfTag(page, "p", body)));
}

// In growing portions, since elements that are never closed take minutes when they are thousands.
QString extractTextFromHTML(const QString &html, quint32 limit)
{
    constexpr qsizetype shortest = 4 << 10, longest = 256 << 10;
    constexpr qsizetype nearTheCut = 32; // may be half an entity
    const QString markup = withoutCode(html);
    for (qsizetype length = limit ? shortest : longest;; length *= 4) {
        VXHTMLConverter document;
        document.setHtml(markup.left(length));
        const QString text = document.toPlainText().remove(QChar::ObjectReplacementCharacter).trimmed();
        if (length >= qMin(markup.size(), longest) || text.size() > limit + nearTheCut)
            return text;
    }
}
