#pragma once

#include "core/files/readcache.h"

#include <QString>
#include <memory>

struct gzFile_s;

// Reads a text file line by line: plain, gzip-compressed (".gz"), UTF-16 or quoted-printable mail text. A
// line longer than 32 KB comes in pieces.
class TextFileParser {
public:
    static std::unique_ptr<TextFileParser> openTextFile(const QString &path);
    static std::unique_ptr<TextFileParser> openUTF16TextFile(const QString &path);
    ~TextFileParser();
    TextFileParser(const TextFileParser &) = delete;

    QString readLine(); // null at the end
    QString readLineUTF16();
    QString readLineUTF7();
    quint32 readPointer() const { return quint32(readOffset); }
    void closeTextFile();

    static QString makeString(QByteArrayView bytes);
    static QString quotedPrintableDecode(const QString &text);
    static QString makeStringFromUTF7(QByteArrayView bytes);

private:
    explicit TextFileParser(const QString &path);
    int nextByte(); // -1 at the end
    void skipPartner(int lineEnd);
    QByteArray cutLine(const QByteArray &line);

    bool isGZip = false;
    bool isUTF16 = false;
    gzFile_s *theOpenGZFile = nullptr;
    rcReadCache rdCache;
    quint64 readOffset = 0;
    QByteArray restOfLine; // of one that was too long
};
