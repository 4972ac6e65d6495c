#pragma once

#include <QByteArray>
#include <QList>
#include <QString>
#include <optional>

// The system's own list of mounts, and which of them people know as volumes.
namespace platform {

struct Mount {
    quint64 id = 0;
    quint64 parent = 0;
    quint32 major = 0; // of the device; 0 for file systems without one of their own
    quint32 minor = 0;
    QByteArray root; // the folder of the file system that is mounted, "/" for all of it
    QByteArray path;
    QByteArray type;
    QByteArray source;
    bool readOnly = false;
    bool wholeVolume = true; // a file system or btrfs subvolume from its top, not a folder of one

    bool sameDevice(const Mount &other) const { return major == other.major && minor == other.minor; }
};

QList<Mount> parseMountInfo(QByteArrayView text); // the layout of /proc/self/mountinfo
QList<Mount> currentMounts();

// Without pseudo file systems, covered mounts, and folders mounted a second time elsewhere.
QList<Mount> volumeMounts(const QList<Mount> &mounts);

// Where a path lies: the volume, and the path inside it. A folder mounted a second time belongs to the
// volume it comes from, a pseudo file system to the volume that holds its mount point.
struct PlaceOnVolume {
    Mount volume;
    QByteArray inside;
};
std::optional<PlaceOnVolume> placeOf(const QByteArray &path, const QList<Mount> &mounts);
std::optional<QByteArray> pathInside(const QByteArray &path, const QByteArray &folder);

bool isNetworkFileSystem(const Mount &mount);
bool isSystemFolder(const QByteArray &mountPath); // nobody looks for their files there

struct NetworkSource {
    QString server;
    QString url; // to mount it again; null when there is no usual one
};
NetworkSource networkSource(const Mount &mount);
}
