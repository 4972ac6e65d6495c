/*
 * Answers questions about what is on the disk, such as whether an item exists, what kind it is,
 * how large it is and what the user may do with it; one function makes folders. Paths are first
 * converted by fileSystemPath(). Simple facts about an item come from itemAt(), which looks at a
 * link itself, while the access checks and feLeadsToFolder() look at its target. Functions that
 * could wait for a hanging server ask mayAskFor() or mayChange() first.
 */
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "core/files/filelookups.h"
#include "platform/files/attributes.h"
#include "platform/files/files.h"
#include "platform/files/hangingservers.h"

#include <QDir>
#include <cerrno>
#include <filesystem>
#include <unistd.h>

// The item at this path itself, not the target of a link. All zeros if there is none.
static platform::FileId itemAt(const QString &path)
{
    platform::FileId id;
    const QByteArray bytes = fileSystemPath(path);
    if (!bytes.isNull())
        platform::fileId(bytes, &id);
    return id;
}

bool feFileExists(const QString &path)
{
    // A link whose target is missing still counts as existing, because the mode is that of the
    // link.
    return itemAt(path).mode != 0;
}

bool fePathIsFolder(const QString &path)
{
    return itemAt(path).isFolder();
}

bool feIsLink(const QString &path)
{
    return itemAt(path).isLink();
}

bool feLeadsToFolder(const QString &path)
{
    platform::FileId id;
    const QByteArray bytes = fileSystemPath(path);
    return !bytes.isNull() && platform::fileId(bytes, &id, true) == 0 && id.isFolder();
}

bool feMayLeadToFolder(const QString &path)
{
    return feLeadsToFolder(path) || !platform::mayAskFor(fileSystemPath(path));
}

Result feMakeFolder(const QString &path)
{
    if (!platform::mayChange(fileSystemPath(path)))
        return ETIMEDOUT;
    // mkpath() only tells whether it succeeded, so whatever went wrong is reported as missing
    // write permission.
    return QDir().mkpath(path) ? Result::Ok : Result::WritePermission;
}

quint64 feGetFileSize(const QString &path)
{
    return itemAt(path).size;
}

quint64 feGetTotalFileSize(const QString &path)
{
    const platform::FileId item = itemAt(path);
    // A file with 1000 bytes of data and a resource fork of 200 bytes gives 1200. If there is no
    // item, the fork isn't asked for.
    return item.mode ? item.size + platform::resourceForkSize(fileSystemPath(path)) : 0;
}

bool feFileDataIsMissing(const QString &)
{
    return false;
}

static bool hasAccess(const QString &path, int mode)
{
    const QByteArray bytes = fileSystemPath(path);
    // access() follows links, so this is about the target, and a link without one gives false.
    return !bytes.isNull() && platform::mayAskFor(bytes) && ::access(bytes.constData(), mode) == 0;
}

bool feCanWrite(const QString &path)
{
    return hasAccess(path, W_OK);
}

bool feCanReadFileContents(const QString &path)
{
    return hasAccess(path, R_OK);
}

int feGetFileTypeAndCreator(const QString &path, quint32 *type, quint32 *creator)
{
    const QByteArray bytes = fileSystemPath(path);
    platform::FileId id;
    if (bytes.isNull())
        return Result::NoPath;
    // After an error, `type` and `creator` are left as the caller set them.
    if (const int error = platform::fileId(bytes, &id))
        return desktopResult(error);
    // A file without codes isn't an error: the caller gets the values of an empty TypeAndCreator.
    const auto codes = platform::fileTypeAndCreator(bytes).value_or(platform::TypeAndCreator());
    *type = codes.type;
    *creator = codes.creator;
    return 0;
}

// Folders that can't be read count as 0 and don't stop the calculation.
static quint64 folderSize(const std::filesystem::path &folder, bool recursive)
{
    quint64 sum = 0;
    std::error_code error, itemError;
    // If the folder can't be opened, `error` is set and the loop doesn't start. An error while
    // going on ends the loop and keeps the sum so far.
    std::filesystem::directory_iterator item(folder, error);
    for (; !error && item != std::filesystem::directory_iterator(); item.increment(error)) {
        // symlink_status() doesn't follow links, so a link to a folder counts with its own size
        // and can't lead into an endless circle. The separate `itemError` keeps one unreadable
        // item from ending the loop.
        const auto kind = item->symlink_status(itemError).type();
        platform::FileId id;
        if (kind == std::filesystem::file_type::directory)
            sum += recursive ? folderSize(item->path(), true) : 0;
        else if (platform::fileId(item->path().c_str(), &id) == 0 && (id.isRegular() || id.isLink()))
            sum += id.size;
    }
    return sum;
}

quint64 feGetFolderSize(const QString &folder, bool recursive)
{
    return folderSize(fileSystemPath(folder).constData(), recursive);
}

QString feRealPath(const QString &path)
{
    return platform::mayAskFor(fileSystemPath(path)) ? QFileInfo(path).canonicalFilePath() : QString();
}

QStringList feFileNames(const QString &folder)
{
    return platform::mayAskFor(fileSystemPath(folder + '/'))
        ? QDir(folder).entryList(QDir::Files | QDir::Hidden, QDir::Name)
        : QStringList();
}
