/*
 * Tells by dates whether a folder is still as it was cataloged. The constructor works out once
 * which dates are old enough and whether the volume dates its folders at all. contain() checks
 * what the catalog knows first, and asks the disk last, through haveDateOf().
 */
#include "cataloging/folders/unchangedfolders.h"

namespace {
// The clocks of servers can be wrong, and cataloging a large disk takes hours.
TMTime longBefore(MacSeconds update)
{
    constexpr TMTime day = 24 * 60;
    const TMTime minutes = convMacTime2TamblorTime(update);
    // Stops at 0 instead of going below it. Then no date is early enough, and all folders are
    // read.
    return minutes > day ? minutes - day : 0;
}
}

UnchangedFolders::UnchangedFolders(
    const ScanSource &source, const CatalogSnapshot &catalog, const QByteArray &updated)
    : m_source(source)
    , m_updated(updated)
    , m_settled(longBefore(catalog.block().mCatalogUpdated))
    , m_haveDates(datesItsFolders(source.settings.volumePath))
{
}

bool UnchangedFolders::contain(const FoundFolder &folder, const CatalogSnapshot &catalog) const
{
    const auto isFolder = [&](quint32 child) { return catalog.data().record(child)->isFolder(); };
    // The slash matters: if /a/b is updated, /a/bc isn't inside it.
    return folder.previous && !folder.isNew && folder.path != m_updated
        && !folder.path.startsWith(m_updated + '/')
        && std::ranges::none_of(catalog.children(*folder.previous), isFolder) && haveDateOf(folder, catalog);
}

bool UnchangedFolders::haveDateOf(const FoundFolder &folder, const CatalogSnapshot &catalog) const
{
    constexpr qint64 nanoseconds = 1'000'000'000;
    const ItemRecord *item = folder.previous ? catalog.data().record(*folder.previous) : nullptr;
    platform::FileId now;
    return m_haveDates && item && item->modified && item->modified < m_settled
        && platform::currentFileId(folder.path, &now) == 0 && now.isFolder()
        && m_source.minutes(now.modified / nanoseconds) == item->modified;
}
