#pragma once

#include "cataloging/request/databasesettings.h"
#include "cataloging/request/settings.h"
#include "cataloging/update/localminutes.h"
#include "platform/files/files.h"

// Where a folder always gets a new date when a file is added. Windows doesn't do that on FAT, and many cloud
// drives have no dates for folders.
bool datesItsFolders(const QString &volumePath);

// What is being cataloged, and with which settings. All threads read this, and nobody changes it.
struct ScanSource {
    // The tree walker reads entries sorted by name, and goes into each subfolder as soon as it gets there.
    // The list walker reads entries in the order of the file system, and subfolders only after all entries of
    // their folder. With the same `depth`, it reads one level less.
    enum class Walker { Tree, List };

    explicit ScanSource(const catSettingsBlock &request);

    catSettingsBlock settings;
    DatabaseSettings database;
    Walker walker;
    bool opensCdrImages; // drawings can have the same suffix
    QByteArray path; // with links resolved
    platform::FileId root;
    bool keepsInodes; // a file or folder has the same inode number as long as it exists
    LocalMinutes minutes;

    // After an unmount, the mount point still exists, but it is a different folder.
    bool isStillThere() const;
    // See catalog/records/foldernumber.h. `birth` is in nanoseconds since 1970.
    quint32 folderNumber(quint64 inode, qint64 birth) const;
    quint32 fileNumber(quint64 inode, qint64 birth) const; // see FoundEntry
    // Whether a link leads to a folder outside of what is being cataloged, or did so while that was there.
    bool isLinkToOtherPlace(const QByteArray &link) const;
    unsigned threads() const; // how many threads read folders at once
    bool opensFoldersAt(quint32 level) const;
    bool opensArchivesAt(quint32 level) const;
};
