#pragma once

#include <QDateTime>
#include <QString>

// The date of the last complete import from a device, which is identified by IngestDevice::identity(). Newer
// files weren't copied yet. The date is civil time, like the dates of files. Can be used on any thread.
QDateTime lastDownloadFrom(const QString &identity); // invalid if there was none
void rememberDownloadFrom(const QString &identity, const QDateTime &when);
QDateTime civilTimeNow();
