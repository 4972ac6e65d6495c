/*
 * Delivers camera pictures as images to a callback. The chosen camera feeds a capture session, the
 * session feeds a video sink, and the sink's signal calls the function given to start until stop
 * clears it. Cameras are chosen by their index in the list that cameras() returns.
 */
#include "cataloging/windows/framesource.h"

#include <QCamera>
#include <QCameraDevice>
#include <QMediaCaptureSession>
#include <QMediaDevices>
#include <QVideoFrame>
#include <QVideoSink>

namespace {
class Cameras : public FrameSource {
public:
    Cameras()
    {
        const QCameraDevice usual = QMediaDevices::defaultVideoInput();
        // Moves the default camera to index 0 and keeps the others in order.
        std::ranges::stable_partition(
            m_devices, [&](const QCameraDevice &device) { return device == usual; });
        m_session.setVideoSink(&m_sink);
        QObject::connect(
            &m_sink, &QVideoSink::videoFrameChanged, &m_sink,
            [this](const QVideoFrame &frame) {
                // A frame that was queued before stop can still arrive after it, when m_show is
                // empty.
                if (m_show && frame.isValid())
                    m_show(frame.toImage());
            },
            Qt::QueuedConnection); // frames may arrive on the camera's thread
    }
    QStringList cameras() const override
    {
        QStringList names;
        for (const QCameraDevice &device : m_devices)
            names << device.description();
        return names;
    }
    void start(int camera, Show show) override
    {
        stop();
        m_show = std::move(show);
        // value() gives an empty device for an index outside the list, where at() would not allow
        // one.
        m_camera = std::make_unique<QCamera>(m_devices.value(camera));
        m_session.setCamera(m_camera.get());
        m_camera->start();
    }
    void stop() override
    {
        m_show = nullptr;
        m_session.setCamera(nullptr);
        m_camera.reset();
    }

private:
    QList<QCameraDevice> m_devices = QMediaDevices::videoInputs();
    Show m_show;
    QVideoSink m_sink;
    std::unique_ptr<QCamera> m_camera;
    // Declared last so that it is destroyed first, while the sink and the camera it points to
    // still exist.
    QMediaCaptureSession m_session;
};
}

// The module that the barcode scanner loads when its window opens.
extern "C" Q_DECL_EXPORT FrameSource *openCameras()
{
    return new Cameras;
}
