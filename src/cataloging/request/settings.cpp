#include "cataloging/request/settings.h"

#include "catalog/storage/cataloglist.h"
#include "cataloging/request/databasesettings.h"
#include "core/base/bytes.h"
#include "core/preferences/preferences.h"
#include "platform/volumes.h"

#include <limits>
#include <variant>

namespace {

using Flag = bool catSettingsBlock::*;
using Number = quint32 catSettingsBlock::*;

struct Option {
    quint16 tag; // in what a catalogue keeps; 0: only the preferences know it
    const char *preference;
    std::variant<Flag, Number> member;
    qint32 byDefault = 0;
    qint32 inPlaceOfZero = 0;
    qint32 maximum = std::numeric_limits<qint32>::max(); // above it, the default counts

    quint32 value(const catSettingsBlock &settings) const
    {
        return std::visit([&](auto member) { return quint32(settings.*member); }, member);
    }
    void setValue(catSettingsBlock &settings, quint32 value) const
    {
        std::visit([&](auto member) { settings.*member = value; }, member);
    }
    bool isFlag() const { return std::holds_alternative<Flag>(member); }
};

constexpr quint16 contactSheetTag = 31;
constexpr int thumbnailSize = 640, smallestThumbnailSize = 128;
constexpr int longestPreview = 120; // seconds

using Settings = catSettingsBlock;
const Option options[] = {
    {1, "catalogPhotoMeta", &Settings::photoMeta, true},
    {2, "catalogNewThumbPhotoSize", &Settings::photoThumbSize, thumbnailSize, smallestThumbnailSize},
    {3, "catalogVideoMeta", &Settings::videoMeta, true},
    {4, "catalogNewThumbVideoSize", &Settings::videoThumbSize, thumbnailSize, smallestThumbnailSize},
    {5, "catalogMusicMetaData", &Settings::audioMeta, true},
    {6, "audioPreviewDuration7", &Settings::audioPreviewSeconds, 0, 0, longestPreview},
    {7, "catalogTextPreviews", &Settings::textPreviews},
    {8, "catalogFonts", &Settings::fonts},
    {9, "catalogDepth", &Settings::depth},
    {10, "catalogComments", &Settings::finderComments},
    {11, "catalogFileCheck", &Settings::fileCheck},
    {12, "catalogOpenMeta", &Settings::finderTags},
    {14, "catalogDiskImages", &Settings::diskImages},
    {15, "catalogZIP", &Settings::zipArchives},
    {16, "catalogSuffIttt", &Settings::stuffItArchives},
    {17, "catalogRAR", &Settings::rarArchives},
    {18, "catalogTAR", &Settings::tarArchives},
    {19, "catIgnoreInvisibles", &Settings::ignoreInvisibles, true},
    {20, "catIgnoreAliases", &Settings::ignoreAliases, true},
    {21, "catIgnorePackages", &Settings::ignorePackageContents, true},
    {22, "catIgnoreLabels", &Settings::ignoreLabels},
    {30, "catDetectFileSequences", &Settings::detectFileSequences},
    {contactSheetTag, "videoMiniContactSheet", &Settings::videoContactSheet},
    {0, "numBytesForTextFiles", &Settings::textPreviewBytes, 256, 256},
    {0, "LogFileCheckPaths", &Settings::logFileCheckPaths},
    {0, "JARisZIP", &Settings::jarIsZip, true},
    {0, "LogMediaPaths", &Settings::logMediaPaths},
    {0, "catalogALLFolderIcons", &Settings::allFolderIcons},
    {0, "catalogFolderIcons", &Settings::folderIcons},
    {0, "logStatusData", &Settings::logStatus, true},
    {0, "getBundlesSizes", &Settings::bundleSizes},
    {0, "useOnlyFinderLabels", &Settings::onlyFinderLabels},
    {0, "tryAppleScriptForComments", &Settings::appleScriptComments},
    {0, "readOpenMeta", &Settings::openMetaTags},
    {0, "catalogFileTypeCreator", &Settings::typeCreator},
    {0, "photoTransWarpSpeed", &Settings::photoFallbackDecode, true},
};

quint32 preferred(const Option &option)
{
    const VXPrefsManager &preferences = VXPrefsManager::singleton();
    if (option.isFlag())
        return preferences.prefGetBOOL(option.preference, option.byDefault);
    const qint32 value = preferences.prefGetNumber(option.preference, option.byDefault, 0, option.maximum);
    return quint32(value == 0 ? option.inPlaceOfZero : value);
}

quint16 storedValue(QByteArrayView stored, quint16 tag)
{
    ByteReader reader(stored);
    while (reader.ok()) {
        const quint16 found = reader.u16();
        const quint16 value = reader.u16();
        if (reader.ok() && found == tag)
            return value;
    }
    return 0;
}
}

QByteArray catSettingsBlock::encode() const
{
    ByteWriter writer;
    for (const Option &option : options) {
        if (option.tag)
            writer.u16(option.tag).u16(quint16(option.value(*this)));
    }
    return writer.result();
}

void catSettingsBlock::decode(QByteArrayView stored)
{
    for (const Option &option : options) {
        if (option.tag)
            option.setValue(*this, storedValue(stored, option.tag));
    }
    if (!audioMeta)
        audioPreviewSeconds = 0;
}

QString catSettingsBlock::description() const
{
    QStringList texts;
    for (const Option &option : options)
        texts.append(QLatin1String(option.preference) + '=' + QString::number(option.value(*this)));
    return texts.join(", ");
}

static bool findVolume(catSettingsBlock &settings)
{
    QString inside;
    const std::optional<platform::Volume> volume = platform::volumeOf(settings.sourcePath, &inside);
    settings.volumePath = volume ? volume->mountPath : QString();
    settings.sourceIsVolumeRoot = volume && inside.isEmpty();
    return volume.has_value();
}

void setupCatalogingPrefs(catSettingsBlock &settings)
{
    if (!settings.sourcePath.isEmpty() && !findVolume(settings))
        return; // the request fails when it is started
    for (const Option &option : options)
        option.setValue(settings, preferred(option));
    settings.sniffUnknownSuffixes =
        !VXPrefsManager::singleton().prefGetBOOL("catalogOnlyKnownSuffixes", true);
    const DatabaseSettings database = databaseSettings();
    settings.quickLookSuffixes = database.quickLookSuffixes;
    settings.textFileSuffixes = database.textFileSuffixes;
    settings.extendedFormat = true;
    settings.regeneratePhotoThumbs = settings.regenerateVideoThumbs = false;
}

void saveCatSettingsToDefaults(const catSettingsBlock &settings)
{
    VXPrefsManager &preferences = VXPrefsManager::singleton();
    for (const Option &option : options) {
        if (option.tag == 0 || option.tag == contactSheetTag)
            continue;
        if (option.isFlag())
            preferences.prefSetBOOL(option.value(settings), option.preference);
        else
            preferences.prefSetNumber(option.value(settings), option.preference);
    }
    preferences.savePrefs();
}

void overlaySettingsOfCatalog(quint32 catalog, catSettingsBlock &settings)
{
    const CatalogRef found = CatalogList::singleton().find(catalog);
    const QByteArray stored = found ? found->field(CatalogField::Settings) : QByteArray();
    if (!stored.isNull())
        settings.decode(stored);
}

void getCatSettingsFromCatalog(quint32 catalog, catSettingsBlock &settings)
{
    setupCatalogingPrefs(settings);
    overlaySettingsOfCatalog(catalog, settings);
}
