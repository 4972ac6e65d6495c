#pragma once

#include <QDateTime>
#include <QString>

// When all files of the last batch had come from a device, by IngestDevice::identity(): what is newer was not
// copied yet. Civil time, as the dates of the files. Any thread.
QDateTime lastDownloadFrom(const QString &identity); // invalid: never
void rememberDownloadFrom(const QString &identity, const QDateTime &when);
QDateTime civilTimeNow();
