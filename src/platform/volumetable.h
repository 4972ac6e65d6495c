#pragma once

#include "platform/opticaldrives.h"
#include "platform/volumes.h"

// A table of volumes for tests, which can hardly mount any. TAVROLIND_VOLUMES names a JSON file, read
// anew on every question, so a test mounts and unmounts by replacing it (QSaveFile):
//
//   [{"mountPath": "/some/folder", "name": "Holiday", "fileSystem": "exfat", "totalBytes": 64000000000}]
//
// The members are those of platform::Volume, with the same defaults; only the mount path must be there.
// Ejecting takes the volume out of the file, or fails with the number that "ejectError" states. A row with
// "mounted": false is a share that mountShare() brings, by its "remountUrl".
namespace platform {
std::optional<QList<Volume>> volumeTable(); // empty: the real volumes count
QString volumeTablePath();
QList<OpticalDrive> emptyDrivesOfTable();
int ejectFromTable(const QString &mountPathOrDrive);
int mountInTable(const QString &url);
}
