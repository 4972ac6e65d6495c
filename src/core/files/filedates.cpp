#include "core/files/fileengine.h"
#include "platform/attributes.h"
#include "platform/files.h"

static constexpr qint64 nanosecondsEachMs = 1'000'000;

static platform::FileId factsOf(const QByteArray &path)
{
    platform::FileId id;
    return !path.isNull() && platform::fileId(path, &id) == 0 ? id : platform::FileId();
}

static MacSeconds macSeconds(qint64 nanoseconds)
{
    if (nanoseconds == 0)
        return 0;
    return convCFDateRefToMacTime(QDateTime::fromMSecsSinceEpoch(nanoseconds / nanosecondsEachMs));
}

MacSeconds feGetFileCreationDate(const QString &path)
{
    const QByteArray bytes = fileSystemPath(path);
    const qint64 birth = factsOf(bytes).birth;
    return macSeconds(bytes.isNull() ? 0 : platform::storedCreationDate(bytes).value_or(birth));
}

Result feSetFileCreationDate(const QString &path, const QDateTime &date)
{
    const QByteArray bytes = fileSystemPath(path);
    if (bytes.isNull() || !date.isValid())
        return Result::Failed;
    return platform::storeCreationDate(bytes, date.toMSecsSinceEpoch() * nanosecondsEachMs);
}

MacSeconds feGetFileModificationDate(const QString &path)
{
    return macSeconds(factsOf(fileSystemPath(path)).modified);
}
