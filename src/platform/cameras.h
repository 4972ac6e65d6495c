#pragma once

#include <QByteArrayList>
#include <QList>
#include <QString>
#include <functional>
#include <memory>

// Cameras on a cable. Every call waits for the camera, and all of them, to whichever camera, come from one
// thread. Answers are 0 or errno: EBUSY when another program has the camera, ENODEV when it has gone.
//
// For tests TAVROLIND_CAMERA names a folder, which is then the only camera while it is there. With a table of
// volumes (platform/volumetable.h) there is no other either.
namespace platform {

struct Volume;

struct ConnectedCamera {
    QString model;
    QByteArray port; // another one after the camera was connected again
    bool operator==(const ConnectedCamera &) const = default;
};

// Paths within it begin with "/".
class CameraConnection {
public:
    struct File {
        quint64 size = 0;
        qint64 modified = 0; // Unix time; 0: unknown
    };

    virtual ~CameraConnection() = default; // leaves the camera to other programs

    virtual QString serialNumber() = 0; // null when the camera does not tell
    virtual int list(const QByteArray &folder, QByteArrayList *folders, QByteArrayList *files) = 0; // names
    virtual int describe(const QByteArray &path, File *file) = 0;
    virtual QByteArray thumbnail(const QByteArray &path) = 0; // in whatever format the camera has it
    virtual QByteArray exif(const QByteArray &path) = 0; // from "Exif" on; empty for all but JPEG files
    // Writes into a file that is open. `goesOn` hears which part is done, from 0 to 1.
    virtual int download(const QByteArray &path, int file, const std::function<bool(double)> &goesOn) = 0;
    virtual int remove(const QByteArray &path) = 0;
};

QList<ConnectedCamera> connectedCameras(); // without cards, which are volumes
// Whether the desktop has opened the camera as this volume, and keeps it from us. Tests give another root.
bool isCameraVolume(const Volume &volume, const ConnectedCamera &camera, const QByteArray &root = {});
int openCamera(const ConnectedCamera &camera, std::unique_ptr<CameraConnection> *opened);
}
