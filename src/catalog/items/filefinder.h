#pragma once

#include "catalog/items/itemref.h"

#include <QHash>
#include <QStringList>

// False for what an online service keeps, and for what lies in an archive, whose path is that of the archive.
bool hasFileToRead(const VextalItem &item);
// The paths that other programs may have of a file or folder: of an image sequence all frames. None while
// they are not at hand, and none of what lies in an archive.
QStringList filesForOthers(const VextalItem &item);

// Finds the files of many items, and asks for a medium that is missing, or a cataloged folder that has
// moved, only once. Main thread.
class FileFinder {
public:
    bool bringMedium(quint32 catalog); // false when it is not there, even now
    // Null without the medium. The file need not exist; of an image sequence it is the first frame.
    QString path(const VextalItem &item);

private:
    QHash<quint32, bool> m_media;
};
