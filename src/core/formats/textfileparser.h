#pragma once

#include "core/files/readcache.h"

#include <QString>
#include <QStringDecoder>
#include <memory>

struct gzFile_s;

// The text of a file that was cut off within a character of UTF-8, without that. Any other stays as it is.
QByteArrayView withoutCutCharacter(QByteArrayView text);

// Reads a text file line by line: plain, gzip-compressed (".gz"), UTF-16 or quoted-printable mail text. A
// line longer than 32 KB comes in pieces.
class TextFileParser {
public:
    static std::unique_ptr<TextFileParser> openTextFile(const QString &path);
    static std::unique_ptr<TextFileParser> openUTF16TextFile(const QString &path);
    // For the lists of other programs, read by readLine(): a line comes whole up to 64 MB, and CR LF ends one
    // line in every kind of file. The encoding is that of a byte order mark or an XML declaration, else
    // UTF-8, and for a line that is not, this one.
    static std::unique_ptr<TextFileParser> openForeignList(
        const QString &path, TextEncoding otherwise = TextEncoding::MacRoman);
    ~TextFileParser();
    TextFileParser(const TextFileParser &) = delete;

    QString readLine(); // null at the end
    QString readLineUTF16();
    QString readLineUTF7();
    quint32 readPointer() const { return quint32(readOffset); }
    // At the end: whether the file could not be opened, or not read up to its end, or was cut off there.
    bool hasFailed() const { return m_hasFailed; }
    void closeTextFile();

    static QString makeString(QByteArrayView bytes);
    static QString quotedPrintableDecode(const QString &text);
    static QString makeStringFromUTF7(QByteArrayView bytes);

private:
    explicit TextFileParser(const QString &path);
    QByteArrayView unread(); // what the window still holds, or else its next content; empty at the end
    void fillWindow();
    int nextByte(); // -1 at the end
    void skipPartner(int lineEnd);
    QByteArray cutLine(const QByteArray &line);

    QString readWholeLine();
    QString decoded(QByteArrayView line);

    bool isGZip = false;
    bool isUTF16 = false;
    bool isBigEndian = false;
    gzFile_s *theOpenGZFile = nullptr;
    rcReadCache rdCache; // of a gzip file, what was unpacked last
    quint64 readOffset = 0;
    QByteArray restOfLine; // of one that was too long
    bool m_hasFailed = false;

    bool m_isForeignList = false;
    TextEncoding m_otherwise = TextEncoding::MacRoman;
    QStringDecoder m_declared; // invalid for UTF-8, and when the file names no encoding
    int m_lastLineEnd = -1;
};
