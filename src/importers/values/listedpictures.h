#pragma once

#include <QByteArray>
#include <QStringList>
#include <vector>

class Progress;

// Makes thumbnails of picture files that another program stores next to its catalog. Glintwick decodes
// several at the same time, and this function waits for it. A thumbnail is empty if its path is empty, if the
// file isn't a picture, and after Stop.
std::vector<QByteArray> listedThumbnails(const QStringList &paths, const Progress &progress);

// Returns the path of a file in this folder, or null if the name or a link leads out of the folder.
QString pathInside(const QString &folder, const QString &name);
