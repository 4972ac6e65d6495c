/*
 * Compares a cataloged folder with the disk and reports what is new, missing or emptied. Worker
 * threads run compare() for the folders that ReadAhead hands out; it strikes known entries from a
 * listing and leaves the rest in the FoundFolder. Meanwhile run() walks the same tree with
 * collect(), waits for each folder and appends its entries to `found`, so that a new folder comes
 * before its contents. The threads gather missing items, emptied folders and dates under a mutex,
 * and run() takes these once ReadAhead is destroyed. Without a PreviousVersion, known files are
 * passed over by name.
 */
#include "cataloging/folders/foldercomparison.h"

#include "catalog/records/foldernumber.h"
#include "catalog/versions/zonechange.h"
#include "cataloging/folders/knownitems.h"
#include "cataloging/folders/unchangedfolders.h"
#include "cataloging/update/previousversion.h"
#include "cataloging/walk/examinefolder.h"
#include "cataloging/walk/readahead.h"
#include "cataloging/walk/sequences.h"
#include "core/feedback/progress.h"
#include "core/files/fileengine.h"

#include <cerrno>

using platform::FolderEntry;

namespace {
// Whether a folder has only taken the name of the one in the catalog. Some servers give folders the date of
// their last change as their creation date, so that says nothing.
bool isOtherFolder(const ItemRecord &before, const ItemRecord &now)
{
    // If both records have a folder number, the numbers decide alone. The dates count only if one
    // is missing.
    if (folderNumber(before) && folderNumber(now))
        return folderNumber(before) != folderNumber(now);
    // The dates must prove that it's another folder: both known, different, not equal to the last
    // change, and not merely shifted by a time zone. In doubt it counts as the same one.
    return before.created && now.created && before.created != now.created && now.created != now.modified
        && !zoneShiftBetween(before.created, now.created);
}

// Several threads compare the folders. The thread that waits for them puts the results in order.
class Comparison {
public:
    // Without the last two, only compares names.
    Comparison(const ScanSource &source, const CatalogSnapshot &catalog, const CatalogedFolder &folder,
        Progress &progress, const PreviousVersion *version, const UnchangedFolders *unchanged);

    // Call this once: it ends the threads and moves the results out.
    FolderDifferences run();

private:
    void compare(FoundFolder &folder, const std::atomic<bool> &stop);
    bool isCompared(const ItemRecord &item, const FolderEntry &entry) const;
    void collect(FoundFolder &folder, quint32 item, qsizetype newFolder);
    void add(FoundEntry &entry, const FoundFolder &folder, quint32 parent, qsizetype newFolder);

    const ScanSource &m_source;
    const CatalogSnapshot m_catalog;
    Progress &m_progress;
    const PreviousVersion *const m_version;
    const UnchangedFolders *const m_unchanged;
    const qint64 m_lastUpdate; // Unix time; 0 if the disk doesn't date its folders, so each may have changed
    FolderDifferences m_differences;
    // Guards what the threads write: m_missing, m_emptied, m_dates and `haveChanged`. The other
    // differences are written only by the thread that runs collect(), so they need no lock.
    std::mutex m_mutex;
    std::vector<quint32> m_missing, m_emptied;
    QHash<quint32, qint64> m_dates;
    const std::shared_ptr<FoundFolder> m_top = std::make_shared<FoundFolder>();
    std::optional<ReadAhead> m_readAhead; // destroyed first
};

Comparison::Comparison(const ScanSource &source, const CatalogSnapshot &catalog,
    const CatalogedFolder &folder, Progress &progress, const PreviousVersion *version,
    const UnchangedFolders *unchanged)
    : m_source(source)
    , m_catalog(catalog)
    , m_progress(progress)
    , m_version(version)
    , m_unchanged(unchanged)
    , m_lastUpdate(datesItsFolders(source.settings.volumePath)
              ? unixTimeFromCivil(convMacDateTimeToCFDateRef(catalog.block().mCatalogUpdated))
              : 0)
{
    m_catalog.children(0); // creates the index before the threads share it
    m_top->path = folder.path;
    m_top->level = folder.level;
    m_top->ignoresInvisibles = source.settings.ignoreInvisibles;
    // This has a value even for the top folder, whose ID is 0. run() and compare() dereference it.
    m_top->previous = folder.id;
    // Comes last, because compare() may run on other threads from here on and uses everything set
    // above.
    m_readAhead.emplace(m_top, source.threads(),
        [this](FoundFolder &found, const std::atomic<bool> &stop) { compare(found, stop); });
}

bool Comparison::isCompared(const ItemRecord &item, const FolderEntry &entry) const
{
    // A known folder stays in the list in both modes, because its contents must be compared,
    // unless the catalog has it as one file. A known file stays only if there is a PreviousVersion
    // to compare it with.
    return entry.kind == FolderEntry::Folder ? !item.isOneFile()
                                             : m_version && entry.kind == FolderEntry::File && !entry.error
            && !item.isFolder() && item.type != sequenceCode;
}

// Leaves the entries that the catalog doesn't have, and those whose contents must be compared, with the IDs
// of their items.
void Comparison::compare(FoundFolder &folder, const std::atomic<bool> &stop)
{
    const CatalogSnapshot catalog = m_catalog;
    if (m_unchanged && m_unchanged->contain(folder, catalog))
        return;
    KnownItems known(catalog, folder, m_source);
    // The keys are views, so the names they point to must stay in place until the last lookup
    // below.
    QHash<QByteArrayView, quint32> items;
    const auto passOverKnown = [&](std::vector<FolderEntry> &entries) {
        std::erase_if(entries, [&](const FolderEntry &entry) {
            if (folder.ignoresInvisibles && entry.name.startsWith('.'))
                return true;
            if (items.contains(entry.name)) // already matched; must not take the item of another spelling
                return false;
            // Items that no entry takes are the missing ones. If the catalog has a.jpg and b.jpg
            // and the disk has a.jpg and c.jpg, comparing names strikes a.jpg, leaves c.jpg as
            // new, and b.jpg remains in `known`.
            const ItemRecord *item = known.take(entry);
            if (item && isCompared(*item, entry))
                items.insert(entry.name, item->id);
            return item && !isCompared(*item, entry);
        });
        const auto isFile = [](const FolderEntry &entry) { return entry.kind != FolderEntry::Folder; };
        const auto isKnown = [&](const FolderEntry &entry) { return items.contains(entry.name); };
        // On a slow server, asking for the dates of all files would take long.
        if (m_unchanged && std::ranges::any_of(entries, isFile) && std::ranges::all_of(entries, isKnown)
            && known.left().empty() && m_unchanged->haveDateOf(folder, catalog))
            std::erase_if(entries, isFile);
    };
    platform::FolderListing listing;
    folder.error = folder.level > deepestFolder
        ? ELOOP
        : platform::readFolder(folder.path, m_source.root, stop, &listing, passOverKnown);
    // Returns before known.left() is asked, so the items of a folder that can't be read don't
    // count as missing.
    if (folder.error)
        return;
    passOverKnown(listing.entries); // for file systems that don't list the kinds together with the names
    examineListing(m_source, m_version, folder, listing, stop);
    for (FoundEntry &entry : folder.entries) {
        const ItemRecord *item = catalog.data().record(items.value(entry.name));
        if (item && item->isFolder() && isOtherFolder(*item, entry.record)) {
            // The old folder becomes a missing item again, and the one on disk goes on as a new
            // folder.
            known.giveBack(item->id);
            item = nullptr;
        }
        entry.record.id = item ? item->id : 0;
        if (!entry.contents)
            continue;
        if (item)
            entry.contents->previous = item->id;
        else if (becomesOneFile(entry.name, entry.record, m_source.settings))
            entry.contents.reset();
        else
            entry.contents->isNew = true;
    }
    // Drops files that proved to be unchanged. A file with the name of item 7 goes if its former
    // item is 7 too; if that is 9 or 0, it stays, and add() reports it as replacing item 7.
    std::erase_if(folder.entries, [](const FoundEntry &entry) {
        return entry.record.id && entry.isPlainFile && entry.formerItem == entry.record.id
            && !entry.isDoubtful;
    });
    const std::vector<quint32> missing = known.left();
    // Each child must be missing, with nothing new and nothing left out. The compared folder
    // itself doesn't count here; FolderUpdate::mayRemoveAll() asks about that one.
    const bool isEmptied = folder.level > m_top->level && folder.entries.empty() && folder.leftOut.empty()
        && !missing.empty() && missing.size() == catalog.children(*folder.previous).size();
    const std::lock_guard lock(m_mutex);
    m_missing.insert(m_missing.end(), missing.begin(), missing.end());
    if (isEmptied)
        m_emptied.push_back(*folder.previous);
    if (folder.previous && !folder.isNew) {
        constexpr qint64 nanoseconds = 1'000'000'000;
        m_dates.insert(*folder.previous, listing.changed);
        // Compares whole seconds and includes the second of the update itself: a change at 5.9
        // seconds counts after an update at 5. If m_lastUpdate is 0, a folder counts whatever its
        // date since 1970.
        m_differences.haveChanged |= listing.changed / nanoseconds >= m_lastUpdate;
    }
}

// What people wrote about an item belongs to the file only if that turns out to be the same one.
void Comparison::add(FoundEntry &entry, const FoundFolder &folder, quint32 parent, qsizetype newFolder)
{
    // Read before NameOnDisk is removed below; it becomes the Name of the found item.
    const QByteArray name = entry.values.value(ItemField::NameOnDisk, entry.catalogName().toByteArray());
    if (entry.formerItem) {
        entry.values.remove(ItemField::NameOnDisk);
        entry.values.remove(ItemField::Comment);
        if (!m_source.settings.finderTags)
            entry.values.remove(ItemField::FinderTags);
        // Goes in after the removals, so that the file's own texts win over values taken from the
        // former item.
        entry.values.insert(entry.ownTexts);
        entry.record.flags &= ~(ItemFlag::HasComment | ItemFlag::RenamedInCatalog);
        if (entry.labelledItem)
            entry.record.flags &= ~ItemFlag::Label;
    }
    const ItemRecord *before = m_catalog.data().record(entry.formerItem);
    const FolderEntry::Kind kind = entry.record.isFolder() ? FolderEntry::Folder : FolderEntry::File;
    // A file can't continue a folder, or the reverse. The IDs are cleared only now, because the
    // steps above need to know that there was a former item.
    if (before && !isSameKind(m_source, *before, {.name = entry.name, .kind = kind}))
        entry.formerItem = entry.previousItem = 0;
    FoundItem found{.item = {entry.record, std::move(entry.values), newFolder},
        .path = folder.pathOf(entry.name),
        .likely = entry.formerItem,
        .equal = entry.previousItem,
        .replaced = entry.record.id,
        .isOpen = bool(entry.contents)};
    // `replaced` has taken this ID above, so it can be cleared only after that.
    found.item.record.id = 0;
    found.item.record.parent = parent;
    found.item.values.insert(ItemField::Name, name);
    // Must follow the last change to the values, since the flags are derived from them.
    found.item.record.flags |= flagsOfValues(found.item.values);
    m_differences.found.push_back(std::move(found));
}

// For a known folder, `item` is its ID and `newFolder` is -1. For a new one, `item` is 0 and
// `newFolder` its index: if a new folder is found[4], the entries in it get parent 0 and newFolder
// 4.
void Comparison::collect(FoundFolder &folder, quint32 item, qsizetype newFolder)
{
    const auto isCancelled = [this] { return m_progress.isCancelled(); };
    // Nothing in `folder` may be read before this wait ends, because a thread fills it. After a
    // cancelled wait the list is incomplete, so the result must say so.
    if (isCancelled() || !m_readAhead->waitFor(folder, isCancelled)) {
        m_differences.result = Result::Cancelled;
        return;
    }
    m_progress.setItemName(fileNameText(folder.path));
    if (folder.error && !isReadableOnlyBySystem(folder.path, folder.error))
        m_differences.unread.push_back({folder.path, folder.error});
    for (const FoundFolder::LeftOut &entry : folder.leftOut) {
        if (entry.error)
            m_differences.unread.push_back({folder.pathOf(entry.name), entry.error});
    }
    for (FoundEntry &entry : folder.entries) {
        // Only a folder can go on as known. A file that still has an ID here has other content or
        // is in doubt, so it goes to add().
        const quint32 known = entry.record.isFolder() ? entry.record.id : 0;
        const std::shared_ptr<FoundFolder> contents = std::move(entry.contents);
        qsizetype place = -1;
        if (!known) {
            place = qsizetype(m_differences.found.size());
            add(entry, folder, item, newFolder);
            // add() can't tell this, because `contents` has already been moved out of the entry.
            m_differences.found.back().isOpen = bool(contents);
        }
        if (contents && !m_differences.result)
            collect(*contents, known, place);
        // Uses the index again and no reference, because the recursion may have grown `found` and
        // moved its elements.
        if (contents && contents->error && !known)
            m_differences.found[size_t(place)].isOpen = false;
    }
}

FolderDifferences Comparison::run()
{
    collect(*m_top, *m_top->previous, -1);
    // Ends the ReadAhead before the lists that its threads fill are moved.
    m_readAhead.reset();
    m_differences.missing = std::move(m_missing);
    m_differences.emptied = std::move(m_emptied);
    m_differences.dates = std::move(m_dates);
    // Only an error of the compared folder itself fails the comparison. Those of subfolders are in
    // `unread`.
    if (!m_differences.result && m_top->error)
        m_differences.result = m_top->error;
    // Checked at the end, because items that seem missing mean nothing if the volume went away
    // meanwhile.
    if (!m_differences.result && !m_source.isStillThere())
        m_differences.result = Result::NoSuchVolume;
    return std::move(m_differences);
}
}

FolderDifferences compareNames(const ScanSource &source, const CatalogSnapshot &catalog,
    const CatalogedFolder &folder, Progress &progress)
{
    return Comparison(source, catalog, folder, progress, nullptr, nullptr).run();
}

FolderDifferences compareFiles(const ScanSource &source, const CatalogSnapshot &catalog,
    const CatalogedFolder &folder, Progress &progress, const PreviousVersion &version,
    const UnchangedFolders &unchanged)
{
    return Comparison(source, catalog, folder, progress, &version, &unchanged).run();
}
