#include "core/formats/textfileparser.h"

#include "core/files/fileengine.h"
#include "core/text/strings.h"

#include <zlib.h>

static constexpr quint32 windowSize = 65536;
static constexpr qsizetype longestLine = 32768;

static bool isLineEnd(int byte)
{
    return byte == '\r' || byte == '\n';
}

static bool isText(int byte)
{
    static constexpr int groupSeparator = 29; // stands between fields in some lists
    return byte >= ' ' || byte == '\t' || byte == groupSeparator;
}

std::unique_ptr<TextFileParser> TextFileParser::openTextFile(const QString &path)
{
    return std::unique_ptr<TextFileParser>(new TextFileParser(path));
}

std::unique_ptr<TextFileParser> TextFileParser::openUTF16TextFile(const QString &path)
{
    std::unique_ptr<TextFileParser> parser = openTextFile(path);
    parser->isUTF16 = true;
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
        if (!theOpenGZFile)
            feCloseFile(file);
        return;
    }
    rcOpenCache(rdCache, file, windowSize);
    if (rdCache.rcCache.startsWith("\xFF\xFE")) {
        isUTF16 = true;
        readOffset = 2;
    } else if (rdCache.rcCache.startsWith("\xEF\xBB\xBF")) {
        readOffset = 3;
    }
}

TextFileParser::~TextFileParser()
{
    closeTextFile();
}

void TextFileParser::closeTextFile()
{
    if (theOpenGZFile)
        gzclose(theOpenGZFile);
    theOpenGZFile = nullptr;
    rcCloseCacheAndFile(rdCache);
    restOfLine.clear();
}

int TextFileParser::nextByte()
{
    if (isGZip)
        return theOpenGZFile ? gzgetc(theOpenGZFile) : -1;
    const quint64 inWindow = readOffset - rdCache.rcCacheFileOffset;
    if (inWindow < rdCache.rcCacheUsed) {
        ++readOffset;
        return quint8(rdCache.rcCache.constData()[inWindow]);
    }
    quint8 byte = 0;
    if (rcReadFromCache(rdCache, readOffset, 1, &byte) != 0)
        return -1;
    ++readOffset;
    return byte;
}

// A line may end with CR LF or LF CR. In gzip files both end one.
void TextFileParser::skipPartner(int lineEnd)
{
    if (isGZip)
        return;
    const quint64 here = readOffset;
    const int next = nextByte();
    if (!isLineEnd(next) || next == lineEnd)
        readOffset = here;
}

QByteArray TextFileParser::cutLine(const QByteArray &line)
{
    const QByteArray piece = cutUtf8(line, longestLine);
    restOfLine = line.sliced(piece.size());
    return piece;
}

QString TextFileParser::readLine()
{
    if (isUTF16)
        return readLineUTF16();
    QByteArray line = std::exchange(restOfLine, {});
    for (int byte = nextByte(); byte >= 0; byte = nextByte()) {
        if (isLineEnd(byte)) {
            skipPartner(byte);
            return makeString(line);
        }
        if (isText(byte))
            line.append(char(byte));
        if (line.size() > longestLine)
            return makeString(cutLine(line));
    }
    return line.isEmpty() ? QString() : makeString(line);
}

QString TextFileParser::readLineUTF16()
{
    QString line("");
    while (true) {
        const int low = nextByte(), high = nextByte();
        if (high < 0)
            return line.isEmpty() ? QString() : line;
        if (high == 0 && isLineEnd(low))
            return line;
        line.append(QChar(low | high << 8));
    }
}

QString TextFileParser::readLineUTF7()
{
    QByteArray line = std::exchange(restOfLine, {});
    for (int byte = nextByte(); byte >= 0; byte = nextByte()) {
        if (isLineEnd(byte)) {
            skipPartner(byte);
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
    const qsizetype end = bytes.indexOf('\0');
    const QString text = PMRStringFromUTF8(end < 0 ? bytes : bytes.first(end));
    return text.isNull() ? QString("") : text;
}

static int hexDigit(char c)
{
    const int digit = QByteArrayView("0123456789ABCDEFabcdef").indexOf(c);
    return digit < 16 ? digit : digit - 6;
}

QString TextFileParser::quotedPrintableDecode(const QString &text)
{
    if (text.startsWith("--")) // between the parts of a mail
        return text;
    const QByteArray encoded = text.toUtf8();
    QByteArray bytes;
    for (qsizetype i = 0; i < encoded.size(); ++i) {
        if (encoded[i] != '=') {
            bytes.append(encoded[i] == '_' ? ' ' : encoded[i]);
            continue;
        }
        const int high = i + 2 < encoded.size() ? hexDigit(encoded[i + 1]) : -1;
        const int low = high < 0 ? -1 : hexDigit(encoded[i + 2]);
        if (low < 0)
            return text;
        bytes.append(char(high << 4 | low));
        i += 2;
    }
    return isValidUtf8(bytes) ? makeString(bytes) : text;
}

QString TextFileParser::makeStringFromUTF7(QByteArrayView bytes)
{
    return quotedPrintableDecode(makeString(bytes));
}
