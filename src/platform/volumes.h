#pragma once

#include <QList>
#include <QString>
#include <functional>
#include <optional>

// The mounted volumes. For tests the table can come from a JSON file (TAVROLIND_VOLUMES).
namespace platform {

struct Volume {
    QString mountPath;
    QString name; // label, else the last part of the mount path; the computer's name for "/"
    QString device; // as mounted from
    QString fileSystem; // ext4, vfat, exfat, ntfs3, iso9660, udf, nfs4, cifs ...
    QString server; // host of a network volume
    QString remountUrl;
    QString model; // of the drive
    QString serial; // USB serial number
    quint64 totalBytes = 0;
    quint64 freeBytes = 0;
    quint64 fileCount = 0;
    qint64 birth = 0; // Unix time of the root folder; 0 unknown
    qint64 modified = 0;
    quint64 mountId = 0;
    bool browsable = true;
    bool ejectable = false;
    bool removable = false;
    bool internal = true;
    bool optical = false;
    bool solidState = false;
    bool readOnly = false;
};

QList<Volume> mountedVolumes(); // without pseudo file systems
std::optional<Volume> volumeOf(const QString &path);
int ejectVolume(const QString &mountPath); // 0 or errno; unmounts, then ejects where it can
// Calls back on the calling thread's event loop when a volume came or went; for the process's life.
void watchVolumes(std::function<void()> changed);
}
