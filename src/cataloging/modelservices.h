#pragma once

#include <memory>

// While it lives, it answers what the model asks about volumes, disk images, sidecars, exiftool and shared
// settings, and follows the volumes that come and go. Made on the main thread.
class ModelServices {
public:
    ModelServices();
    ~ModelServices();

private:
    struct Private;
    const std::unique_ptr<Private> d;
};
