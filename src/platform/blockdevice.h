#pragma once

#include <QByteArray>
#include <QHash>
#include <QString>
#include <sys/types.h>

// What is known of the drive behind a volume, from sysfs and the device manager's database; both can be
// read without rights on the device itself.
namespace platform {

struct BlockDevice {
    QString label; // of the file system on it
    QString fileSystem;
    QString uuid; // of the file system; formatting changes it
    QString model;
    QString serial; // USB serial number
    QString medium; // in an optical drive: "cd", "cd_r", "dvd_ram", "dvd_plus_rw", "bd_re" ...
    int audioTracks = 0; // on the disc in it
    bool removable = false; // the medium leaves the drive
    bool external = false; // the drive leaves the computer; also an image file
    bool optical = false;
    bool solidState = false;
};

QByteArray firstLine(const QString &path); // of a file of sysfs, without white space around it
// What the device manager's database says, such as "ID_FS_TYPE". Its values have no quotes.
QHash<QByteArray, QByteArray> deviceProperties(const QString &path);

// The node is asked for its label when the database knows none. Tests give another root folder.
BlockDevice blockDevice(dev_t number, const QByteArray &node, const QByteArray &root = {});
}
