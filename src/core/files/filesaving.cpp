/*
 * Saves files by replacing them as a whole, and loads whole files. A save finds its real target,
 * then saveOver() or feSaveFileItself() chooses the rights for the new file, and saveAs() creates
 * it under a hidden name, has it written, flushed and closed, and renames it. The writer is passed
 * down as a function that returns 0 or an error, and the first error stops the save. System errors
 * become results through fileResult() on the way up.
 */
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "platform/files/attributes.h"
#include "platform/files/filelayer.h"
#include "platform/files/files.h"
#include "platform/files/otherwriters.h"
#include "platform/files/unfinished.h"

#include <cerrno>
#include <unistd.h>

// Follows a chain of links to the path of the real file, which may not exist yet.
static int followLinks(QByteArray *path)
{
    platform::FileId id;
    // Ends without an error at the first path that isn't a link or doesn't exist. So saving to a
    // link without a target creates the target.
    for (int links = 0; platform::fileId(*path, &id) == 0 && id.isLink(); ++links) {
        // readlink() doesn't say when it cuts off a target. The spare byte shows it: if the buffer
        // is full, the target may be incomplete.
        QByteArray target(qsizetype(id.size) + 1, '\0');
        const ssize_t length = ::readlink(path->constData(), target.data(), target.size());
        if (length < 0)
            return errno;
        // After 40 links, this is taken for a circle.
        if (length == target.size() || links == 40)
            return ELOOP;
        // A relative target starts at the link's folder: if "/a/b" points to "c", the path becomes
        // "/a/c".
        target.truncate(length);
        *path = target.startsWith('/') ? target : platform::folderOf(*path) + '/' + target;
    }
    return 0;
}

// Sometimes a full disk is reported only when the file is flushed or closed.
static int writeAndClose(int file, const std::function<int(int file)> &write)
{
    int error = write(file);
    if (!error)
        error = fileResult(platform::flushFile(file));
    // The file is closed even after an error, so that its descriptor is released. The earlier
    // error is the one that is returned.
    const int closeError = feCloseFile(file);
    return error ? error : closeError;
}

static int renameOver(const QByteArray &beside, const QByteArray &path)
{
    return platform::fileLayer().rename(beside.constData(), path.constData(), 0) == 0 ? 0 : errno;
}

static int saveAs(const QByteArray &target, quint32 mode, const std::function<int(int file)> &write,
    const std::function<int(const QByteArray &beside, const QByteArray &target)> &rename)
{
    // The new file must be in the target's folder, because a rename can't go from one file system
    // to another.
    platform::UnfinishedFile unfinished(platform::hiddenNameBeside(target));
    const QByteArray &beside = unfinished.path();
    int file;
    if (const int error = platform::createFile(beside, mode, &file))
        return fileResult(error);
    int error = writeAndClose(file, write);
    // Only a file that was written, flushed and closed without an error gets the target's name.
    // Until then, the target is untouched.
    if (!error)
        error = fileResult(rename(beside, target));
    if (error) {
        unfinished.giveUp();
        return error;
    }
    platform::wroteFile(target);
    // The new name is an entry in the folder, so it can be lost in a power failure until the
    // folder is flushed too. If this fails, the error is returned although the new file is already
    // in place.
    return fileResult(platform::flushFolder(platform::folderOf(target)));
}

// If a link has this name, replaces the link.
static int saveOver(const QByteArray &target, const std::function<int(int file)> &write)
{
    platform::FileId old;
    // This doesn't follow a link, so a link here counts as nothing to copy rights from.
    const bool replaces = platform::fileId(target, &old) == 0 && old.isRegular();
    if (replaces && platform::isLocked(target))
        return Result::AccessDenied;

    // The rights are copied before the content is written. Until then, mode 0600 keeps the new
    // file private, as the old one may have been.
    const auto writeAll = [&](int file) {
        const int error = replaces ? fileResult(platform::copyRights(target, file)) : 0;
        return error ? error : write(file);
    };
    return saveAs(target, replaces ? 0600 : 0666, writeAll, renameOver);
}

Result feSaveFile(const QString &path, const std::function<int(int file)> &write)
{
    QByteArray target = fileSystemPath(path);
    if (target.isNull())
        return Result::NoPath;
    if (const int error = followLinks(&target))
        return fileResult(error);
    platform::FileId old;
    // Renaming over a pipe or a device would replace it with a regular file. A target that doesn't
    // exist yet is fine.
    if (platform::fileId(target, &old) == 0 && !old.isRegular())
        return Result::Failed;
    return saveOver(target, write);
}

Result feSaveFile(const QString &path, QByteArrayView content)
{
    return feSaveFile(
        path, [content](int file) { return feWriteToFile(file, 0, content.size(), content.data()); });
}

Result feSaveFileItself(const QString &path, QByteArrayView content, bool replaces, const QString &belongsTo)
{
    constexpr quint32 onlyOwner = 0600, usual = 0666;
    const QByteArray target = fileSystemPath(path);
    if (target.isNull())
        return Result::NoPath;
    const auto write = [content](int file) { return feWriteToFile(file, 0, content.size(), content.data()); };
    const auto writeBeside = [&](int file) -> int {
        QByteArray owner = fileSystemPath(belongsTo);
        // The readers are those of the real file, not of a link to it. They are set before any
        // content is written.
        int error = followLinks(&owner);
        if (!error)
            error = platform::copyReaders(owner, file);
        return error ? int(fileResult(error)) : int(write(file));
    };
    if (replaces && (belongsTo.isNull() || feFileExists(path)))
        return saveOver(target, write);
    // The rename itself refuses a name that is taken, so an item that appears during the writing
    // is kept too.
    const auto rename = replaces ? renameOver : platform::renameNoReplace;
    return belongsTo.isNull() ? saveAs(target, usual, write, rename)
                              : saveAs(target, onlyOwner, writeBeside, rename);
}

int feLoadFile(const QString &path, QByteArray *content, quint64 limit)
{
    content->clear();
    int file;
    if (const int error = feOpenExistingFilePath(path, &file, false))
        return error;
    const quint64 size = feGetEOF(file);
    quint64 done = 0;
    // The limit is checked before memory is reserved.
    int error = size > limit ? int(Result::OutOfMemory) : 0;
    if (!error) {
        content->resize(qsizetype(size));
        error = feReadFromFile(file, 0, size, content->data(), &done);
        // If the file became shorter since its size was read, only the bytes really read are kept.
        content->truncate(qsizetype(done));
    }
    feCloseFile(file);
    return error;
}
