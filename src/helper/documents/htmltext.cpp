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
    if (!isValidUtf8(bytes)) {
        QStringDecoder declared = QStringDecoder::decoderForHtml(bytes);
        const QByteArrayList guessed = {"UTF-8", "ISO-8859-1", "US-ASCII"};
        if (declared.isValid() && !guessed.contains(declared.name()))
            return declared(bytes);
    }
    return decodedPlainText(bytes, isCut);
}

// -1 when there is no such tag. A quoted attribute may hold ">".
qsizetype endOfTag(const QString &page, const QString &name, qsizetype from)
{
    const QRegularExpression tag('<' + name + R"((?=[\s>])(?:=\s*+"[^"]*+"|=\s*+'[^']*+'|[^>])*+>)",
        QRegularExpression::CaseInsensitiveOption);
    return tag.match(page, from).capturedEnd();
}
}

QString miGetContentOfHTML(const QString &path)
{
    constexpr quint32 largestPage = 16 << 20; // heads hold whole pictures and programs
    const QByteArray bytes = firstBytesOf(path, largestPage);
    const QString page = decodedPage(bytes, bytes.size() == largestPage);
    const qsizetype body = endOfTag(page, "body", 0);
    return body < 0 ? QString() : page.sliced(std::max(body, endOfTag(page, "p", body)));
}

QString extractTextFromHTML(const QString &html)
{
    constexpr qsizetype longest = 256 << 10;
    VXHTMLConverter document;
    document.setHtml(html.left(longest));
    return document.toPlainText().remove(QChar::ObjectReplacementCharacter).trimmed();
}
