/*
 * Lists the optical drives in sysfs whose disc has audio tracks, and describes each as a read-only
 * volume. The details come from blockDevice(), which is asked by device number.
 */
#include "platform/volumes/audiodiscs.h"

#include "platform/mounts/blockdevice.h"

#include <QDir>
#include <QFile>
#include <sys/sysmacros.h>

namespace platform {

QList<Volume> audioDiscs(const QByteArray &root)
{
    constexpr quint64 kernelSector = 512, audioBlock = 2352;
    QList<Volume> discs;
    const QDir drives(QFile::decodeName(root) + "/sys/block");
    for (const QString &name : drives.entryList({"sr*"}, QDir::Dirs)) {
        // "11:0" gives major 11 and minor 0. An empty line still has one part, so both lookups
        // stay within the list.
        const QList<QByteArray> number = firstLine(drives.filePath(name + "/dev")).split(':');
        const BlockDevice drive = blockDevice(makedev(number[0].toUInt(), number.last().toUInt()), {}, root);
        if (drive.audioTracks == 0)
            continue;
        Volume disc;
        disc.mountPath = disc.device = "/dev/" + name;
        disc.name = "Audio CD"; // audio discs don't have a label
        disc.fileSystem = "cddafs";
        disc.medium = drive.medium;
        disc.model = drive.model;
        disc.serial = drive.serial;
        disc.internal = !drive.external;
        // 1000 sectors become 512,000 bytes. The minimum avoids a size of 0, which would mean a
        // server that isn't responding.
        disc.totalBytes =
            qMax(audioBlock, firstLine(drives.filePath(name + "/size")).toULongLong() * kernelSector);
        disc.optical = disc.ejectable = disc.removable = disc.readOnly = true;
        discs.append(disc);
    }
    return discs;
}
}
