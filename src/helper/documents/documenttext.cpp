#include "helper/documents/documenttext.h"

#include "core/files/fileengine.h"
#include "core/formats/zipfile.h"
#include "core/text/strings.h"
#include "helper/documents/documentrecords.h"
#include "helper/documents/officetext.h"
#include "helper/documents/rtftext.h"
#include "platform/childprocess.h"

static QByteArray firstBytes(const QString &path)
{
    constexpr int enough = 8;
    QByteArray bytes(enough, '\0');
    int file = -1;
    if (feOpenExistingFilePath(path, &file, false) != 0)
        return {};
    feReadFromFile(file, 0, enough, bytes.data());
    feCloseFile(file);
    return bytes;
}

// The binary format of old word processors.
static QString oldWordText(const QString &path)
{
    const QString catdoc = platform::findProgram("catdoc");
    if (catdoc.isEmpty())
        return {};
    const auto result = platform::runChild(catdoc, {"-w", "-dutf-8", path}, longestToolTime());
    return result.exitCode == 0 ? QString::fromUtf8(result.output) : QString();
}

static QString documentText(const QString &path, qsizetype limit)
{
    constexpr quint64 largestFile = 256 << 20;
    const QByteArray beginning = firstBytes(path);
    if (beginning.startsWith("{\\rtf")) {
        QByteArray content;
        return feLoadFile(path, &content, largestFile) == 0 ? rtfText(content, limit) : QString();
    }
    if (beginning.startsWith("\xD0\xCF\x11\xE0"))
        return oldWordText(path);
    const auto archive = beginning.startsWith("PK") ? zipFile::open(path) : nullptr;
    return archive ? officeText(*archive, limit) : QString();
}

QByteArray pmrThumbGetRTFContent(const QString &path, quint32 limit, tmMediaInfo *)
{
    return PMRStringGetUTF8Bytes(beginningOf(documentText(path, limit), limit));
}
