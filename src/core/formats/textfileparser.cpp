/*
 * Reads text files line by line, plain or gzipped, through a window of bytes that moves along with
 * readOffset. The constructor opens the file and skips a byte order mark, which also decides
 * whether the text is UTF-16. The line readers take their bytes from the window, find the line
 * ends and decode each line by itself. A null string means the end of the file, while an empty
 * line is empty but not null. Lines that are too long come in pieces, with the remainder kept in
 * restOfLine for the next call.
 */
#include "core/formats/textfileparser.h"

#include "core/files/fileengine.h"
#include "core/formats/xmlscanning.h"
#include "core/text/strings.h"

#include <zlib.h>

static constexpr quint32 windowSize = 65536;
static constexpr qsizetype longestLine = 32768;
static constexpr qsizetype longestForeignLine = 64 << 20; // a small gzip file can unpack to any size

static bool isLineEnd(int byte)
{
    return byte == '\r' || byte == '\n';
}

// Other control characters are dropped from lines. Bytes from 0x80 on pass, as they can belong to
// a character of several bytes.
static bool isText(int byte)
{
    static constexpr int groupSeparator = 29; // separates fields in some lists
    return byte >= ' ' || byte == '\t' || byte == groupSeparator;
}

// The encoding named in an XML declaration. Invalid for UTF-8, and for encodings with more than one byte per
// character.
static QStringDecoder declaredEncoding(QByteArrayView start)
{
    if (!start.startsWith("<?xml"))
        return {};
    // If the declaration isn't closed, indexOf() returns -1 and this leaves an empty string, so no
    // encoding is found.
    const QString declaration = QString::fromLatin1(start.first(qMax(0, start.indexOf("?>"))));
    QString name = xmlAttribute(declaration, "encoding", "\"");
    if (name.isEmpty())
        name = xmlAttribute(declaration, "encoding", "'");
    if (name.isEmpty() || name.startsWith("utf", Qt::CaseInsensitive))
        return {};
    // Programs that declare Latin-1 often use characters that only the Windows encoding has.
    const bool isLatin1 = name.compare("iso-8859-1", Qt::CaseInsensitive) == 0;
    // Stateless, because each line is decoded by itself and must not be influenced by the end of
    // the one before.
    return QStringDecoder(
        isLatin1 ? "windows-1252" : name.toLatin1().constData(), QStringDecoder::Flag::Stateless);
}

// Goes back over at most three bytes to the one that begins the last character. In a text that
// ends with E2 82, E2 announces three bytes but only two are there, so both are removed.
QByteArrayView withoutCutCharacter(QByteArrayView text)
{
    constexpr qsizetype longest = 3;
    const auto isAscii = [](char c) { return quint8(c) < 0x80; };
    for (qsizetype size = 1; size <= qMin(longest, text.size()); ++size) {
        const quint8 first = quint8(text[text.size() - size]);
        if ((first & 0xC0) == 0x80)
            continue; // this byte is in the middle of the character
        const qsizetype wanted = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : first >= 0xC0 ? 2 : 1;
        const QByteArrayView before = text.chopped(size);
        // The rest must contain a character beyond ASCII. Pure ASCII wouldn't prove that the text
        // is UTF-8, and the last byte could be a whole character of another encoding.
        const bool isUtf8 = isValidUtf8(before) && !std::all_of(before.begin(), before.end(), isAscii);
        return size < wanted && isUtf8 ? before : text;
    }
    return text;
}

// Returns a parser even if the file can't be opened.
std::unique_ptr<TextFileParser> TextFileParser::openTextFile(const QString &path)
{
    return std::unique_ptr<TextFileParser>(new TextFileParser(path));
}

std::unique_ptr<TextFileParser> TextFileParser::openUTF16TextFile(const QString &path)
{
    std::unique_ptr<TextFileParser> parser = openTextFile(path);
    // For files without a byte order mark, which are then read as little-endian.
    parser->isUTF16 = true;
    return parser;
}

std::unique_ptr<TextFileParser> TextFileParser::openForeignList(const QString &path, TextEncoding otherwise)
{
    std::unique_ptr<TextFileParser> parser = openTextFile(path);
    parser->m_isForeignList = true;
    parser->m_otherwise = otherwise;
    // unread() doesn't advance, so the declaration is still returned as part of the first line.
    parser->m_declared = declaredEncoding(parser->unread());
    return parser;
}

TextFileParser::TextFileParser(const QString &path)
    : isGZip(path.endsWith(".gz", Qt::CaseInsensitive))
{
    int file = -1;
    if (feOpenExistingFilePath(path, &file, false) != 0)
        return;
    if (isGZip) {
        theOpenGZFile = gzdopen(file, "r");
        // gzdopen() takes over the file only if it succeeds.
        if (!theOpenGZFile)
            feCloseFile(file);
        rdCache.rcCache.resize(windowSize);
    } else {
        rcOpenCache(rdCache, file, windowSize);
    }
    const QByteArrayView start = unread();
    isBigEndian = start.startsWith("\xFE\xFF");
    isUTF16 = isBigEndian || start.startsWith("\xFF\xFE");
    if (isUTF16)
        readOffset = 2;
    else if (start.startsWith("\xEF\xBB\xBF"))
        readOffset = 3;
}

TextFileParser::~TextFileParser()
{
    closeTextFile();
}

void TextFileParser::closeTextFile()
{
    // This also closes the file that gzdopen() took over.
    if (theOpenGZFile)
        gzclose(theOpenGZFile);
    theOpenGZFile = nullptr;
    rcCloseCacheAndFile(rdCache);
    restOfLine.clear();
}

// The bytes from readOffset to the end of the window, which is refilled first if it is used up.
// Empty at the end of the file or after an error. The view points into the cache, so it is valid
// only until the next refill.
QByteArrayView TextFileParser::unread()
{
    const auto isRead = [this] { return readOffset >= rdCache.rcCacheFileOffset + rdCache.rcCacheUsed; };
    if (isRead())
        fillWindow();
    if (isRead())
        return {};
    const QByteArrayView window(rdCache.rcCache.constData(), rdCache.rcCacheUsed);
    // If the window starts at 65536 and holds 100 bytes, a readOffset of 65540 skips 4 and leaves
    // 96.
    return window.sliced(qsizetype(readOffset - rdCache.rcCacheFileOffset));
}

void TextFileParser::fillWindow()
{
    if (!theOpenGZFile) {
        const int result = rcReadIntoCache(rdCache, readOffset);
        // Getting nothing before the end of the file counts as a failure, too. The flag stays set
        // once something has failed.
        m_hasFailed |= result != 0 || (rdCache.rcCacheUsed == 0 && readOffset < rdCache.rcFileSize);
        return;
    }
    const int unpacked = gzread(theOpenGZFile, rdCache.rcCache.data(), windowSize);
    // gzread() continues where it stopped, so the new window starts at readOffset. This holds
    // because unread() refills only when the old window is used up.
    rdCache.rcCacheFileOffset = readOffset;
    // gzread() returns -1 on errors, which becomes an empty window and so ends the reading.
    rdCache.rcCacheUsed = quint32(qMax(0, unpacked));
    int error = Z_OK;
    gzerror(theOpenGZFile, &error);
    m_hasFailed |= error != Z_OK && error != Z_STREAM_END;
}

int TextFileParser::nextByte()
{
    const QByteArrayView rest = unread();
    if (rest.isEmpty())
        return -1;
    ++readOffset;
    // Without the cast, bytes from 0x80 on could be negative and look like the end of the file.
    return quint8(rest.front());
}

// A line can end with CR LF or LF CR. In gzip files, that counts as two line ends.
void TextFileParser::skipPartner(int lineEnd)
{
    if (isGZip)
        return;
    const QByteArrayView rest = unread();
    // Two equal line ends stand for an empty line, so only a different one is skipped.
    if (!rest.isEmpty() && isLineEnd(rest.front()) && rest.front() != lineEnd)
        ++readOffset;
}

QByteArray TextFileParser::cutLine(const QByteArray &line)
{
    const QByteArray piece = cutUtf8(line, m_isForeignList ? longestForeignLine : longestLine);
    restOfLine = line.sliced(piece.size());
    return piece;
}

QString TextFileParser::readLine()
{
    if (isUTF16)
        return readLineUTF16();
    if (m_isForeignList)
        return readWholeLine();
    QByteArray line = std::exchange(restOfLine, {});
    for (int byte = nextByte(); byte >= 0; byte = nextByte()) {
        if (isLineEnd(byte)) {
            skipPartner(byte);
            return makeString(line);
        }
        if (isText(byte))
            line.append(char(byte));
        // A longer line is returned in pieces. The next call starts with the rest.
        if (line.size() > longestLine)
            return makeString(cutLine(line));
    }
    return line.isEmpty() ? QString() : makeString(line);
}

QString TextFileParser::readLineUTF16()
{
    QString line("");
    while (line.size() < longestForeignLine) {
        const int first = nextByte(), second = nextByte();
        // Also drops a single byte left over at the end.
        if (second < 0)
            return line.isEmpty() ? QString() : line;
        const char16_t unit = char16_t(isBigEndian ? first << 8 | second : first | second << 8);
        // In foreign lists, a line end directly after a different one is its second half and is
        // skipped. Forgetting it right away makes CR LF CR LF two line ends, not three or one. In
        // other files, CR and LF each end a line.
        const int lastLineEnd = std::exchange(m_lastLineEnd, -1);
        if (!isLineEnd(unit)) {
            if (!m_isForeignList || isText(unit))
                line.append(QChar(unit));
        } else if (!m_isForeignList || lastLineEnd < 0 || lastLineEnd == unit) {
            m_lastLineEnd = unit;
            return line;
        }
    }
    return line;
}

QString TextFileParser::readWholeLine()
{
    QByteArray begun = std::exchange(restOfLine, {}); // the beginning of the line, from earlier buffers
    for (QByteArrayView rest = unread(); !rest.isEmpty(); rest = unread()) {
        const auto end = std::find_if(rest.begin(), rest.end(), isLineEnd);
        const QByteArrayView line = rest.first(end - rest.begin());
        readOffset += quint64(line.size());
        const int lastLineEnd = std::exchange(m_lastLineEnd, -1);
        if (end == rest.end()) {
            // The window ends before the line does, so this part is copied before unread()
            // replaces the window.
            begun.append(line);
            if (begun.size() > longestForeignLine)
                return decoded(cutLine(begun));
            continue;
        }
        ++readOffset;
        if (line.isEmpty() && lastLineEnd >= 0 && lastLineEnd != *end)
            continue; // the second half of CR LF
        m_lastLineEnd = *end;
        // A line that lies within one window is decoded from there without a copy.
        return decoded(begun.isEmpty() ? line : begun.append(line));
    }
    if (begun.isEmpty())
        return {};
    // The file ends without a line end and may have been cut within a character. If so, the
    // incomplete character is dropped and the file counts as failed. A declared encoding isn't
    // UTF-8, so that check doesn't apply to it.
    const QByteArrayView whole = m_declared.isValid() ? begun : withoutCutCharacter(begun);
    m_hasFailed |= whole.size() < begun.size();
    return decoded(whole);
}

QString TextFileParser::decoded(QByteArrayView line)
{
    QString text;
    if (m_declared.isValid())
        text = m_declared.decode(line);
    else
        text = decodedText(line, isValidUtf8(line) ? TextEncoding::UTF8 : m_otherwise);
    text.removeIf([](QChar c) { return !isText(c.unicode()); });
    return text.isNull() ? QString("") : text;
}

QString TextFileParser::readLineUTF7()
{
    QByteArray line = std::exchange(restOfLine, {});
    for (int byte = nextByte(); byte >= 0; byte = nextByte()) {
        if (isLineEnd(byte)) {
            skipPartner(byte);
            // A = at the end of a line means that it continues: "ab=" and "cd" become "abcd".
            if (!line.endsWith('='))
                return makeStringFromUTF7(line);
            line.chop(1);
        } else if (byte >= ' ' || byte == '\t') {
            line.append(char(byte));
        }
        if (line.size() > longestLine)
            return makeStringFromUTF7(cutLine(line));
    }
    return line.isEmpty() ? QString() : makeStringFromUTF7(line);
}

QString TextFileParser::makeString(QByteArrayView bytes)
{
    // The text ends at the first zero byte, which a decoded =00 can produce.
    const qsizetype end = bytes.indexOf('\0');
    const QString text = PMRStringFromUTF8(end < 0 ? bytes : bytes.first(end));
    return text.isNull() ? QString("") : text;
}

static int hexDigit(char c)
{
    const int digit = QByteArrayView("0123456789ABCDEFabcdef").indexOf(c);
    // Lowercase letters start at 16, so a is 16 - 6 = 10. For other characters, the -1 of
    // indexOf() is kept.
    return digit < 16 ? digit : digit - 6;
}

QString TextFileParser::quotedPrintableDecode(const QString &text)
{
    if (text.startsWith("--")) // separates the parts of an email
        return text;
    const QByteArray encoded = text.toUtf8();
    QByteArray bytes;
    for (qsizetype i = 0; i < encoded.size(); ++i) {
        if (encoded[i] != '=') {
            bytes.append(encoded[i] == '_' ? ' ' : encoded[i]);
            continue;
        }
        // Needs two more characters after the =. One malformed code makes the function return the
        // whole text unchanged.
        const int high = i + 2 < encoded.size() ? hexDigit(encoded[i + 1]) : -1;
        const int low = high < 0 ? -1 : hexDigit(encoded[i + 2]);
        if (low < 0)
            return text;
        bytes.append(char(high << 4 | low));
        i += 2;
    }
    // "=C3=A9" gives the bytes C3 A9, which are é. Bytes that aren't UTF-8 leave the text as it
    // was.
    return isValidUtf8(bytes) ? makeString(bytes) : text;
}

QString TextFileParser::makeStringFromUTF7(QByteArrayView bytes)
{
    return quotedPrintableDecode(makeString(bytes));
}
