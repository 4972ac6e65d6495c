#pragma once

#include "platform/cameras.h"

// What only the camera library can do for us. It lies in a module, for it would make every start of the
// program longer.
class CameraCalls {
public:
    virtual QList<platform::ConnectedCamera> connected() = 0;
    virtual int open(
        const platform::ConnectedCamera &camera, std::unique_ptr<platform::CameraConnection> *opened) = 0;

protected:
    ~CameraCalls() = default;
};
