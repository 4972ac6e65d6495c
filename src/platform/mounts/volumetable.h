#pragma once

#include "platform/mounts/opticaldrives.h"
#include "platform/mounts/volume.h"

#include <QList>
#include <optional>

// A table of volumes for tests, which usually can't mount real ones. TAVROLIND_VOLUMES is the path of a JSON
// file, which is read every time it's needed. So a test mounts and unmounts volumes by replacing the file
// (QSaveFile):
//
//   [{"mountPath": "/some/folder", "name": "Holiday", "fileSystem": "exfat", "totalBytes": 64000000000}]
//
// The members are those of platform::Volume, with the same defaults. Only the mount path is required.
// Ejecting removes the volume from the file, or fails with the number in "ejectError". A row with "mounted":
// false is a share that mountShare() can mount by its "remountUrl".
namespace platform {
std::optional<QList<Volume>> volumeTable(); // empty if the real volumes are used
QString volumeTablePath();
QList<OpticalDrive> emptyDrivesOfTable();
int ejectFromTable(const QString &mountPathOrDrive);
int mountInTable(const QString &url);
}
