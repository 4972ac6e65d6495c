#pragma once

#include <QByteArray>
#include <QList>
#include <QString>
#include <optional>
#include <sys/types.h>

// The system's list of mounts, and which of them are volumes for people.
namespace platform {

struct Mount {
    quint64 id = 0;
    quint64 parent = 0;
    quint32 major = 0; // of the device; 0 if the file system doesn't have one
    quint32 minor = 0;
    QByteArray root; // the folder of the file system that is mounted, "/" for the whole file system
    QByteArray path;
    QByteArray type;
    QByteArray source;
    bool readOnly = false;
    bool wholeVolume = true; // the top of a file system or btrfs subvolume, not one of its folders

    bool sameDevice(const Mount &other) const { return major == other.major && minor == other.minor; }
};

// The disk or partition. Unlike `major` and `minor`, this also works for btrfs. 0 if there is none.
dev_t blockDeviceOf(const Mount &mount);

QList<Mount> parseMountInfo(QByteArrayView text); // in the format of /proc/self/mountinfo
QList<Mount> currentMounts();

// Leaves out pseudo file systems, mounts hidden by others, and folders that are also mounted elsewhere.
QList<Mount> volumeMounts(const QList<Mount> &mounts);

// The volume that contains a path, and the path inside it. If a folder is mounted a second time, it belongs
// to its original volume. A pseudo file system belongs to the volume that contains its mount point.
struct PlaceOnVolume {
    Mount volume;
    QByteArray inside;
};
std::optional<PlaceOnVolume> placeOf(const QByteArray &path, const QList<Mount> &mounts);
std::optional<QByteArray> pathInside(const QByteArray &path, const QByteArray &folder);

// Whether an existing path is in the mount folder of a disk or share that isn't mounted now. Files written
// there would be hidden once it is.
bool waitsForMount(const QByteArray &path);
struct MountFolders {
    QByteArray fstab; // the text of /etc/fstab
    QByteArray userName; // the desktop mounts disks in /media/anna or /run/media/anna
};
bool waitsForMount(const QByteArray &path, const QList<Mount> &mounts, const MountFolders &folders);

bool isNetworkFileSystem(const Mount &mount);
bool holdsShares(const Mount &mount); // the folder in which the desktop mounts all its shares
bool isSystemFolder(const QByteArray &mountPath); // people don't keep files there

struct NetworkSource {
    QString server;
    QString url; // for mounting it again; null if there is no usual one
};
NetworkSource networkSource(const Mount &mount);
}
