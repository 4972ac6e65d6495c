/*
 * Text is stored as UTF-8, and a file that can't be loaded gives a null string.
 */
#include "core/files/stringfiles.h"

// Reads and writes whole text files.
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "core/text/strings.h"

QString PMRStringReadFromFile(const QString &path)
{
    QByteArray content;
    if (feLoadFile(path, &content) != Result::Ok)
        return {};
    const QString text = PMRStringFromUTF8(content);
    // Some editors begin files with this mark, which would otherwise stick to the first word.
    return text.startsWith(QChar::ByteOrderMark) ? text.sliced(1) : text;
}

Result PMRStringWriteToFile(const QString &s, const QString &path)
{
    return feSaveFile(path, s.toUtf8());
}
