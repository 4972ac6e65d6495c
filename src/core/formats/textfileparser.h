#pragma once

#include "core/files/readcache.h"

#include <QString>
#include <QStringDecoder>
#include <memory>

struct gzFile_s;

// Removes an incomplete UTF-8 character at the end of a text that was cut off. Any other text stays the same.
QByteArrayView withoutCutCharacter(QByteArrayView text);

// Reads a text file line by line. The file can be plain text, gzip-compressed (".gz"), UTF-16 or
// quoted-printable mail text. Lines longer than 32 KB are returned in pieces.
class TextFileParser {
public:
    static std::unique_ptr<TextFileParser> openTextFile(const QString &path);
    static std::unique_ptr<TextFileParser> openUTF16TextFile(const QString &path);
    // For lists from other programs. Read them with readLine(), which returns whole lines of up to 64 MB. CR
    // LF ends one line in every kind of file. The encoding comes from a byte order mark or an XML
    // declaration. Otherwise it is UTF-8, or `otherwise` for lines that aren't valid UTF-8.
    static std::unique_ptr<TextFileParser> openForeignList(
        const QString &path, TextEncoding otherwise = TextEncoding::MacRoman);
    ~TextFileParser();
    TextFileParser(const TextFileParser &) = delete;

    QString readLine(); // null at the end
    QString readLineUTF16();
    QString readLineUTF7();
    quint32 readPointer() const { return quint32(readOffset); }
    // At the end: true if the file couldn't be opened, couldn't be read to its end, or was cut off.
    bool hasFailed() const { return m_hasFailed; }
    void closeTextFile();

    static QString makeString(QByteArrayView bytes);
    static QString quotedPrintableDecode(const QString &text);
    static QString makeStringFromUTF7(QByteArrayView bytes);

private:
    explicit TextFileParser(const QString &path);
    QByteArrayView unread(); // the rest of the buffer, or the next part of the file; empty at the end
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
    rcReadCache rdCache; // for a gzip file: the data unpacked last
    quint64 readOffset = 0;
    QByteArray restOfLine; // of a line that was too long
    bool m_hasFailed = false;

    bool m_isForeignList = false;
    TextEncoding m_otherwise = TextEncoding::MacRoman;
    QStringDecoder m_declared; // invalid for UTF-8 and if the file names no encoding
    int m_lastLineEnd = -1;
};
