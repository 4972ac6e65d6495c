#pragma once

#include <QImage>
#include <QStringList>
#include <functional>

// The cameras of this computer. Main thread.
class FrameSource {
public:
    using Show = std::function<void(const QImage &frame)>;

    virtual ~FrameSource() = default;
    virtual QStringList cameras() const = 0; // the default camera first
    virtual void start(int camera, Show show) = 0; // stops the camera that is running
    virtual void stop() = 0;
};
