/*
 * Finds and opens cameras through a module that is loaded when first needed, or lists a folder as
 * the only camera for tests.
 */
#include "platform/cameras.h"

#include "platform/files.h"
#include "platform/gphoto/cameracalls.h"
#include "platform/modules.h"
#include "platform/volumetable.h"

#include <cerrno>

namespace platform {

static CameraCalls *cameraCalls()
{
    // Looked up once. If the result is null, it stays null until the program ends.
    static CameraCalls *const calls = callsOfModule<CameraCalls>("tavrolind-gphoto");
    return calls;
}

QList<ConnectedCamera> connectedCameras()
{
    // Checked on each call, so removing the folder is like unplugging the camera. For "/tmp/cam",
    // the port is "disk:/tmp/cam".
    if (const QByteArray folder = qgetenv("TAVROLIND_CAMERA"); !folder.isEmpty()) {
        FileId id;
        const bool isThere = fileId(folder, &id) == 0;
        return isThere ? QList{ConnectedCamera{"Directory Browse", "disk:" + folder}}
                       : QList<ConnectedCamera>();
    }
    if (!volumeTablePath().isEmpty())
        return {}; // tests see no camera of this computer
    return cameraCalls() ? cameraCalls()->connected() : QList<ConnectedCamera>();
}

int openCamera(const ConnectedCamera &camera, std::unique_ptr<CameraConnection> *opened)
{
    return cameraCalls() ? cameraCalls()->open(camera, opened) : ENOSYS;
}
}
