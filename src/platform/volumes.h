#pragma once

#include <QList>
#include <QObject>
#include <QString>
#include <QStringList>
#include <functional>
#include <optional>

// The mounted volumes: what people know as disks, sticks, discs and shares. For tests the table can come
// from a JSON file (platform/volumetable.h).
namespace platform {

struct Volume {
    QString mountPath;
    QString name; // label, else the last part of the mount path; the computer's name for "/"
    QString device; // as mounted from
    QString fileSystem; // ext4, fat16, fat32, exfat, ntfs3, iso9660, udf, nfs4, cifs ...
    QString medium; // in an optical drive: cd, cd_r, cd_rw, dvd, dvd_ram, dvd_plus_r, bd, bd_re ...
    QString server; // host of a network volume
    QString remountUrl;
    QString model; // of the drive
    QString serial; // USB serial number
    QString uuid; // of the file system; formatting changes it; null unknown
    quint64 totalBytes = 0;
    quint64 freeBytes = 0;
    quint64 fileCount = 0;
    qint64 birth = 0; // Unix time of the root folder; 0 unknown
    qint64 modified = 0;
    quint64 mountId = 0;
    bool browsable = true; // false: the system's own, such as /boot
    bool ejectable = false; // the medium or the drive can be taken away
    bool removable = false; // the medium leaves the drive
    bool internal = true;
    bool network = false;
    bool optical = false;
    bool solidState = false;
    bool readOnly = false;
    bool sizeUnknown = false; // FTP servers and others tell none; else 0 bytes mean that nobody answers
};

// The sizes and dates of a share whose server no longer answers are 0.
QList<Volume> mountedVolumes(); // without pseudo file systems
// The volume that holds an existing path, and the path inside it ("" for the volume itself).
std::optional<Volume> volumeOf(const QString &path, QString *inside = nullptr);
bool isSolidState(const QString &device); // "/dev/sda1" or "sda1"

// 0 or errno. Unmounts, then opens the drive or switches it off where it can; may take as long as the
// device needs to write what is pending.
[[nodiscard]] int ejectVolume(const QString &mountPath);

// Asks the desktop for a share: 0 or errno. Without a password, one that the desktop keeps itself counts.
// Waits for the server's answer.
[[nodiscard]] int mountShare(const QString &url, const QString &user = {}, const QString &password = {});

// Calls back on the context's thread, which must be this one, with the mount paths that came and went;
// ends with the context object.
void watchVolumes(
    QObject *context, std::function<void(const QStringList &mounted, const QStringList &unmounted)> changed);
}
