/*
 * Feeds a file to the XML reader in portions, converted to UTF-8 where necessary. The constructor
 * of XmlFile decides from the first bytes whether the reader can decode the file itself. If not,
 * nextPortion() checks each portion, and readData() hands it out in pieces of the size asked for.
 * XmlExport uses one such file as its device.
 */
#include "importers/markup/xmlexport.h"

#include "core/files/readcache.h"
#include "core/formats/textfileparser.h"
#include "core/text/strings.h"

XmlFile::XmlFile(const QString &path)
    : m_file(path)
{
    constexpr qint64 longestDeclaration = 1024;
    open(ReadOnly);
    m_file.open(ReadOnly); // if this fails, the reader finds no document and reports an error
    const QByteArray start = m_file.peek(longestDeclaration);
    const QByteArray declaration = start.first(qMax(0, start.indexOf("?>"))).toLower();
    // In UTF-16, "<" is 3C 00 or 00 3C, so a zero byte appears within the first four bytes even
    // after a byte order mark.
    const bool isUtf16 = start.first(qMin(4, start.size())).contains('\0');
    m_isAsNamed = isUtf16 || (declaration.contains("encoding") && !declaration.contains("utf-8"));
}

qint64 XmlFile::readData(char *data, qint64 longest)
{
    if (m_place == m_portion.size()) {
        m_portion = nextPortion();
        m_place = 0;
    }
    const qsizetype length = qMin(qsizetype(longest), m_portion.size() - m_place);
    std::copy_n(m_portion.constData() + m_place, length, data);
    m_place += length;
    return length;
}

QByteArray XmlFile::nextPortion()
{
    constexpr qint64 portionSize = 65536;
    constexpr int mostFollowing = 3; // maximum number of bytes that can follow the first byte of a character
    QByteArray portion = m_file.read(portionSize);
    if (m_isAsNamed)
        return portion;
    char next = 0;
    // Completes a character split by the portion's end, since half of it would fail the UTF-8
    // check. If "é" (C3 A9) is split, A9 & C0 is 80, so A9 is added.
    for (int i = 0; i < mostFollowing && m_file.peek(&next, 1) == 1 && (next & 0xC0) == 0x80; ++i)
        portion += m_file.read(1);
    if (m_file.atEnd())
        portion.truncate(withoutCutCharacter(portion).size());
    // Once a portion has failed the check, all later ones are converted too.
    m_isFromWindows = m_isFromWindows || !isValidUtf8(portion);
    return m_isFromWindows ? decodedText(portion, TextEncoding::Windows1252).toUtf8() : portion;
}

XmlExport::XmlExport(const QString &path)
    : m_file(path)
{
    setDevice(&m_file);
    setNamespaceProcessing(false);
    refuseHarmfulDeclarations(QXmlStreamReader(XmlFile(path).read(longestBeginning)));
}

QString XmlExport::textInside()
{
    QString text;
    // The reader stands on the start tag, hence depth 1. For "<a>x<b>y</b></a>", it goes to 2, 1
    // and 0, and the text is "xy".
    for (int depth = 1; depth > 0 && !atEnd();) {
        const TokenType token = readNext();
        if (token == StartElement)
            ++depth;
        else if (token == EndElement)
            --depth;
        else if (token == Characters)
            text += this->text();
    }
    return text;
}

ImportOutcome XmlExport::outcome() const
{
    return {hasError() ? ImportOutcome::Trouble : ImportOutcome::Imported};
}
