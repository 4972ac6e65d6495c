#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/files/fileengine.h"
#include "core/preferences/preferences.h"
#include "core/preferences/preferences.texts.h"

// The preferences that have a default of their own; every other is read with the one its reader passes.

static const char loggerKey[] = "TavLoggerActive";
static constexpr int extraFieldCount = 5;

static const char *const switchedOn[] = {"showGlobalMenuBar", "useColorLabels", "catalogPhotoMeta",
    "catalogVideoMeta", "catalogMusicMetaData", "catAudioQueryMusicBrainz", "catAudioReadISRC",
    "catIgnoreInvisibles", "catIgnoreAliases", "catIgnorePackages", "SmartFolderWasOpen",
    "VextalAlbumsWasOpen", "LibraryWasOpen", "catalogAskSettings", "batchEjectAfterwards",
    "mainWindowInspectorState", "mainWindowMapState", "catAudioCoverArt", "findDupSize", "findDupCrDate",
    "findDupModDate", "largeCatalogs7", "importKeywordsAppend", "expAddFileCheck", "expAddRating",
    "showFilenameSuffix", "showIconViewRatings", "expAddAnnotations", "placesAutoAdd", "personsAutoAdd",
    "inspUseXMPTaggerCache", "shwFldersInCats", "showNameInIconView", "ContactSheetShowNameInIconView",
    "autoUpdaterRunParallel", "showIconViewGPSGeoTags", "enableIVQuickEdit", "readID3ExtendedTags",
    "cpmLabel", "cpmFinderTags", "cpmComment", "cpmGeoTag", "cpmXMPRating", "cpmXMPKeywords", "cpmXMPCaption",
    "cpmXMPAltText", "cpmXMPExtDescription", "cpmXMPObjectName", "cpmXMPCaptionWriter", "cpmXMPHeadline",
    "cpmXMPInstructions", "cpmXMPCredit", "cpmXMPSource", "cpmXMPLocation", "cpmXMPCity", "cpmXMPState",
    "cpmXMPCountry", "cpmXMPDateCreated", "cpmXMPCopyright", "cpmXMPUsageTerms", "cpmXMPJobID",
    "cpmXMPPersons", "cpmXMPAnnotations", "cpmXMPAlbums", "cpmXMPContactAuthor", "cpmXMPContactTitleAuthor",
    "cpmXMPContactAddress", "cpmXMPContactZIP", "cpmXMPContactCity", "cpmXMPContactState",
    "cpmXMPContactCountry", "cpmXMPContactPhone", "cpmXMPContactEmail", "cpmXMPContactWebsite",
    "tryToPlayMXF"};

static const char *const switchedOff[] = {"usePathFinder", "playSound", "useFinderIcons", "catalogComments",
    "catalogFileCheck", "catalogTextPreviews", "catalogOpenMeta", "catalogFonts", "catalogSuffIttt",
    "catalogDiskImages", "catalogRAR", "catalogTAR", "catalogZIP", "catIgnoreLabels", "auxWindowMapState",
    "CoreSyncOn", "RenameRealFile", "expAddThumbnails", "saveCatPrefsAsDefaults", "sortFoldersTogether",
    "tavCatServer", "catDetectFileSequences", "expAddTextPreview", "useSatelliteMap", "inspShowFaces",
    "ReadColorLabels", "TavLoggerActive", "finderInfoInspectorFollower", "inspShowIconOnlyInLists",
    "markOnline", "exifWriteAllDates", "writeXMPintoRAW", "cpmEXIFCaptureDate", "ignoreVideoCoverArt",
    "NSShowFeedbackMenu"};

static const RgbColor labelColors[] = {
    {0.965, 0.467, 0.439},
    {0.949, 0.725, 0.349},
    {0.937, 0.890, 0.388},
    {0.753, 0.875, 0.369},
    {0.471, 0.694, 0.996},
    {0.796, 0.620, 0.875},
    {0.729, 0.729, 0.729},
    {0.814, 0.102, 0.808},
    {0.128, 0.455, 1.000},
    {0.547, 0.805, 1.000},
    {0.661, 1.000, 0.613},
    {0.163, 0.031, 0.905},
    {0.099, 0.747, 0.361},
    {0.615, 0.415, 0.656},
    {0.715, 0.783, 0.783},
};

static QVariantHash registeredDefaults()
{
    QVariantHash defaults = {
        {"catalogNewThumbPhotoSize", 640},
        {"catalogNewThumbVideoSize", 640},
        {"catalogNextSerial", 1},
        {"catalogDepth", 0},
        {"gViewTextSize", 13},
        {"audioCDpreview", 0},
        {"catalogInternalMovieXMP", 0},
        {"interfaceStyle", 1},
        {"PhotoContactSheetNumColumns", 4},
        {"catalogSerialPrefix", ""},
        {"catalogSerialSuffix", ""},
        {"QSRMCSFormat", "JPEG"},
        {"QSRMCSNumColumns", "3"},
        {"QSRMCSNumRows", "5"},
        {"exifDateEditorPlusMinus3", "+"},
        {"txtReplacementsDelimiterChar", "*"},
        {"photoContactSheetBGColor", RgbColor{1, 1, 1}.toText()},
    };
    for (const char *key : switchedOn)
        defaults.insert(key, true);
    for (const char *key : switchedOff)
        defaults.insert(key, false);
    for (int i = 1; i <= extraFieldCount; ++i)
        defaults.insert("customField" + QString::number(i), Text::ExtraFieldNames[i - 1]);
    for (int i = 1; i <= int(std::size(labelColors)); ++i) {
        defaults.insert("label" + QString::number(i), Text::LabelNames[i - 1]);
        defaults.insert("labelColor" + QString::number(i), labelColors[i - 1].toText());
    }
    return defaults;
}

void VXPrefsManager::setupDefaults()
{
    UserDefaults::standard().registerDefaults(registeredDefaults());
    announceChanges();
    usePreferredTemporaryFolder();
}

void VXPrefsManager::announceChanges()
{
    Notifications::center().remove(&m_observer); // should it be set up again
    UserDefaults &defaults = UserDefaults::standard();
    const auto labelsChanged = [] { Notifications::center().post(Notify::LabelsChanged); };
    defaults.observe("useColorLabels", &m_observer, labelsChanged);
    for (int i = 1; i <= int(std::size(labelColors)); ++i) {
        defaults.observe("label" + QString::number(i), &m_observer, labelsChanged);
        defaults.observe("labelColor" + QString::number(i), &m_observer, labelsChanged);
    }
    const auto switchLog = [this] { tavLogSetActive(prefGetBOOL(loggerKey)); };
    defaults.observe(loggerKey, &m_observer, switchLog);
    switchLog();
}

void usePreferredTemporaryFolder()
{
    const QVariant chosen = UserDefaults::standard().value("tmpFolder");
    if (chosen.typeId() == QMetaType::QString)
        setTemporaryFolder(chosen.toString());
}
