#pragma once

#include <QString>

// A volume that was catalogued carries its identity in ".tavrolind.ulvanor.volinfo.xml" in its root folder,
// so that it is known again under another name. Null: it has none.

QString soCopyDeviceIDString(const QString &folder);

// Makes one where there is none, unless people do not want such files (`noDeviceIDFile`). On a medium that
// cannot be written, and where the file cannot be read, there is no ID and nothing is written: a volume that
// lost its ID would lose its catalogue. Any thread.
QString soWriteOrGetDiskID(const QString &volumePath);
