/*
 * Replaces a folder with a copy of another one, or creates it. feReplaceFolder() makes the whole
 * copy under a hidden name beside the target, so an error while copying leaves the old folder as
 * it was. replaceFolder() then puts the copy in place, by a plain rename if the name is free and
 * otherwise by exchanging the two names.
 */
#include "core/files/foldercopy.h"

#include "core/files/fileengine.h"
#include "platform/files/copying.h"
#include "platform/files/filelayer.h"
#include "platform/files/files.h"
#include "platform/files/unfinished.h"

#include <QDir>
#include <cerrno>
#include <cstdio>

// For file systems that can't exchange two names. For a moment, neither folder has the right name. So the old
// folder isn't registered as unfinished yet, because quitting would delete it.
static int moveAsideAndReplace(const QByteArray &with, const QByteArray &folder)
{
    const QByteArray aside = platform::hiddenNameBeside(folder);
    if (const int error = platform::renameNoReplace(folder, aside))
        return error;
    if (const int error = platform::renameNoReplace(with, folder)) {
        // Puts the old folder back. The caller needs the error that stopped the replacement, so
        // the result of this rename is ignored.
        std::ignore = platform::renameNoReplace(aside, folder);
        return error;
    }
    // The new folder has its name now, so the old one may be registered and deleted.
    platform::removeUnfinished(platform::UnfinishedFile(aside).path());
    return 0;
}

static int replaceFolder(const QByteArray &with, const QByteArray &folder)
{
    // This also returns 0 if the name was free. Only EEXIST means that there is something to
    // replace.
    if (const int error = platform::renameNoReplace(with, folder); error != EEXIST)
        return error;
    // Both names change in one step, so the target's name always leads to a complete folder.
    if (platform::fileLayer().rename(with.constData(), folder.constData(), RENAME_EXCHANGE) != 0)
        return errno == EINVAL || errno == ENOSYS ? moveAsideAndReplace(with, folder) : errno;
    platform::removeUnfinished(with); // this is now the old folder
    return 0;
}

Result feReplaceFolder(const QString &source, const QString &target)
{
    // cleanPath() removes a slash at the end, so "/a/b/" becomes "/a/b" and the last part is the
    // folder's name.
    const QByteArray from = fileSystemPath(QDir::cleanPath(source));
    const QByteArray to = fileSystemPath(QDir::cleanPath(target));
    QDir().mkpath(QFileInfo(target).path());
    if (platform::isCopyOntoItself(from, to))
        return Result::Ok;
    platform::UnfinishedFile unfinished(platform::hiddenNameBeside(to));
    const QByteArray &copy = unfinished.path();
    const platform::CopyOptions options = {
        .rights = platform::CopyOptions::Rights::KeptButWritable, .flushes = true};
    platform::CopyObserver observer;
    int error = platform::copyItem(from, copy, options, observer);
    if (error == 0)
        error = replaceFolder(copy, to);
    if (error != 0)
        unfinished.giveUp();
    return fileResult(error);
}
