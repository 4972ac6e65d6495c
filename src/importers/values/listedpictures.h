#pragma once

#include <QByteArray>
#include <QStringList>
#include <vector>

class Progress;

// Thumbnails of the picture files that a foreign catalogue has beside it: Glintwick decodes several at once.
// For an empty path, a file that is no picture, and after Stop there is none. Waits.
std::vector<QByteArray> listedThumbnails(const QStringList &paths, const Progress &progress);

// The path of a regular file in that folder, whatever its name or a link in it tries; else null.
QString pathInside(const QString &folder, const QString &name);
