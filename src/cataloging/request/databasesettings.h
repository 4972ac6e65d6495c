#pragma once

#include "core/base/results.h"

#include <QString>
#include <QStringList>

// What to leave out, and which files to treat in what way, for everybody who catalogues into a database:
// "DatabaseSettings.xml" in its folder, a property list with an array of strings under each key. Other keys
// are somebody else's.
//
// A run takes these settings once, when it begins. Except for names of folders, all are ends of names,
// usually with their point, whatever the case of their letters.
struct DatabaseSettings {
    QStringList ignoredFolders; // pmrIgnoreFolders: whole names
    QStringList ignoredFolderSuffixes; // pmrIgnoreMetadataFolderSuffixes
    QStringList unreadFileSuffixes; // pmrIgnoreMetadataFileSuffixes: catalogued without their metadata
    QStringList ignoredFileSuffixes; // ignoreFileWithSuffixes
    QStringList sequenceFileSuffixes; // possibleSequenceFileSuffixes; none: those of picture sequences
    QStringList quickLookSuffixes; // quicklookThumbailFileSuffixes, spelled so
    QStringList textFileSuffixes; // textFileSuffixes

    bool dbSettingsIgnoreFolder(const QString &name) const;
    bool dbSettingsIgnoreFileNamed(const QString &name) const;
    bool dbSettingsIgnoreMetadataFileName(const QString &name) const;
    bool dbSettingsCanBeSequenceName(const QString &name) const;
    bool dbSettingsCanQuickLook(const QString &name) const;
    bool dbSettingsIsTextFile(const QString &name) const;

    static DatabaseSettings decode(QByteArrayView propertyList); // what is missing or damaged is empty
};

inline const QString databaseSettingsFileName = "DatabaseSettings.xml";

// For editing. A missing file has empty lists; one that cannot be read is an error, and is never written
// over.
Result dbSettingsRead(const QString &databaseFolder, DatabaseSettings *settings);
Result dbSettingsWrite(const QString &databaseFolder, const DatabaseSettings &settings); // other keys stay

// When a database opens, and when its settings were edited. Any thread, as databaseSettings().
void dbSettingsLoadSettings(const QString &databaseFolder);
DatabaseSettings databaseSettings(); // of the open database
