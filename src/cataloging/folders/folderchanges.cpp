#include "cataloging/folders/folderchanges.h"

#include "catalog/records/foldernumber.h"
#include "catalog/versions/zonechange.h"
#include "cataloging/folders/folders.texts.h"
#include "cataloging/folders/formeritems.h"
#include "cataloging/folders/knownitems.h"
#include "cataloging/folders/unchangedfolders.h"
#include "cataloging/update/previousversion.h"
#include "cataloging/update/valueditems.h"
#include "cataloging/walk/examinefolder.h"
#include "cataloging/walk/readahead.h"
#include "core/feedback/progress.h"
#include "core/files/fileengine.h"
#include "metadata/readers/readerresult.h"

#include <cerrno>

using platform::FolderEntry;

namespace {
// Whether a folder has only taken the name of the one in the catalog. Some servers give folders the date of
// their last change as their creation date, so that says nothing.
bool isOtherFolder(const ItemRecord &before, const ItemRecord &now)
{
    if (folderNumber(before) && folderNumber(now))
        return folderNumber(before) != folderNumber(now);
    return before.created && now.created && before.created != now.created && now.created != now.modified
        && !zoneShiftBetween(before.created, now.created);
}

// Several threads compare the folders. The thread that waits for them puts the results in order.
class Comparison {
public:
    // Without `former`, only compares names. Doesn't read `unchanged` folders.
    Comparison(const ScanSource &source, const CatalogSnapshot &catalog, const CatalogedFolder &folder,
        Progress &progress, FormerItems *former = nullptr, const UnchangedFolders *unchanged = nullptr);

    FolderChanges run();

private:
    void compare(FoundFolder &folder, const std::atomic<bool> &stop);
    void collect(FoundFolder &folder, quint32 item, qsizetype newFolder);
    void add(FoundEntry &entry, const FoundFolder &folder, quint32 parent, qsizetype newFolder);
    TMTime newBirth(const FoundEntry &entry) const;

    const ScanSource &m_source;
    const CatalogSnapshot m_catalog;
    Progress &m_progress;
    FormerItems *const m_former;
    const UnchangedFolders *const m_unchanged;
    FolderChanges m_changes;
    std::mutex m_mutex;
    std::vector<quint32> m_gone, m_emptied;
    QHash<quint32, qint64> m_dates;
    const std::shared_ptr<FoundFolder> m_top = std::make_shared<FoundFolder>();
    std::optional<ReadAhead> m_readAhead; // destroyed first
};

Comparison::Comparison(const ScanSource &source, const CatalogSnapshot &catalog,
    const CatalogedFolder &folder, Progress &progress, FormerItems *former, const UnchangedFolders *unchanged)
    : m_source(source)
    , m_catalog(catalog)
    , m_progress(progress)
    , m_former(former)
    , m_unchanged(unchanged)
{
    m_catalog.children(0); // creates the index before the threads share it
    m_top->path = folder.path;
    m_top->level = folder.level;
    m_top->ignoresInvisibles = source.settings.ignoreInvisibles;
    m_top->previous = folder.id;
    m_readAhead.emplace(m_top, source.threads(),
        [this](FoundFolder &found, const std::atomic<bool> &stop) { compare(found, stop); });
}

void Comparison::compare(FoundFolder &folder, const std::atomic<bool> &stop)
{
    const CatalogSnapshot catalog = m_catalog;
    if (m_unchanged && m_unchanged->contain(folder, catalog))
        return;
    KnownItems known(catalog, folder, m_source);
    QHash<QByteArrayView, quint32> folders; // those that the catalog already has
    const auto passOverKnown = [&](std::vector<FolderEntry> &entries) {
        std::erase_if(entries, [&](const FolderEntry &entry) {
            if (folder.ignoresInvisibles && entry.name.startsWith('.'))
                return true;
            if (folders.contains(entry.name)) // already matched; must not take the item of another spelling
                return false;
            const ItemRecord *item = known.take(entry);
            if (!item || item->isOneFile() || entry.kind != FolderEntry::Folder)
                return item != nullptr;
            folders.insert(entry.name, item->id);
            return false;
        });
    };
    platform::FolderListing listing;
    folder.error = folder.level > deepestFolder
        ? ELOOP
        : platform::readFolder(folder.path, m_source.root, stop, &listing, passOverKnown);
    if (folder.error)
        return;
    passOverKnown(listing.entries); // for file systems that don't list the kinds together with the names
    examineListing(m_source, nullptr, folder, listing, stop);
    for (const FoundEntry &entry : folder.entries) {
        const ItemRecord *item = catalog.data().record(folders.value(entry.name));
        if (item && isOtherFolder(*item, entry.record)) {
            known.giveBack(item->id);
            folders.remove(entry.name);
        }
    }
    if (m_former)
        m_former->knowAgain(folder, folders, catalog, stop);
    for (FoundEntry &entry : folder.entries) {
        entry.previousItem = entry.formerItem ? entry.formerItem : folders.value(entry.name);
        const ItemRecord *item = entry.previousItem ? catalog.data().record(entry.previousItem) : nullptr;
        if (entry.contents && item && !item->isOneFile())
            entry.contents->previous = entry.previousItem;
        else if (entry.contents && (item || becomesOneFile(entry.name, entry.record, m_source.settings)))
            entry.contents.reset();
    }
    const std::vector<quint32> gone = known.left();
    const bool isEmptied = folder.level > m_top->level && folder.entries.empty() && folder.leftOut.empty()
        && !gone.empty() && gone.size() == catalog.children(*folder.previous).size();
    const std::lock_guard lock(m_mutex);
    m_gone.insert(m_gone.end(), gone.begin(), gone.end());
    if (isEmptied)
        m_emptied.push_back(*folder.previous);
    if (folder.previous)
        m_dates.insert(*folder.previous, listing.modified);
}

void Comparison::add(FoundEntry &entry, const FoundFolder &folder, quint32 parent, qsizetype newFolder)
{
    AddedItem item{entry.record, std::move(entry.values), newFolder};
    item.record.parent = parent;
    if (!item.values.contains(ItemField::Name))
        item.values.insert(ItemField::Name, entry.name.toByteArray());
    item.record.flags |= flagsOfValues(item.values);
    m_changes.added.push_back({.item = std::move(item), .path = folder.pathOf(entry.name)});
}

// 0 if it still has its creation date.
TMTime Comparison::newBirth(const FoundEntry &entry) const
{
    const TMTime before = m_catalog.data().record(entry.previousItem)->created, now = entry.record.created;
    return before != now && !zoneShiftBetween(before, now) ? now : 0;
}

void Comparison::collect(FoundFolder &folder, quint32 item, qsizetype newFolder)
{
    const auto isCancelled = [this] { return m_progress.isCancelled(); };
    if (isCancelled() || !m_readAhead->waitFor(folder, isCancelled)) {
        m_changes.result = Result::Cancelled;
        return;
    }
    m_progress.setItemName(fileNameText(folder.path));
    if (folder.error)
        m_changes.unread.push_back({folder.path, folder.error});
    for (const FoundFolder::LeftOut &entry : folder.leftOut) {
        if (entry.error)
            m_changes.unread.push_back({folder.pathOf(entry.name), entry.error});
    }
    for (FoundEntry &entry : folder.entries) {
        qsizetype place = -1;
        if (!entry.previousItem) {
            add(entry, folder, item, newFolder);
            place = qsizetype(m_changes.added.size()) - 1;
        } else if (entry.formerItem) {
            m_changes.moved.push_back({entry.previousItem, item, newFolder, entry.catalogName().toByteArray(),
                folder.pathOf(entry.name), entry.isDoubtful, newBirth(entry)});
        }
        if (const std::shared_ptr<FoundFolder> contents = std::move(entry.contents);
            contents && !m_changes.result)
            collect(*contents, entry.previousItem, place);
    }
}

FolderChanges Comparison::run()
{
    collect(*m_top, *m_top->previous, -1);
    m_readAhead.reset();
    m_changes.gone = std::move(m_gone);
    m_changes.emptied = std::move(m_emptied);
    m_changes.dates = std::move(m_dates);
    if (!m_changes.result && m_top->error)
        m_changes.result = m_top->error;
    if (!m_changes.result && !m_source.isStillThere())
        m_changes.result = Result::NoSuchVolume;
    return std::move(m_changes);
}

// Leaves out what is new or gone outside the folder. New files there may still turn out to be missing ones.
// Renamed and moved items stay, because something from inside may now be in a folder that was renamed, too.
void keepChangesOf(const CatalogedFolder &folder, const CatalogSnapshot &catalog, FolderChanges &changes)
{
    QSet<quint32> ids = {folder.id};
    const auto addContents = [&](quint32 item) {
        for (const quint32 inside : catalog.descendants(item))
            ids.insert(inside);
    };
    addContents(folder.id);
    for (const FollowedItem &item : changes.moved)
        addContents(item.id);
    for (NewItem &one : changes.added) {
        const qsizetype around = one.item.newFolder;
        one.isOnlyCompared =
            around < 0 ? !ids.contains(one.item.record.parent) : changes.added[size_t(around)].isOnlyCompared;
    }
    std::erase_if(changes.gone, [&](quint32 item) { return !ids.contains(item); });
    // If all items of the folder itself are gone, people are asked about it anyway.
    const bool isAllGone = changes.gone.size() == catalog.children(folder.id).size();
    std::erase_if(changes.emptied,
        [&](quint32 emptied) { return !ids.contains(emptied) || (emptied == folder.id && isAllGone); });
    std::erase_if(changes.unread, [&](const FolderChanges::Unread &unread) {
        return unread.path != folder.path && !unread.path.startsWith(folder.path + '/');
    });
}

FolderChanges compareFolders(const ScanSource &source, const CatalogSnapshot &catalog,
    const CatalogedFolder &folder, Progress &progress)
{
    FolderChanges changes = Comparison(source, catalog, folder, progress).run();
    if (changes.result || (changes.added.empty() && changes.gone.empty()))
        return changes;
    const std::vector<quint32> gone = changes.gone;
    const QHash<quint32, qint64> dates = changes.dates;
    const QSet<quint32> inAlbums = itemsInAlbums(catalog.catalog()->id(), progress);
    const ValuedItems valued(catalog.data(), inAlbums);
    const auto isValued = [&](quint32 item) { return valued.contain(*catalog.data().record(item)); };
    const auto losesSome = [&] {
        return !changes.result && std::ranges::any_of(changes.gone, [&](quint32 item) {
            return isValued(item) || std::ranges::any_of(catalog.descendants(item), isValued);
        });
    };
    // Even if no item is missing, a file may come from a folder that isn't being updated.
    const bool mayHaveMoved = !changes.added.empty() && (!gone.empty() || valued.exist());
    if (!mayHaveMoved && !losesSome()) {
        changes.inAlbums = inAlbums;
        return changes;
    }
    const PreviousVersion version({catalog.block(), catalog.fields(), catalog.data(), true}, source);
    // Compares again, but now finds the items of files that were renamed or moved.
    const auto follow = [&](const CatalogedFolder &compared, const UnchangedFolders *unchanged) {
        FormerItems former(source, catalog, version, gone, unchanged);
        do {
            changes = Comparison(source, catalog, compared, progress, &former, unchanged).run();
        } while (!changes.result && !former.areUnique(changes.gone));
        std::erase_if(changes.gone, [&](quint32 item) { return former.isTaken(item); });
        changes.changed = former.changedFiles();
    };
    if (mayHaveMoved)
        follow(folder, nullptr);
    // If the former folder is gone, too, it may have been renamed, and the new file is just a copy. And the
    // file may be a backup such as "1.jpg_original", while the edited one was moved.
    const auto mayBeCopy = [&](const FollowedItem &item) {
        const QByteArray name = catalog.text(itemNameOnDisk(catalog.data(), item.id)).toUtf8();
        return isValued(item.id)
            && ((item.isDoubtful && item.name != name && item.name.startsWith(name))
                || hasLeft(source, catalog, catalog.data().record(item.id)->parent));
    };
    if (!changes.result && (losesSome() || std::ranges::any_of(changes.moved, mayBeCopy))) {
        // Before something is lost, look for its files in the rest of the catalog.
        progress.setCaption(Text::LookingForMovedFiles());
        const UnchangedFolders unchanged(source, catalog, folder.path);
        follow({.path = source.path}, &unchanged);
        keepChangesOf(folder, catalog, changes);
    }
    changes.inAlbums = inAlbums;
    changes.areOfOlderDisk = std::ranges::any_of(changes.gone, [&](quint32 item) {
        const ItemRecord &missing = *catalog.data().record(item);
        return version.isOlder(changes.dates.value(missing.parent), missing);
    });
    for (const auto &[id, date] : changes.dates.asKeyValueRange())
        changes.areOfOlderDisk |= version.isOlder(date, id);
    changes.areMoving = std::ranges::any_of(changes.gone, [&](quint32 item) {
        const quint32 folder = catalog.data().record(item)->parent;
        return dates.contains(folder) && dates.value(folder) != changes.dates.value(folder);
    });
    return changes;
}
}

FolderChanges findFolderChanges(const ScanSource &source, const CatalogSnapshot &catalog,
    const CatalogedFolder &folder, Progress &progress)
{
    try {
        return compareFolders(source, catalog, folder, progress);
    } catch (const std::bad_alloc &) {
        return {.result = Result::OutOfMemory};
    } catch (const std::system_error &error) { // no more threads available
        return {.result = error.code().value()};
    }
}
