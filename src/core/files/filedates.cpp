/*
 * Reads and stores the dates of files, converting between the platform's nanoseconds since 1970
 * and MacSeconds. A time of 0 stands for no date throughout.
 */
#include "core/files/fileengine.h"
#include "platform/files/attributes.h"
#include "platform/files/files.h"

static constexpr qint64 nanosecondsEachMs = 1'000'000;

// If the file can't be examined, callers get a default FileId instead of an error.
static platform::FileId factsOf(const QByteArray &path)
{
    platform::FileId id;
    return !path.isNull() && platform::fileId(path, &id) == 0 ? id : platform::FileId();
}

static MacSeconds macSeconds(qint64 unixMs)
{
    // Without this case, a missing date would turn into the first moment of 1970.
    return unixMs == 0 ? 0 : convCFDateRefToMacTime(QDateTime::fromMSecsSinceEpoch(unixMs));
}

MacSeconds feGetFileCreationDate(const QString &path)
{
    const QByteArray bytes = fileSystemPath(path);
    const qint64 birth = factsOf(bytes).birth;
    // A stored creation date goes before the file system's own birth time.
    const qint64 created = bytes.isNull() ? 0 : platform::storedCreationDate(bytes).value_or(birth);
    return macSeconds(created / nanosecondsEachMs);
}

Result feSetFileCreationDate(const QString &path, const QDateTime &date)
{
    const QByteArray bytes = fileSystemPath(path);
    if (bytes.isNull() || !date.isValid())
        return Result::Failed;
    const qint64 unixMs = date.toMSecsSinceEpoch();
    // Converts the date as feGetFileCreationDate() will, to refuse one that couldn't be told from
    // a missing date.
    if (convMacTime2TamblorTime(macSeconds(unixMs)) == 0) // the file would seem to have no creation date
        return Result::DateOutOfRange;
    return platform::storeCreationDate(bytes, unixMs * nanosecondsEachMs);
}

MacSeconds feGetFileModificationDate(const QString &path)
{
    return macSeconds(factsOf(fileSystemPath(path)).modified / nanosecondsEachMs);
}
