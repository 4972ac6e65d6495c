// Whole text files.
#include "core/fileengine.h"
#include "core/results.h"
#include "core/strings.h"

// Returns a null string if the file can't be loaded.
QString PMRStringReadFromFile(const QString &path)
{
    QByteArray content;
    if (feLoadFile(path, &content) != Result::Ok)
        return {};
    const QString text = PMRStringFromUTF8(content);
    // The mark isn't part of the text, and PMRStringWriteToFile doesn't write one.
    return text.startsWith(QChar::ByteOrderMark) ? text.sliced(1) : text;
}

int PMRStringWriteToFile(const QString &s, const QString &path)
{
    return feSaveFile(path, s.toUtf8());
}
