#pragma once

#include <QString>
#include <QStringList>

// Files and volumes as the desktop shows them.
namespace VXWorkspace {
bool isVolumeOrFolder(const QString &path);
int numFoldersInPathArray(const QStringList &paths);
// The path within its volume, which stays the same if the volume is mounted somewhere else next time. A path
// on the computer's system volume is returned unchanged.
QString localPath(const QString &path);
QString uniqueFileNameInFolder(const QString &folder, const QString &baseName);

// Takes any path on the volume. Failures are logged, and shown if `showErrors` is set.
void ejectInBackground(const QString &path, bool showErrors);
}
