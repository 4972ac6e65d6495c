/*
 * Finds and opens cameras through a module that is loaded at run time, so the program also works
 * without it. A folder from the environment or a table of volumes takes the place of real cameras
 * in the list. isCameraVolume() compares a camera with a volume that the desktop has opened, by
 * port or by serial number.
 */
#include "platform/volumes/cameras.h"

#include "platform/files/files.h"
#include "platform/gphoto/cameracalls.h"
#include "platform/mounts/blockdevice.h"
#include "platform/mounts/volumetable.h"
#include "platform/system/modules.h"
#include "platform/volumes/volumes.h"

#include <QFile>
#include <cerrno>
#include <cstdio>

namespace platform {

static CameraCalls *cameraCalls()
{
    // Looked up on the first call only. A null result is kept as well, so each caller checks for
    // it.
    static CameraCalls *const calls = callsOfModule<CameraCalls>("tavrolind-gphoto");
    return calls;
}

QList<ConnectedCamera> connectedCameras()
{
    if (const QByteArray folder = qgetenv("TAVROLIND_CAMERA"); !folder.isEmpty()) {
        FileId id;
        const bool isThere = fileId(folder, &id) == 0;
        return isThere ? QList{ConnectedCamera{"Directory Browse", "disk:" + folder}}
                       : QList<ConnectedCamera>();
    }
    if (!volumeTablePath().isEmpty())
        return {}; // tests must not use this computer's cameras
    return cameraCalls() ? cameraCalls()->connected() : QList<ConnectedCamera>();
}

// The desktop names such a volume after the camera's port, or after its name in the device manager's
// database.
bool isCameraVolume(const Volume &volume, const ConnectedCamera &camera, const QByteArray &root)
{
    constexpr int usbDevices = 189, devicesOfOneBus = 128; // as numbered by the kernel
    int bus = 0, device = 0;
    if ((volume.fileSystem != "gphoto2" && volume.fileSystem != "mtp")
        || std::sscanf(camera.port, "usb:%d,%d", &bus, &device) != 2)
        return false;
    // The kernel gives every bus 128 numbers and counts from 0, while buses and devices count from
    // 1: "usb:002,005" is 1 * 128 + 5 - 1 = 132, so the file is "c189:132".
    const int number = (bus - 1) * devicesOfOneBus + device - 1;
    const QString known =
        QString("%1/run/udev/data/c%2:%3")
            .arg(QFile::decodeName(root), QString::number(usbDevices), QString::number(number));
    // Without a serial number only the port can match; an empty one must not match a volume
    // without a name.
    const QByteArray serial = deviceProperties(known).value("ID_SERIAL");
    return volume.name == '[' + QString::fromLatin1(camera.port) + ']'
        || (!serial.isEmpty() && volume.name.compare(QString::fromUtf8(serial), Qt::CaseInsensitive) == 0);
}

int openCamera(const ConnectedCamera &camera, std::unique_ptr<CameraConnection> *opened)
{
    return cameraCalls() ? cameraCalls()->open(camera, opened) : ENOSYS;
}
}
