#pragma once

#include <memory>

// Answers the questions that the model has about volumes, disk images, sidecars, exiftool and shared
// settings, and notices when volumes are mounted or unmounted. Create it on the main thread and keep it while
// the program runs.
class ModelServices {
public:
    ModelServices();
    ~ModelServices();

private:
    struct Private;
    const std::unique_ptr<Private> d;
};
