#include "core/files/fileengine.h"
#include "platform/files.h"

static MacSeconds macSeconds(const QString &path, qint64 platform::FileId::*date)
{
    const QByteArray bytes = fileSystemPath(path);
    platform::FileId id;
    if (bytes.isNull() || platform::fileId(bytes, &id) != 0 || id.*date == 0)
        return 0;
    return convCFDateRefToMacTime(QDateTime::fromMSecsSinceEpoch(id.*date / 1'000'000));
}

MacSeconds feGetFileCreationDate(const QString &path)
{
    return macSeconds(path, &platform::FileId::birth);
}

MacSeconds feGetFileModificationDate(const QString &path)
{
    return macSeconds(path, &platform::FileId::modified);
}
