/*
 * Looks up folders and volume-relative paths, finds free file names and ejects volumes. Ejecting
 * runs on a thread of the global pool, so the caller goes on at once and gets no result. A failure
 * is logged on that thread, and the alert is then handed to the main thread.
 */
#include "core/desktop/workspace.h"

#include "core/base/log.h"
#include "core/base/runloop.h"
#include "core/desktop/desktop.texts.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "platform/volumes/volumes.h"

#include <QThreadPool>
#include <algorithm>
#include <cerrno>

namespace VXWorkspace {

bool isVolumeOrFolder(const QString &path)
{
    return fePathIsFolder(path);
}

int numFoldersInPathArray(const QStringList &paths)
{
    return int(std::count_if(paths.begin(), paths.end(), fePathIsFolder));
}

QString localPath(const QString &path)
{
    // Sections count from the empty one before the first slash: "/Volumes/Disk/a/b" gives "a/b",
    // without a leading slash.
    if (path.startsWith("/Volumes/"))
        return path.section('/', 3); // from a catalog made on a Mac
    QString inside;
    const std::optional<platform::Volume> volume = platform::volumeOf(path, &inside);
    return volume && volume->mountPath != "/" ? inside : path;
}

QString uniqueFileNameInFolder(const QString &folder, const QString &baseName)
{
    QString name = baseName;
    // If "Scan" and "Scan 1" exist, the result is "Scan 2". Nothing is created here, so the name
    // is free only until somebody takes it.
    for (int number = 1; feFileExists(folder + '/' + name); ++number)
        name = baseName + ' ' + QString::number(number);
    return name;
}

static int eject(const QString &path)
{
    const std::optional<platform::Volume> volume = platform::volumeOf(path);
    // A path that belongs to no volume is reported like a missing file.
    return volume ? platform::ejectVolume(volume->mountPath) : ENOENT;
}

void ejectInBackground(const QString &path, bool showErrors)
{
    QThreadPool::globalInstance()->start([path, showErrors] {
        const int error = eject(path);
        if (error == 0)
            return;
        const QString reason = qt_error_string(error);
        TavLog("unmountAndEjectDeviceAtURL " + path + " error " + reason);
        if (!showErrors)
            return;
        // Doesn't wait for the alert, which would block a pool thread until somebody answers.
        RunLoop::onMain(
            [path, reason] {
                runAlert({Text::EjectingFailed(path), reason, {}, AlertStyle::Critical});
            },
            false);
    });
}
}
