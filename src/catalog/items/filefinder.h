#pragma once

#include "catalog/items/itemref.h"

#include <QHash>
#include <QSet>
#include <QStringList>

// False for files in cloud stores, and for those inside an archive, because their path is that of the
// archive.
bool hasFileToRead(const VextalItem &item);
// Returns the paths of a file or folder for other programs. An image sequence has a path for each frame.
// Empty if the files aren't available or are inside an archive, or if people haven't said yet which of two
// identical disks they are on.
QStringList filesForOthers(const VextalItem &item);

// Whether other programs have given the item's name to a different file since the last update, so that
// commands must not read it. False if there is no file.
bool hasOtherFile(const VextalItem &item, const QString &path);

// Finds the files of many items. If a medium is missing or a cataloged folder was moved, it asks people only
// once. If they don't connect a medium, it doesn't ask for the others either, so use one finder for a whole
// command. Main thread.
class FileFinder {
public:
    bool bringMedium(quint32 catalog); // returns false if the medium isn't available
    // True once people were asked for a medium and it didn't come. Most commands then go on with the files
    // that are there, but one that deletes files must end.
    bool hasGivenUp() const { return !m_mayAsk; }
    // Null if the medium is missing. The file may not exist. For an image sequence, this is the first frame.
    QString path(const VextalItem &item);

private:
    bool reachesCatalogedFiles(quint32 catalog);

    QHash<quint32, bool> m_media;
    bool m_mayAsk = true;
};

// Call this first in an undo or redo that moves files. Returns false if people didn't connect a medium, or
// didn't confirm that it's the right one. The step then stays, so that they can try again. An update may end
// while they are asked, so find remembered items only afterward. Main thread.
[[nodiscard]] bool bringMediaOrKeepStep(const QSet<quint32> &catalogs);
