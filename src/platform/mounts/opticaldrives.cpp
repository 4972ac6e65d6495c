/*
 * Finds empty disc drives and opens their trays by sending ioctl requests to the device nodes. If
 * a table of volumes is set, both functions use that instead and no real drive is asked.
 */
#include "platform/mounts/opticaldrives.h"

#include "platform/mounts/volumetable.h"

#include <QDir>
#include <QFile>
#include <cerrno>
#include <climits>
#include <fcntl.h>
#include <linux/cdrom.h>
#include <sys/ioctl.h>
#include <unistd.h>

namespace platform {

// Returns the drive's answer, or -errno. An empty drive can be opened only with O_NONBLOCK.
static int askDrive(const QString &device, unsigned long request, int argument = 0)
{
    const int file = open(QFile::encodeName(device).constData(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    if (file < 0)
        return -errno;
    const int answer = ioctl(file, request, argument);
    // close() can change errno, so it's kept first.
    const int error = errno;
    close(file);
    return answer < 0 ? -error : answer;
}

QList<OpticalDrive> emptyOpticalDrives()
{
    if (!volumeTablePath().isEmpty())
        return emptyDrivesOfTable();
    QList<OpticalDrive> drives;
    const QDir blockDevices("/sys/block");
    for (const QString &name : blockDevices.entryList({"sr*"}, QDir::Dirs)) {
        const QString device = "/dev/" + name;
        const int abilities = askDrive(device, CDROM_GET_CAPABILITY);
        // Errors must be ruled out first: a negative number has many high bits set and could look
        // like a set of abilities.
        if (abilities < 0 || !(abilities & CDC_OPEN_TRAY)
            || askDrive(device, CDROM_DRIVE_STATUS, CDSL_CURRENT) != CDS_NO_DISC)
            continue;
        QFile model(blockDevices.filePath(name + "/device/model"));
        drives.append(
            {device, model.open(QFile::ReadOnly) ? QString::fromUtf8(model.readAll().trimmed()) : name});
    }
    return drives;
}

int openTray(const QString &device)
{
    // A failure such as -EBUSY becomes EBUSY, and an answer of 0 or more becomes 0.
    return volumeTablePath().isEmpty() ? qMax(0, -askDrive(device, CDROMEJECT)) : ejectFromTable(device);
}
}
