/*
 * Keeps an import window's settings as one map, which is read once and written as a whole by each
 * set(). If the map was never stored, it starts with the values found under the separate former
 * keys.
 */
#include "mediatools/ingest/ingestsettings.h"

#include "core/preferences/preferencevalues.h"

// Reads the settings of earlier versions, which stored the same keys directly in the preferences.
static QVariantMap settingsOfEarlierVersions()
{
    QVariantMap values;
    const auto take = [&]<typename T>(const IngestSetting<T> &setting) {
        // Settings that were never stored are left out, so get() returns its default for them.
        if (const Pref<T> former{setting.key}; former.isStored())
            values.insert(setting.key, former.get());
    };
    using namespace IngestChoice;
    // One loop for each type, because a braced list can't mix IngestSetting types.
    for (const auto &setting : {Destination, CatalogToUpdate, Template, StartNumber, XmpPreset})
        take(setting);
    for (const auto &setting :
        {ShowsInCatalog, ShowsInFileManager, ClosesWindow, Ejects, Renames, AddsImageId})
        take(setting);
    for (const auto &setting : {SubFolders, Afterwards})
        take(setting);
    take(RecentFolders);
    return values;
}

// m_record must stay declared before m_values, which is initialized from it. Former values are
// saved in the new map by the first set().
IngestSettings::IngestSettings(const QString &key)
    : m_record(key)
    , m_values(m_record.isStored() ? m_record.get() : settingsOfEarlierVersions())
{
}

void IngestSettings::addRecentFolder(const QString &folder)
{
    QStringList folders = get(IngestChoice::RecentFolders);
    if (folders.contains(folder))
        return;
    // With 30 folders listed, a new one becomes the first and the last one is dropped.
    folders.prepend(folder);
    set(IngestChoice::RecentFolders, folders.first(qMin(folders.size(), qsizetype(mostRecentFolders))));
}

// The unnamed second parameter only selects the overload for the type that get() wants.
bool IngestSettings::from(const QVariant &stored, bool)
{
    return truthOf(stored);
}

int IngestSettings::from(const QVariant &stored, int)
{
    return int(integerOf(stored).value_or(0));
}
