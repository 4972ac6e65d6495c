#include "core/files/foldercopy.h"

#include "core/files/fileengine.h"
#include "platform/copying.h"
#include "platform/files.h"
#include "platform/unfinished.h"

#include <QDir>

// The old one goes aside first, for no folder is ever renamed over another.
static int replaceFolder(const QByteArray &with, const QByteArray &folder)
{
    const QByteArray aside = platform::hiddenNameBeside(folder);
    const int moved = platform::renameNoReplace(folder, aside);
    if (moved != 0 && moved != ENOENT)
        return moved;
    if (const int error = platform::renameNoReplace(with, folder)) {
        std::ignore = platform::renameNoReplace(aside, folder);
        return error;
    }
    if (moved == 0)
        platform::removeUnfinished(platform::UnfinishedFile(aside).path());
    return 0;
}

Result feReplaceFolder(const QString &source, const QString &target)
{
    const QByteArray from = fileSystemPath(QDir::cleanPath(source));
    const QByteArray to = fileSystemPath(QDir::cleanPath(target));
    QDir().mkpath(QFileInfo(target).path());
    if (platform::isCopyOntoItself(from, to))
        return Result::Ok;
    const platform::UnfinishedFile unfinished(platform::hiddenNameBeside(to));
    const QByteArray &copy = unfinished.path();
    platform::CopyObserver observer;
    int error = platform::copyItem(from, copy, {platform::CopyOptions::Rights::KeptButWritable}, observer);
    if (error == 0)
        error = replaceFolder(copy, to);
    if (error != 0)
        platform::removeUnfinished(copy);
    return fileResult(error);
}
