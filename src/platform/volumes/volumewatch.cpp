#include "platform/mounts/mountinfo.h"
#include "platform/mounts/volumetable.h"
#include "platform/system/bus.h"
#include "platform/volumes/audiodiscs.h"
#include "platform/volumes/desktopmounts.h"
#include "platform/volumes/volumes.h"

#include <QFile>
#include <QFileInfo>
#include <QFileSystemWatcher>
#include <QSocketNotifier>
#include <QTimer>
#include <memory>
#include <sys/sysmacros.h>

namespace platform {

using Changed = std::function<void(const QStringList &mounted, const QStringList &unmounted)>;

// Mount paths by volume, so that another disk with the same path counts as a change.
using MountPaths = QMap<QString, QString>;

// Whenever a disk is connected or a card is inserted, it gets a new number. The kernel's other numbers are
// used again, so another disk can have the same ones.
static QString numberOfDisk(const Mount &mount)
{
    const dev_t number = blockDeviceOf(mount);
    const QString device = QString("/sys/dev/block/%1:%2/").arg(major(number)).arg(minor(number));
    for (const char *place : {"diskseq", "../diskseq"}) { // of the disk, or of the disk of this partition
        if (QFile file(device + place); file.open(QFile::ReadOnly))
            return QString::fromLatin1(file.readAll().trimmed());
    }
    return QFile::decodeName(mount.source); // a network share
}

static MountPaths mountPathsNow()
{
    MountPaths paths;
    if (const auto table = volumeTable()) {
        for (const Volume &volume : *table)
            paths.insert(volume.mountPath + '/' + volume.name + '/' + volume.uuid, volume.mountPath);
        return paths;
    }
    const QList<Mount> mounts = currentMounts();
    for (const QByteArray &path : desktopMounts(mounts))
        paths.insert(QFile::decodeName(path), QFile::decodeName(path));
    for (const Volume &disc : audioDiscs())
        paths.insert(disc.mountPath, disc.mountPath);
    for (const Mount &mount : volumeMounts(mounts)) {
        const QString path = QFile::decodeName(mount.path);
        paths.insert(path + '/' + QString::number(mount.id) + '/' + numberOfDisk(mount), path);
    }
    return paths;
}

class VolumeWatch : public QObject {
    Q_OBJECT
public:
    VolumeWatch(QObject *context, Changed changed)
        : QObject(context)
        , m_changed(std::move(changed))
    {
        if (volumeTablePath().isEmpty()) {
            watchMounts();
            watchDesktopMounts();
            watchDrives();
        } else {
            watchTable();
        }
        m_known = mountPathsNow(); // start watching first, so that no change gets lost
    }

private Q_SLOTS:
    // The folder appears shortly after the notification.
    void compareSoon()
    {
        QTimer::singleShot(500, this, [this] { compare(); });
    }

private:
    // The kernel reports an exceptional condition for this file when the mounts change.
    void watchMounts()
    {
        if (!m_mounts.open(QFile::ReadOnly | QFile::Unbuffered))
            return;
        m_notifier = std::make_unique<QSocketNotifier>(m_mounts.handle(), QSocketNotifier::Exception);
        connect(m_notifier.get(), &QSocketNotifier::activated, this, [this] { compare(); });
    }

    void watchDesktopMounts()
    {
        std::optional<QDBusConnection> bus = sessionBus();
        for (const char *signal : {"Mounted", "Unmounted"}) {
            if (bus)
                bus->connect({}, "/org/gtk/vfs/mounttracker", "org.gtk.vfs.MountTracker", signal, this,
                    SLOT(compareSoon()));
        }
    }

    // The kernel doesn't mount audio discs, but the device manager's database shows which drives have one.
    void watchDrives()
    {
        auto *watcher = new QFileSystemWatcher({"/run/udev/data"}, this);
        connect(watcher, &QFileSystemWatcher::directoryChanged, this, [this] { compareSoon(); });
    }

    void watchTable()
    {
        auto *watcher = new QFileSystemWatcher({QFileInfo(volumeTablePath()).path()}, this);
        watcher->addPath(volumeTablePath());
        connect(watcher, &QFileSystemWatcher::fileChanged, this, [this] { compare(); });
        connect(watcher, &QFileSystemWatcher::directoryChanged, this, [this, watcher] {
            watcher->addPath(volumeTablePath()); // after it was replaced, this is a different file
            compare();
        });
    }

    void compare()
    {
        const MountPaths before = std::exchange(m_known, mountPathsNow());
        const MountPaths now = m_known;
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
    QFile m_mounts{"/proc/self/mountinfo"};
    std::unique_ptr<QSocketNotifier> m_notifier;
};

void watchVolumes(QObject *context, Changed changed)
{
    new VolumeWatch(context, std::move(changed));
}
}

#include "volumewatch.moc"
