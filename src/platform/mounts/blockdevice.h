#pragma once

#include <QByteArray>
#include <QHash>
#include <QString>
#include <sys/types.h>

// Information about the drive of a volume, from sysfs and the device manager's database. This needs no
// permission to read the device itself.
namespace platform {

struct BlockDevice {
    QString label; // of the file system
    QString fileSystem;
    QString uuid; // of the file system; formatting changes it
    QString model;
    QString serial; // USB serial number
    QString medium; // in an optical drive: "cd", "cd_r", "dvd_ram", "dvd_plus_rw", "bd_re" ...
    int audioTracks = 0; // on the disc in the drive
    bool removable = false; // the medium can be removed from the drive
    bool external = false; // the drive can be unplugged; also true for an image file
    bool optical = false;
    bool solidState = false;
};

QByteArray firstLine(const QString &path); // the first line of a file in sysfs, without surrounding spaces
// Properties from the device manager's database, such as "ID_FS_TYPE". Their values have no quotes.
QHash<QByteArray, QByteArray> deviceProperties(const QString &path);

// If the database has no label, this tries to read it from the device `node`. Tests pass another root folder.
BlockDevice blockDevice(dev_t number, const QByteArray &node, const QByteArray &root = {});
}
