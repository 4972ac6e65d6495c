#pragma once

#include <QByteArrayList>
#include <QList>
#include <QString>
#include <functional>
#include <memory>

// Cameras connected by cable. Every call waits for the camera. Use the same thread for all calls, even to
// different cameras. Results are 0 or errno: EBUSY if another program is using the camera, ENODEV if it was
// disconnected.
//
// Tests can set TAVROLIND_CAMERA to a folder. While it exists, it is the only camera. With a table of volumes
// (platform/mounts/volumetable.h), real cameras are ignored, too.
namespace platform {

struct Volume;

struct ConnectedCamera {
    QString model;
    QByteArray port; // changes when the camera is connected again
    bool operator==(const ConnectedCamera &) const = default;
};

// Paths on the camera start with "/".
class CameraConnection {
public:
    struct File {
        quint64 size = 0;
        qint64 modified = 0; // Unix time; 0 if unknown
    };

    virtual ~CameraConnection() = default; // other programs can then use the camera

    virtual QString serialNumber() = 0; // null if the camera doesn't have one
    // Returns names, not paths.
    virtual int list(const QByteArray &folder, QByteArrayList *folders, QByteArrayList *files) = 0;
    virtual int describe(const QByteArray &path, File *file) = 0;
    virtual QByteArray thumbnail(const QByteArray &path) = 0; // in the camera's own format
    // Starting with "Exif"; empty for anything but JPEG files.
    virtual QByteArray exif(const QByteArray &path) = 0;
    // Writes to an open file. `goesOn` is called with the progress from 0 to 1, and returns false to stop.
    virtual int download(const QByteArray &path, int file, const std::function<bool(double)> &goesOn) = 0;
    virtual int remove(const QByteArray &path) = 0;
};

QList<ConnectedCamera> connectedCameras(); // without memory cards, which are volumes
// Whether this volume is the same camera, opened by the desktop. We can't use the camera then. Tests pass
// another root folder.
bool isCameraVolume(const Volume &volume, const ConnectedCamera &camera, const QByteArray &root = {});
int openCamera(const ConnectedCamera &camera, std::unique_ptr<CameraConnection> *opened);
}
