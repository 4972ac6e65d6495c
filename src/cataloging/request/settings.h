#pragma once

#include "catalog/contents/statistics.h"
#include "catalog/records/fieldcodes.h"
#include "core/desktop/fileinfo.h"
#include "metadata/readers/readercontext.h"

// When a new catalogue is asked for and there is one of the same volume or folder already.
enum class DuplicateMode { Refuse, MakeNew, Ask };

// A cataloguing request and everything it should heed. Whoever asks for one fills it from the preferences,
// sets what the request is about, and hands it over; the run works on its own copy.
//
// Every catalogue keeps the choices it was made with (CatalogField::Settings), for its next updates:
// 23 pairs, little-endian, in the order of the tags that settings.cpp lists:
//    0  u16  tag    2  u16  value; the low half of a larger one
struct catSettingsBlock : ReaderSettings {
    bool diskImages = false; // these are opened, and what they hold is catalogued
    bool zipArchives = false;
    bool stuffItArchives = false;
    bool rarArchives = false;
    bool tarArchives = false;
    bool jarIsZip = true;

    bool ignoreInvisibles = true;
    bool ignoreAliases = true;
    bool ignorePackageContents = true;
    bool ignoreLabels = false;
    quint32 depth = 0; // levels of folders; 0: all

    bool finderComments = false;
    bool appleScriptComments = false; // asks the file manager for those that a server does not tell
    bool finderTags = false;
    bool openMetaTags = false;
    bool onlyFinderLabels = false; // an update drops the labels that people gave in the catalogue
    bool typeCreator = false;
    bool fileCheck = false; // MD5 of every file
    bool folderIcons = false;
    bool allFolderIcons = false; // of applications too
    bool bundleSizes = false;
    bool detectFileSequences = false;
    bool photoFallbackDecode = true;
    bool logStatus = true;
    bool logFileCheckPaths = false;

    // The request.
    bool isUpdate = false; // of `catalogID`
    quint32 catalogID = 0;
    QString sourcePath; // the volume or folder to catalogue
    QString volumePath; // where its volume is mounted; null: nowhere
    bool sourceIsVolumeRoot = false;
    DuplicateMode duplicateMode = DuplicateMode::Refuse;
    bool updateExisting = false; // a catalogue that exists is updated, unless people are asked
    bool interactive = false; // somebody is there to answer questions and read alerts
    bool ejectAfterwards = false;
    bool quitAfterwards = false; // when no other run goes on
    bool extendedFormat = true; // an update keeps the format of its catalogue
    quint32 targetFolderID = 0; // folder of the database that receives the new catalogue
    QString comment; // of the new catalogue, as location and label
    QString location;
    quint16 label = 0;

    // What the run finds out.
    feVolumeInfoBlock volumeInfo;
    platform::FileId sourceFile; // when it was asked for: what lies there later may be another volume
    tmCatalogStatsRecord stats;
    int result = 0; // -128: people did not want it

    bool isOfAudioCD() const { return volumeInfo.mediaType == VolumeType::AudioCD; }

    QByteArray encode() const;
    // Takes over the choices of a catalogue. One that is not in there is off, or 0.
    void decode(QByteArrayView stored);
    QString description() const; // for the log
};

// From the preferences; with a source path, its volume too. What else the request says stays.
void setupCatalogingPrefs(catSettingsBlock &settings);
void saveCatSettingsToDefaults(const catSettingsBlock &settings);

// The choices that a catalogue was made with; one that keeps none leaves the settings as they are.
void overlaySettingsOfCatalog(quint32 catalog, catSettingsBlock &settings);
void getCatSettingsFromCatalog(quint32 catalog, catSettingsBlock &settings); // over the preferences
