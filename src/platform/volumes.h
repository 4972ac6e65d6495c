#pragma once

#include <QList>
#include <QObject>
#include <QString>
#include <QStringList>
#include <functional>
#include <optional>

// The mounted volumes: disks, sticks, discs and shares, as people know them. Tests can use a table in a JSON
// file instead (platform/volumetable.h).
namespace platform {

struct Volume {
    QString mountPath;
    QString name; // the label or the last part of the mount path; for "/", the computer's name
    QString device; // the source of the mount
    QString fileSystem; // ext4, fat16, fat32, exfat, ntfs3, iso9660, udf, nfs4, cifs ...
    QString medium; // in an optical drive: cd, cd_r, cd_rw, dvd, dvd_ram, dvd_plus_r, bd, bd_re ...
    QString server; // host of a network volume
    QString remountUrl;
    QString model; // of the drive
    QString serial; // USB serial number
    QString uuid; // of the file system; formatting changes it; null if unknown
    quint64 totalBytes = 0;
    quint64 freeBytes = 0;
    quint64 fileCount = 0;
    qint64 birth = 0; // Unix time of the root folder; 0 if unknown
    qint64 modified = 0;
    quint64 mountId = 0;
    bool browsable = true; // false if it belongs to the system, such as /boot
    bool ejectable = false; // the medium or the drive can be removed
    bool removable = false; // the medium can be removed from the drive
    bool internal = true;
    bool network = false;
    bool optical = false;
    bool solidState = false;
    bool readOnly = false;
    // FTP servers and some others don't have a size. Otherwise, 0 bytes mean that the server isn't
    // responding.
    bool sizeUnknown = false;
};

// If the server of a share doesn't respond, its sizes and dates are 0.
QList<Volume> mountedVolumes(); // without pseudo file systems
// Returns the volume that contains an existing path. `inside` receives the path within the volume ("" for the
// volume itself).
std::optional<Volume> volumeOf(const QString &path, QString *inside = nullptr);
bool isSolidState(const QString &device); // "/dev/sda1" or "sda1"

// Unmounts a volume, then opens the drive or turns it off if possible. Returns 0 or errno. May take as long
// as the device needs to write all data.
[[nodiscard]] int ejectVolume(const QString &mountPath);

// Asks the desktop to mount a share. Returns 0 or errno. Without a password, the desktop may use one it has
// stored. Waits for the server.
[[nodiscard]] int mountShare(const QString &url, const QString &user = {}, const QString &password = {});

// Calls `changed` with the mount paths of new and removed volumes, as long as `context` exists. Call this on
// the thread of `context`.
void watchVolumes(
    QObject *context, std::function<void(const QStringList &mounted, const QStringList &unmounted)> changed);
}
