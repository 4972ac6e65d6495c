#pragma once

#include "catalog/contents/statistics.h"
#include "catalog/records/fieldcodes.h"
#include "core/desktop/fileinfo.h"
#include "core/feedback/waitingpeople.h"
#include "metadata/readers/readercontext.h"

// What to do if a new catalog is requested and the volume or folder already has one.
enum class DuplicateMode { Refuse, MakeNew, Ask };

// A cataloging request with all its settings. To make one, fill it from the preferences with
// setupCatalogingPrefs() and then set what to catalog. Cataloging uses its own copy.
//
// Every catalog stores the settings it was made with (CatalogField::Settings) for its next updates:
// 23 pairs, little-endian, in the order of the tags that settings.cpp lists:
//    0  u16  tag    2  u16  value; the low half of a larger one
struct catSettingsBlock : ReaderSettings {
    bool diskImages = false; // opens them and catalogs their contents
    bool zipArchives = false;
    bool stuffItArchives = false;
    bool rarArchives = false;
    bool tarArchives = false;
    bool jarIsZip = true;

    bool ignoreInvisibles = true;
    bool ignoreAliases = true;
    bool ignorePackageContents = true;
    bool ignoreLabels = false;
    quint32 depth = 0; // how many folder levels to read; 0: all

    bool finderComments = false;
    bool appleScriptComments = false; // asks the file manager for comments that the server doesn't provide
    bool finderTags = false;
    bool openMetaTags = false;
    bool onlyFinderLabels = false; // updates drop the labels that people set in the catalog
    bool typeCreator = false;
    bool fileCheck = false; // MD5 of every file
    bool folderIcons = false;
    bool allFolderIcons = false; // also of applications
    bool bundleSizes = false;
    bool detectFileSequences = false;
    bool photoFallbackDecode = true;
    bool logStatus = true;
    bool logFileCheckPaths = false;

    // The request.
    bool isUpdate = false; // updates `catalogID`
    quint32 catalogID = 0;
    QString sourcePath; // the volume or folder to catalog
    QString volumePath; // where the volume is mounted; null: nowhere
    bool sourceIsVolumeRoot = false;
    DuplicateMode duplicateMode = DuplicateMode::Refuse;
    bool updateExisting = false; // updates an existing catalog, unless people are asked
    bool interactive = false; // somebody is there to answer questions and read alerts
    bool ejectAfterwards = false;
    bool quitAfterwards = false; // if nothing else is being cataloged then
    WaitingPeople people; // if they still wait, the new catalog is shown
    bool extendedFormat = true; // updates keep the format of their catalog
    quint32 targetFolderID = 0; // the database folder for the new catalog
    QString comment; // for the new catalog, like location and label
    QString location;
    quint16 label = 0;

    // Filled in while the request is carried out.
    feVolumeInfoBlock volumeInfo;
    platform::FileId sourceFile; // as it was requested; a different volume may be there later
    tmCatalogStatsRecord stats;
    int result = 0; // -128: people canceled

    bool isOfAudioCD() const { return volumeInfo.mediaType == VolumeType::AudioCD; }

    QByteArray encode() const;
    // Reads the settings that a catalog stores. Missing ones are set to off or 0.
    void decode(QByteArrayView stored);
    QString description() const; // for the log
};

// Fills in the preferences. If `sourcePath` is set, also finds its volume. Other values of the request stay
// the same.
void setupCatalogingPrefs(catSettingsBlock &settings);
void saveCatSettingsToDefaults(const catSettingsBlock &settings);

// Applies the settings that a catalog stores, if it has any.
void overlaySettingsOfCatalog(quint32 catalog, catSettingsBlock &settings);
void getCatSettingsFromCatalog(quint32 catalog, catSettingsBlock &settings); // on top of the preferences
