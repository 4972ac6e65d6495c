#pragma once

#include "platform/volumes/cameras.h"

// Functions that need the camera library. They are in a module that is loaded when first needed, because it
// would slow down every start.
class CameraCalls {
public:
    virtual QList<platform::ConnectedCamera> connected() = 0;
    virtual int open(
        const platform::ConnectedCamera &camera, std::unique_ptr<platform::CameraConnection> *opened) = 0;

protected:
    ~CameraCalls() = default;
};
