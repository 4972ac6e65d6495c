/*
 * Reads the beginning of a file and decodes it. plainTextOf compares the file's size with the
 * bytes it got, so that the decoder knows whether the end may be cut.
 */
#include "metadata/readers/plaintext.h"

#include "core/base/userlocale.h"
#include "core/files/fileengine.h"
#include "core/text/unknownencoding.h"

#include <QStringDecoder>

QByteArray firstBytesOf(const QString &path, quint32 count)
{
    int file;
    if (feOpenExistingFilePath(path, &file, false) != 0)
        return {};
    // A file of 100 bytes gives 100, even if 256 are requested.
    QByteArray bytes(qsizetype(std::min<quint64>(count, feGetEOF(file))), '\0');
    quint64 done = 0;
    feReadFromFile(file, 0, quint64(bytes.size()), bytes.data(), &done);
    feCloseFile(file);
    // Empty but not null, because null means that the file couldn't be opened.
    return done ? bytes.first(qsizetype(done)) : QByteArray("");
}

QString decodedPlainText(QByteArrayView bytes, bool isCut)
{
    if (bytes.startsWith("\xFF\xFE") || bytes.startsWith("\xFE\xFF")) {
        const QString text = QStringDecoder(QStringDecoder::Utf16)(bytes);
        // A high surrogate at the end is half a character whose other half was cut off.
        return !text.isEmpty() && text.back().isHighSurrogate() ? text.chopped(1) : text;
    }
    return textOfUnknownEncoding(bytes, userLocale(), isCut);
}

std::optional<QString> plainTextOf(const QString &path, quint32 bytes)
{
    const QByteArray beginning = firstBytesOf(path, bytes);
    if (beginning.isNull())
        return {};
    return decodedPlainText(beginning, feGetFileSize(path) > quint64(beginning.size()));
}
