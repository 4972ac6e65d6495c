#include "cataloging/request/settings.h"

#include "catalog/storage/cataloglist.h"
#include "cataloging/request/catalogingprefs.h"
#include "cataloging/request/databasesettings.h"
#include "core/base/bytes.h"
#include "core/preferences/preferences.h"
#include "metadata/client/metadataprefs.h"
#include "platform/volumes/volumes.h"

#include <limits>
#include <variant>

namespace {

using Flag = bool catSettingsBlock::*;
using Number = quint32 catSettingsBlock::*;

struct Option {
    quint16 tag; // in the settings that a catalog stores; 0: only in the preferences
    std::variant<const Pref<bool> *, const Pref<int> *> preference;
    std::variant<Flag, Number> member;
    qint32 inPlaceOfZero = 0;

    quint32 value(const catSettingsBlock &settings) const
    {
        return std::visit([&](auto member) { return quint32(settings.*member); }, member);
    }
    void setValue(catSettingsBlock &settings, quint32 value) const
    {
        std::visit([&](auto member) { settings.*member = value; }, member);
    }
};

constexpr int smallestThumbnailSize = 128;

using Settings = catSettingsBlock;
const Option options[] = {
    {1, &Prefs::catalogPhotoMeta, &Settings::photoMeta},
    {2, &Prefs::catalogPhotoThumbSize, &Settings::photoThumbSize, smallestThumbnailSize},
    {3, &Prefs::catalogVideoMeta, &Settings::videoMeta},
    {4, &Prefs::catalogVideoThumbSize, &Settings::videoThumbSize, smallestThumbnailSize},
    {5, &Prefs::catalogAudioMeta, &Settings::audioMeta},
    {6, &Prefs::catalogAudioPreviewSeconds, &Settings::audioPreviewSeconds},
    {7, &Prefs::catalogTextPreviews, &Settings::textPreviews},
    {8, &Prefs::catalogFonts, &Settings::fonts},
    {9, &Prefs::catalogDepth, &Settings::depth},
    {10, &Prefs::catalogFinderComments, &Settings::finderComments},
    {11, &Prefs::catalogFileCheck, &Settings::fileCheck},
    {12, &Prefs::catalogFinderTags, &Settings::finderTags},
    {14, &Prefs::catalogDiskImages, &Settings::diskImages},
    {15, &Prefs::catalogZipArchives, &Settings::zipArchives},
    {16, &Prefs::catalogStuffItArchives, &Settings::stuffItArchives},
    {17, &Prefs::catalogRarArchives, &Settings::rarArchives},
    {18, &Prefs::catalogTarArchives, &Settings::tarArchives},
    {19, &Prefs::catalogIgnoreInvisibles, &Settings::ignoreInvisibles},
    {20, &Prefs::catalogIgnoreAliases, &Settings::ignoreAliases},
    {21, &Prefs::catalogIgnorePackageContents, &Settings::ignorePackageContents},
    {22, &Prefs::catalogIgnoreLabels, &Settings::ignoreLabels},
    {30, &Prefs::catalogDetectFileSequences, &Settings::detectFileSequences},
    {31, &Prefs::catalogVideoContactSheet, &Settings::videoContactSheet},
    {0, &Prefs::textPreviewBytes, &Settings::textPreviewBytes},
    {0, &Prefs::catalogLogFileCheckPaths, &Settings::logFileCheckPaths},
    {0, &Prefs::catalogJarIsZip, &Settings::jarIsZip},
    {0, &Prefs::catalogLogMediaPaths, &Settings::logMediaPaths},
    {0, &Prefs::catalogAllFolderIcons, &Settings::allFolderIcons},
    {0, &Prefs::catalogFolderIcons, &Settings::folderIcons},
    {0, &Prefs::catalogLogStatus, &Settings::logStatus},
    {0, &Prefs::catalogBundleSizes, &Settings::bundleSizes},
    {0, &Prefs::catalogOnlyFinderLabels, &Settings::onlyFinderLabels},
    {0, &Prefs::catalogAppleScriptComments, &Settings::appleScriptComments},
    {0, &Prefs::catalogOpenMetaTags, &Settings::openMetaTags},
    {0, &Prefs::catalogTypeCreator, &Settings::typeCreator},
    {0, &Prefs::catalogPhotoFallbackDecode, &Settings::photoFallbackDecode},
};

quint32 preferred(const Option &option)
{
    const qint32 value = std::visit([](auto pref) { return qint32(pref->get()); }, option.preference);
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
        texts.append(std::visit([](auto pref) { return pref->key(); }, option.preference) + '='
            + QString::number(option.value(*this)));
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
        return; // caPBCatalog() will report the error
    for (const Option &option : options)
        option.setValue(settings, preferred(option));
    settings.sniffUnknownSuffixes = !Prefs::onlyKnownSuffixes.get();
    const DatabaseSettings database = databaseSettings();
    settings.quickLookSuffixes = database.quickLookSuffixes;
    settings.textFileSuffixes = database.textFileSuffixes;
    settings.extendedFormat = true;
    settings.regeneratePhotoThumbs = settings.regenerateVideoThumbs = false;
}

void saveCatSettingsToDefaults(const catSettingsBlock &settings)
{
    for (const Option &option : options) {
        if (option.tag != 0)
            std::visit([&](auto pref) { pref->set(option.value(settings)); }, option.preference);
    }
    VXPrefsManager::singleton().savePrefs();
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
