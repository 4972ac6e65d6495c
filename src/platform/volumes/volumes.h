#pragma once

#include "platform/mounts/volume.h"

#include <QList>
#include <QObject>
#include <QStringList>
#include <functional>
#include <optional>

// The mounted volumes: disks, sticks, discs and shares, as people know them. Tests can use a table in a JSON
// file instead (platform/mounts/volumetable.h).
namespace platform {

// If the server of a share doesn't respond, its sizes and dates are 0.
QList<Volume> mountedVolumes(); // without pseudo file systems
// Returns the volume that contains an existing path. `inside` receives the path within the volume ("" for the
// volume itself).
std::optional<Volume> volumeOf(const QString &path, QString *inside = nullptr);
// Whether this is a folder that Windows or a NAS keeps at the top of each disk or share, mostly for deleted
// files. Only its name tells.
bool belongsToOtherSystem(const QString &path);
bool isSolidState(const QString &device); // "/dev/sda1" or "sda1"

// Unmounts a volume, then opens the drive or turns it off if possible. Returns 0 or errno. May take as long
// as the device needs to write all data.
[[nodiscard]] int ejectVolume(const QString &mountPath);

// Asks the desktop to mount a share. Returns 0 or errno. Without a password, the desktop may use one it has
// stored. Waits for the server.
[[nodiscard]] int mountShare(const QString &url, const QString &user = {}, const QString &password = {});

// Calls `changed` with the mount paths of new and removed volumes, as long as `context` exists. Call this on
// the thread of `context`.
void watchVolumes(
    QObject *context, std::function<void(const QStringList &mounted, const QStringList &unmounted)> changed);
}
