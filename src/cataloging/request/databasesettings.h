#pragma once

#include "core/base/results.h"

#include <QString>
#include <QStringList>

// What to skip and how to treat certain files, for everyone who catalogs into this database. Stored as
// "DatabaseSettings.xml" in the database folder: a property list with an array of strings for each key. Other
// programs can store their own keys there.
//
// Each run reads these settings once, when it begins. Except for folder names, all values are the ends of
// names, usually with their period. Upper and lower case are the same.
struct DatabaseSettings {
    QStringList ignoredFolders; // pmrIgnoreFolders: complete names
    QStringList ignoredFolderSuffixes; // pmrIgnoreMetadataFolderSuffixes
    QStringList unreadFileSuffixes; // pmrIgnoreMetadataFileSuffixes: cataloged without metadata
    QStringList ignoredFileSuffixes; // ignoreFileWithSuffixes
    QStringList sequenceFileSuffixes; // possibleSequenceFileSuffixes; empty: the usual picture formats
    QStringList quickLookSuffixes; // quicklookThumbailFileSuffixes (sic)
    QStringList textFileSuffixes; // textFileSuffixes

    bool dbSettingsIgnoreFolder(const QString &name) const;
    bool dbSettingsIgnoreFileNamed(const QString &name) const;
    bool dbSettingsIgnoreMetadataFileName(const QString &name) const;
    bool dbSettingsCanBeSequenceName(const QString &name) const;
    bool dbSettingsCanQuickLook(const QString &name) const;
    bool dbSettingsIsTextFile(const QString &name) const;

    static DatabaseSettings decode(QByteArrayView propertyList); // missing or damaged lists are empty
};

inline const QString databaseSettingsFileName = "DatabaseSettings.xml";

// For editing. If the file is missing, all lists are empty. If it can't be read, the result is an error, and
// the file is never overwritten.
Result dbSettingsRead(const QString &databaseFolder, DatabaseSettings *settings);
Result dbSettingsWrite(const QString &databaseFolder, const DatabaseSettings &settings); // keeps other keys

// Called when a database opens and when people have edited its settings. Any thread, like databaseSettings().
void dbSettingsLoadSettings(const QString &databaseFolder);
DatabaseSettings databaseSettings(); // of the open database
