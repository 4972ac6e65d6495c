#pragma once

#include "cataloging/request/databasesettings.h"
#include "cataloging/request/settings.h"
#include "cataloging/update/localminutes.h"
#include "platform/files.h"

// What one run catalogues, and by which rules. All its threads read it, and none changes it.
struct ScanSource {
    // The tree walker takes a folder's entries in the order of their names, and goes down into each folder as
    // it comes. The list walker takes them as the system gives them, and the folders' contents after them;
    // for the same `depth` it lists one level less.
    enum class Walker { Tree, List };

    explicit ScanSource(const catSettingsBlock &request);

    catSettingsBlock settings;
    DatabaseSettings database;
    Walker walker;
    bool opensCdrImages; // the suffix is also that of drawings
    QByteArray path; // without links
    platform::FileId root;
    LocalMinutes minutes;

    // After an unmount the mount point is still there, as another folder.
    bool isStillThere() const;
    unsigned threads() const; // that read folders at once
    bool opensFoldersAt(quint32 level) const;
    bool opensArchivesAt(quint32 level) const;
};
