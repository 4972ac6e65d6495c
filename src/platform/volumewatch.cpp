/*
 * Reports which volumes came and went by comparing snapshots. A VolumeWatch keeps the last known
 * set of mounts, and each notification, from the kernel or from the test table's file, makes it
 * take a new set and pass on the differences. Notifications carry no details, so compare() works
 * them out and stays silent if nothing differs. They arrive through Qt's event loop.
 */
#include "platform/mountinfo.h"
#include "platform/volumes.h"
#include "platform/volumetable.h"

#include <QFile>
#include <QFileInfo>
#include <QFileSystemWatcher>
#include <QSocketNotifier>
#include <fcntl.h>

namespace platform {
namespace {

using Changed = std::function<void(const QStringList &mounted, const QStringList &unmounted)>;

// The mount path by volume, so that another disk at the same place counts as a change.
using MountPaths = QMap<QString, QString>;

// Only the keys are compared, the values are what gets reported. The mount id is part of the key,
// so a new id at an old path is a change.
MountPaths mountPathsNow()
{
    MountPaths paths;
    if (const auto table = volumeTable()) {
        for (const Volume &volume : *table)
            paths.insert(volume.mountPath + '/' + volume.name, volume.mountPath);
        return paths;
    }
    for (const Mount &mount : volumeMounts(currentMounts())) {
        const QString path = QFile::decodeName(mount.path);
        paths.insert(path + '/' + QString::number(mount.id), path);
    }
    return paths;
}

class VolumeWatch : public QObject {
public:
    explicit VolumeWatch(Changed changed)
        : m_changed(std::move(changed))
        , m_known(mountPathsNow())
    {
        if (volumeTablePath().isEmpty())
            watchMounts();
        else
            watchTable();
    }

private:
    // The kernel marks this file as exceptional whenever the mounts change.
    void watchMounts()
    {
        const int file = open("/proc/self/mountinfo", O_RDONLY | O_CLOEXEC);
        if (file < 0)
            return;
        // The notifier doesn't own the descriptor, which stays open as long as the process runs.
        auto *notifier = new QSocketNotifier(file, QSocketNotifier::Exception, this);
        connect(notifier, &QSocketNotifier::activated, this, [this] { compare(); });
    }

    void watchTable()
    {
        auto *watcher = new QFileSystemWatcher({QFileInfo(volumeTablePath()).path()}, this);
        watcher->addPath(volumeTablePath());
        connect(watcher, &QFileSystemWatcher::fileChanged, this, [this] { compare(); });
        // Replacing a file by renaming another over it ends the watch on the old one, so the
        // folder is watched too.
        connect(watcher, &QFileSystemWatcher::directoryChanged, this, [this, watcher] {
            watcher->addPath(volumeTablePath()); // a replaced file is another one
            compare();
        });
    }

    void compare()
    {
        // The new set becomes the known one before the callback runs, so each change is reported
        // once.
        const MountPaths before = std::exchange(m_known, mountPathsNow());
        const MountPaths now = m_known;
        // If "/mnt/a/40" turns into "/mnt/a/52", the path /mnt/a appears in both lists: unmounted
        // and mounted.
        const auto missingIn = [](const MountPaths &paths, const MountPaths &others) {
            QStringList missing;
            for (auto it = paths.begin(); it != paths.end(); ++it) {
                if (!others.contains(it.key()))
                    missing.append(it.value());
            }
            return missing;
        };
        const QStringList mounted = missingIn(now, before);
        const QStringList unmounted = missingIn(before, now);
        if (!mounted.isEmpty() || !unmounted.isEmpty())
            m_changed(mounted, unmounted);
    }

    Changed m_changed;
    MountPaths m_known;
};
}

void watchVolumes(Changed changed)
{
    new VolumeWatch(std::move(changed)); // for the process's life
}
}
