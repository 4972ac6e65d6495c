#pragma once

#include <QString>
#include <QStringList>

// Files and volumes as the desktop shows them.
namespace VXWorkspace {
bool isVolumeOrFolder(const QString &path);
int numFoldersInPathArray(const QStringList &paths);
// The path inside its volume, so that it stays the same wherever that is mounted next time; a path on the
// computer's own volume is unchanged.
QString localPath(const QString &path);
QString uniqueFileNameInFolder(const QString &folder, const QString &baseName);

// Any path on the volume will do. A failure is logged, and shown when allowed.
void ejectInBackground(const QString &path, bool showErrors);
}
