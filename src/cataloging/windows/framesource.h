#pragma once

#include <QImage>
#include <QStringList>
#include <functional>

// The cameras of this computer. Main thread.
class FrameSource {
public:
    using Show = std::function<void(const QImage &frame)>;

    virtual ~FrameSource() = default;
    virtual QStringList cameras() const = 0; // the usual one first
    virtual void start(int camera, Show show) = 0; // in place of the one that runs
    virtual void stop() = 0;
};
