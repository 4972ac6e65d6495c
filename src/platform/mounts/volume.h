#pragma once

#include <QString>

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
}
