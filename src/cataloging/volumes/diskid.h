#pragma once

#include <QString>

// Each cataloged volume gets an ID in the file ".tavrolind.ulvanor.volinfo.xml" in its top folder, so that it
// can be recognized even with another name. These return null if there is no ID.

QString soCopyDeviceIDString(const QString &folder);

// Creates an ID if the volume has none, unless people don't want such files (`noDeviceIDFile`). If the medium
// is read-only, or if an existing file can't be read, nothing is written and there is no ID: replacing an ID
// would separate the volume from its catalog. Any thread.
QString soWriteOrGetDiskID(const QString &volumePath);

// Gives a clone its own ID, unless people don't want such files on their disks or it can't be written.
void replaceCopiedDiskID(const QString &volumePath);
