#include "cataloging/folders/folderchanges.h"

#include "catalog/entries/itempaths.h"
#include "catalog/entries/sequenceframes.h"
#include "cataloging/folders/folders.texts.h"
#include "cataloging/folders/unchangedfolders.h"
#include "cataloging/update/archivekinds.h"
#include "cataloging/update/previousversion.h"
#include "cataloging/walk/examinefolder.h"
#include "cataloging/walk/readahead.h"
#include "cataloging/walk/sequences.h"
#include "core/base/ascii.h"
#include "core/feedback/progress.h"
#include "core/files/fileengine.h"
#include "metadata/readers/readerresult.h"

#include <QFileInfo>
#include <cerrno>

using platform::FolderEntry;

namespace {
// Settings can change, but a folder that a reader once turned into one file stays one.
ReaderSettings withAllReaders(ReaderSettings settings)
{
    settings.photoMeta = settings.videoMeta = settings.textPreviews = true;
    return settings;
}

// If the kinds differ, something else has taken the item's name, unless the catalog just shows it
// differently.
bool isSameKind(const ScanSource &source, const ItemRecord &item, const FolderEntry &entry)
{
    const bool isFolder = entry.kind == FolderEntry::Folder;
    if (entry.error)
        return true;
    if (item.flags & ItemFlag::ArchiveFile)
        return !isFolder || isSparseBundleName(entry.name);
    if (isFolder && !item.isFolder())
        return becomesOneFile(entry.name, {.flags = ItemFlag::Folder}, withAllReaders(source.settings));
    return isFolder == item.isFolder() && entry.kind != FolderEntry::Other
        && !(entry.kind == FolderEntry::Link && source.settings.ignoreAliases);
}

// The items in one folder, found by names on disk.
class KnownItems {
public:
    KnownItems(const CatalogSnapshot &catalog, std::optional<quint32> folder, const ScanSource &source);

    const ItemRecord *take(const FolderEntry &entry); // null if it is new
    std::vector<quint32> left() const;

private:
    struct Known {
        const ItemRecord *item;
        QByteArray name;
        bool isThere = false;
    };

    const ItemRecord *takeSequenceWith(const QByteArray &frame);

    const ScanSource &m_source;
    std::vector<Known> m_items;
    QMultiHash<QByteArray, size_t> m_byKey;
    std::vector<std::pair<size_t, SequenceFrames>> m_sequences;
};

KnownItems::KnownItems(
    const CatalogSnapshot &catalog, std::optional<quint32> folder, const ScanSource &source)
    : m_source(source)
{
    const std::span<const quint32> items = folder ? catalog.children(*folder) : std::span<const quint32>();
    m_items.reserve(items.size());
    m_byKey.reserve(qsizetype(items.size()));
    for (const quint32 id : items) {
        const ItemRecord *item = catalog.data().record(id);
        const QByteArray name = itemNameOnDisk(catalog.data(), id);
        if (item->type == sequenceCode && item->creator == sequenceCode)
            m_sequences.emplace_back(m_items.size(), SequenceFrames(catalog.text(name)));
        m_byKey.insert(isAscii(name) ? name : nameKey(catalog.text(name).toUtf8()), m_items.size());
        m_items.push_back({item, name});
    }
}

const ItemRecord *KnownItems::take(const FolderEntry &entry)
{
    const QByteArray key = keyOfDiskName(entry.name);
    Known *best = nullptr;
    for (auto [found, end] = m_byKey.equal_range(key); found != end; ++found) {
        Known &known = m_items[*found];
        // Two spellings of a name have the same key.
        if (!known.isThere && isSameKind(m_source, *known.item, entry) && (!best || known.name == entry.name))
            best = &known;
    }
    if (!best)
        return entry.kind == FolderEntry::File ? takeSequenceWith(key) : nullptr;
    best->isThere = true;
    return best->item;
}

const ItemRecord *KnownItems::takeSequenceWith(const QByteArray &frame)
{
    for (const auto &[place, frames] : m_sequences) {
        if (!frames.contain(frame))
            continue;
        m_items[place].isThere = true;
        return m_items[place].item;
    }
    return nullptr;
}

std::vector<quint32> KnownItems::left() const
{
    std::vector<quint32> items;
    for (const Known &known : m_items) {
        if (!known.isThere)
            items.push_back(known.item->id);
    }
    return items;
}

// Finds the items of renamed and moved files and folders. Several threads use this while they compare
// folders. With `unchanged`, also looks for changed files where nothing is new.
class FormerItems {
public:
    FormerItems(const ScanSource &source, const CatalogSnapshot &catalog, const PreviousVersion &version,
        const std::vector<quint32> &gone, const UnchangedFolders *unchanged)
        : m_source(source)
        , m_catalog(catalog)
        , m_version(version)
        , m_unchanged(unchanged)
        , m_gone(gone.begin(), gone.end())
    {
        for (const quint32 item : gone) {
            addUndated(item);
            for (const quint32 inside : catalog.descendants(item))
                addUndated(inside);
        }
    }

    // For entries that are not `known`: finds the item that each one used to be. If that item still exists
    // somewhere else, the entry only gets its comment and label.
    void knowAgain(FoundFolder &folder, const QHash<QByteArrayView, quint32> &known,
        const CatalogSnapshot &catalog, const std::atomic<bool> &stop);
    // Call this after all folders were compared. Returns whether each item was found in only one place. If
    // not, compare them again; the copies then become new items.
    bool areUnique(const std::vector<quint32> &gone);
    bool isTaken(quint32 item) const { return m_taken.contains(item); }
    std::vector<ChangedFile> changedFiles() const; // sorted by item

private:
    using Content = std::pair<quint64, TMTime>; // size and modification date

    void addUndated(quint32 item);
    quint32 findUndated(const ItemRecord &file) const;
    bool take(const ItemRecord &former, const FoundEntry &entry, const CatalogSnapshot &catalog);
    void noteChanged(const FoundFolder &whole, const FoundFolder &folder, const CatalogSnapshot &catalog);

    const ScanSource &m_source;
    const CatalogSnapshot m_catalog;
    const PreviousVersion &m_version;
    const UnchangedFolders *const m_unchanged;
    const QSet<quint32> m_gone;
    QMultiHash<Content, quint32> m_undated;
    std::mutex m_mutex;
    QSet<quint32> m_taken, m_elsewhere;
    QSet<quint32> m_left; // from folders that aren't being updated
    QMap<quint32, ItemRecord> m_changed;
};

// Many shares don't know when a file was created. Its size and modification date are enough to find it under
// another name if only one missing file had them.
void FormerItems::addUndated(quint32 item)
{
    const ItemRecord &record = *m_catalog.data().record(item);
    if (!record.isFolder() && !record.created && record.modified && record.size() > 0)
        m_undated.insert({record.size(), record.modified}, item);
}

quint32 FormerItems::findUndated(const ItemRecord &file) const
{
    const Content content = {file.size(), file.modified};
    return !file.isFolder() && !file.created && m_undated.count(content) == 1 ? m_undated.value(content) : 0;
}

void FormerItems::knowAgain(FoundFolder &folder, const QHash<QByteArrayView, quint32> &known,
    const CatalogSnapshot &catalog, const std::atomic<bool> &stop)
{
    const auto isNew = [&](const FoundEntry &entry) { return !known.contains(entry.name); };
    const bool mayHaveChanged = m_unchanged && !m_unchanged->haveDateOf(folder, catalog);
    if (!mayHaveChanged && std::ranges::none_of(folder.entries, isNew))
        return;
    FoundFolder whole;
    whole.path = folder.path;
    whole.level = folder.level;
    whole.ignoresInvisibles = folder.ignoresInvisibles;
    whole.previous = folder.previous;
    examineFolder(m_source, &m_version, whole, stop);
    noteChanged(whole, folder, catalog);
    QHash<QByteArrayView, const FoundEntry *> byName;
    for (const FoundEntry &entry : whole.entries)
        byName.insert(entry.name, &entry);
    for (FoundEntry &entry : folder.entries) {
        const FoundEntry *found = isNew(entry) ? byName.value(entry.name) : nullptr;
        const quint32 former = !found ? 0 : found->formerItem ? found->formerItem : findUndated(entry.record);
        if (!former)
            continue;
        if (take(*catalog.data().record(former), entry, catalog)) {
            entry.formerItem = former;
            entry.isDoubtful = found->isDoubtful;
        } else {
            entry.record = found->record;
            entry.values = found->values;
        }
    }
}

void FormerItems::noteChanged(
    const FoundFolder &whole, const FoundFolder &folder, const CatalogSnapshot &catalog)
{
    QSet<QByteArrayView> others; // new files and all folders
    for (const FoundEntry &entry : folder.entries)
        others.insert(entry.name);
    for (const FoundEntry &entry : whole.entries) {
        const ItemRecord *before = catalog.data().record(entry.formerItem);
        if (!entry.isDoubtful || !entry.isPlainFile || !before || before->isFolder()
            || before->type == sequenceCode || others.contains(entry.name))
            continue;
        ItemRecord now = entry.record;
        now.flags &= ~(ItemFlag::Label | ItemFlag::RenamedInCatalog);
        now.parent = before->parent;
        const std::lock_guard lock(m_mutex);
        m_changed.insert(before->id, now);
    }
}

std::vector<ChangedFile> FormerItems::changedFiles() const
{
    std::vector<ChangedFile> files;
    for (const auto &[item, now] : m_changed.asKeyValueRange())
        files.push_back({item, now});
    return files;
}

bool FormerItems::take(const ItemRecord &former, const FoundEntry &entry, const CatalogSnapshot &catalog)
{
    const auto isGone = [this](quint32 item) { return m_gone.contains(item); };
    const bool isFromElsewhere =
        !isGone(former.id) && std::ranges::none_of(catalog.ancestors(former.id), isGone);
    if (isFromElsewhere && !hasLeft(m_source, catalog, former.id))
        return false;
    const FolderEntry::Kind kind = entry.record.isFolder() ? FolderEntry::Folder : FolderEntry::File;
    if (!isSameKind(m_source, former, {.name = entry.name, .kind = kind}))
        return false;
    const std::lock_guard lock(m_mutex);
    if (m_elsewhere.contains(former.id) || m_taken.contains(former.id))
        return false;
    m_taken.insert(former.id);
    if (isFromElsewhere)
        m_left.insert(former.id);
    return true;
}

bool FormerItems::areUnique(const std::vector<quint32> &gone)
{
    const QSet<quint32> isGone(gone.begin(), gone.end());
    // Unchanged contents of a renamed folder were already found there by name.
    const auto hasStayed = [&](quint32 item) {
        if (isGone.contains(item))
            return false;
        for (const quint32 folder : m_catalog.ancestors(item)) {
            if (m_taken.contains(folder) || isGone.contains(folder))
                return m_taken.contains(folder);
        }
        return !m_left.contains(item);
    };
    const qsizetype before = m_elsewhere.size();
    for (const quint32 item : std::as_const(m_taken)) {
        if (hasStayed(item))
            m_elsewhere.insert(item);
    }
    if (m_elsewhere.size() == before)
        return true;
    m_taken.clear();
    m_changed.clear();
    return false;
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
    void add(FoundEntry &entry, quint32 parent, qsizetype newFolder);

    const ScanSource &m_source;
    const CatalogSnapshot m_catalog;
    Progress &m_progress;
    FormerItems *const m_former;
    const UnchangedFolders *const m_unchanged;
    FolderChanges m_changes;
    std::mutex m_mutex;
    std::vector<quint32> m_gone, m_emptied;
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
    KnownItems known(catalog, folder.previous, m_source);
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
}

void Comparison::add(FoundEntry &entry, quint32 parent, qsizetype newFolder)
{
    AddedItem &item = m_changes.added.emplace_back();
    item.record = entry.record;
    item.record.parent = parent;
    item.values = std::move(entry.values);
    if (!item.values.contains(ItemField::Name))
        item.values.insert(ItemField::Name, entry.name.toByteArray());
    item.record.flags |= flagsOfValues(item.values);
    item.newFolder = newFolder;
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
            add(entry, item, newFolder);
            place = qsizetype(m_changes.added.size()) - 1;
        } else if (entry.formerItem) {
            m_changes.moved.push_back(
                {entry.previousItem, item, newFolder, entry.catalogName().toByteArray(), entry.isDoubtful});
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
    if (!m_changes.result && m_top->error)
        m_changes.result = m_top->error;
    if (!m_changes.result && !m_source.isStillThere())
        m_changes.result = Result::NoSuchVolume;
    return std::move(m_changes);
}

// What people would miss if it were removed from the catalog: items with a comment, a label or an own name,
// and those in albums.
class ValuedItems {
public:
    ValuedItems(const CatalogSnapshot &catalog, const QSet<quint32> &inAlbums)
        : m_catalog(catalog)
        , m_inAlbums(inAlbums)
    {
    }
    bool contain(const ItemRecord &item) const { return isAnnotated(item) || m_inAlbums.contains(item.id); }
    bool exist() const
    {
        bool found = !m_inAlbums.isEmpty();
        memWalkDynArray(m_catalog.data().items, [&](quint64, const void *item) {
            found = found || contain(*static_cast<const ItemRecord *>(item));
            return !found;
        });
        return found;
    }
    // With everything in those items.
    std::vector<const ItemRecord *> among(const std::vector<quint32> &items) const
    {
        std::vector<const ItemRecord *> found;
        const auto look = [&](quint32 item) {
            const ItemRecord *record = m_catalog.data().record(item);
            if (contain(*record))
                found.push_back(record);
        };
        for (const quint32 item : items) {
            look(item);
            std::ranges::for_each(m_catalog.descendants(item), look);
        }
        return found;
    }

private:
    const CatalogSnapshot &m_catalog;
    const QSet<quint32> m_inAlbums;
};

// Renamed files are recognized by their size and dates. That isn't certain if other photos have the same, or
// if a program may have kept the original of an edited file under a longer name.
void findDoubtful(const CatalogSnapshot &catalog, const ValuedItems &valued, FolderChanges &changes)
{
    using Content = std::pair<quint64, TMTime>;
    const auto contentOf = [](const ItemRecord &item) { return Content(item.size(), item.modified); };
    const auto thumbnailOf = [&](const ItemRecord &item) {
        return findBlock(catalog.data(), item.id, BlockType::Thumbnail).length;
    };
    QHash<Content, quint64> thumbnails; // their sizes
    QSet<Content> ofSeveral;
    for (const FollowedItem &item : changes.moved) {
        const ItemRecord &record = *catalog.data().record(item.id);
        if (item.isDoubtful)
            thumbnails.insert(contentOf(record), thumbnailOf(record));
    }
    if (thumbnails.isEmpty())
        return;
    memWalkDynArray(catalog.data().items, [&](quint64, const void *entry) {
        const auto &item = *static_cast<const ItemRecord *>(entry);
        const auto known = thumbnails.constFind(contentOf(item));
        if (known != thumbnails.constEnd() && *known != thumbnailOf(item))
            ofSeveral.insert(known.key());
        return true;
    });
    for (FollowedItem &item : changes.moved) {
        const ItemRecord &record = *catalog.data().record(item.id);
        const QByteArray before = itemNameOnDisk(catalog.data(), item.id);
        const qsizetype dot = before.lastIndexOf('.');
        const bool mayBeBackup =
            item.name != before && item.name.startsWith(dot > 0 ? before.first(dot) : before);
        item.isDoubtful = item.isDoubtful && !record.isFolder()
            && (ofSeveral.contains(contentOf(record)) || (mayBeBackup && valued.contain(record)));
    }
}

// New and changed files that may be missing ones. Edited files keep their suffix, and backups add to it.
class Candidates {
public:
    Candidates(const CatalogSnapshot &catalog, const ValuedItems &valued, const FolderChanges &changes)
    {
        QSet<quint32> followed;
        for (const FollowedItem &item : changes.moved)
            followed.insert(item.id);
        std::vector<const ItemRecord *> sought = valued.among(changes.gone);
        std::erase_if(sought, [&](const ItemRecord *item) { return followed.contains(item->id); });
        const auto add = [&](quint32 id) {
            const ItemRecord *item = catalog.data().record(id);
            if (valued.contain(*item))
                sought.push_back(item);
        };
        for (const ChangedFile &file : changes.changed)
            add(file.item);
        for (const FollowedItem &item : changes.moved) {
            if (item.isDoubtful)
                add(item.id);
        }
        for (const ItemRecord *item : sought)
            m_kinds.insert(kindOf(*item, itemNameOnDisk(catalog.data(), item->id)));
    }
    bool contain(const ItemRecord &item, const QByteArray &name) const
    {
        const QByteArray kind = kindOf(item, name);
        return std::ranges::any_of(m_kinds, [&](const QByteArray &one) { return kind.startsWith(one); });
    }
    bool contain(const AddedItem &item) const
    {
        return contain(item.record, item.values.value(ItemField::Name));
    }
    bool containFolder() const { return m_kinds.contains(folderKind); }

private:
    static inline const QByteArray folderKind = "/";
    static QByteArray kindOf(const ItemRecord &item, const QByteArray &name)
    {
        return item.isFolder() ? folderKind : name.sliced(name.lastIndexOf('.') + 1).toLower();
    }

    QSet<QByteArray> m_kinds;
};

// Leaves out all changes outside the folder, except for items that have moved there from inside, and the new
// folders that they are in now. Candidates stay until they have been compared.
void keepChangesOf(const CatalogedFolder &folder, const CatalogSnapshot &catalog,
    const Candidates &candidates, FolderChanges &changes)
{
    enum Part { Unwanted, Compared, Wanted };
    QSet<quint32> ids;
    const auto addContents = [&](quint32 item) {
        for (const quint32 inside : catalog.descendants(item))
            ids.insert(inside);
    };
    addContents(folder.id);
    for (const FollowedItem &item : changes.moved)
        addContents(item.id);
    const auto isInside = [&](quint32 item) { return item == folder.id || ids.contains(item); };
    const std::vector<AddedItem> added = std::exchange(changes.added, {});
    std::vector<Part> parts;
    for (const AddedItem &item : added) {
        const bool isWanted =
            item.newFolder < 0 ? isInside(item.record.parent) : parts[size_t(item.newFolder)] == Wanted;
        parts.push_back(isWanted ? Wanted : candidates.contain(item) ? Compared : Unwanted);
    }
    const auto keepFolders = [&](qsizetype at, Part part) {
        for (; at >= 0; at = added[size_t(at)].newFolder)
            parts[size_t(at)] = std::max(parts[size_t(at)], part);
    };
    for (const FollowedItem &item : changes.moved)
        keepFolders(item.newFolder, Wanted);
    for (size_t i = 0; i < added.size(); ++i)
        keepFolders(added[i].newFolder, parts[i]);
    std::vector<qsizetype> places; // in the new list
    const auto placeOf = [&](qsizetype before) { return before < 0 ? -1 : places[size_t(before)]; };
    for (size_t i = 0; i < added.size(); ++i) {
        places.push_back(qsizetype(changes.added.size()));
        if (parts[i] == Unwanted)
            continue;
        if (parts[i] == Compared)
            changes.elsewhere.push_back(places.back());
        changes.added.push_back(added[i]);
        changes.added.back().newFolder = placeOf(added[i].newFolder);
    }
    for (FollowedItem &item : changes.moved)
        item.newFolder = placeOf(item.newFolder);
    std::erase_if(changes.gone, [&](quint32 item) { return !isInside(item); });
    // If all items of the folder itself are gone, people are asked about it anyway.
    const bool isAllGone = changes.gone.size() == catalog.children(folder.id).size();
    std::erase_if(changes.emptied,
        [&](quint32 emptied) { return !isInside(emptied) || (emptied == folder.id && isAllGone); });
    std::erase_if(changes.unread, [&](const FolderChanges::Unread &unread) {
        return unread.path != folder.path && !unread.path.startsWith(folder.path + '/');
    });
}

FolderChanges compareFolders(const ScanSource &source, const CatalogSnapshot &catalog,
    const CatalogedFolder &folder, const AlbumItems &inAlbums, Progress &progress)
{
    FolderChanges changes = Comparison(source, catalog, folder, progress).run();
    if (changes.result || (changes.added.empty() && changes.gone.empty()))
        return changes;
    const std::vector<quint32> gone = changes.gone;
    const QSet<quint32> albumItems = inAlbums();
    const ValuedItems valued(catalog, albumItems);
    const auto losesSome = [&] { return !changes.result && !valued.among(changes.gone).empty(); };
    // Even if no item is missing, a file may come from a folder that isn't being updated.
    const bool mayHaveMoved = !changes.added.empty() && (!gone.empty() || valued.exist());
    if (!mayHaveMoved && !losesSome())
        return changes;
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
    if (losesSome()) {
        // Before something is lost, look for its files in the rest of the catalog.
        progress.setCaption(Text::LookingForMovedFiles());
        const UnchangedFolders unchanged(source, catalog, folder.path);
        follow({.path = source.path}, &unchanged);
        keepChangesOf(folder, catalog, Candidates(catalog, valued, changes), changes);
    }
    changes.inAlbums = albumItems;
    findDoubtful(catalog, valued, changes);
    const Candidates candidates(catalog, valued, changes);
    std::erase_if(changes.changed, [&](const ChangedFile &file) {
        return !candidates.contain(file.now, itemNameOnDisk(catalog.data(), file.item));
    });
    const auto isCandidate = [&](const AddedItem &item) { return candidates.contain(item); };
    const qsizetype doubtful = std::ranges::count_if(changes.moved, &FollowedItem::isDoubtful);
    changes.isUnclear = std::ranges::any_of(changes.added, isCandidate) || doubtful > 1
        || ((doubtful || losesSome()) && !changes.changed.empty())
        || (candidates.containFolder() && !changes.moved.empty());
    return changes;
}
}

bool isAnnotated(const ItemRecord &item)
{
    return item.flags & (ItemFlag::Label | ItemFlag::HasComment | ItemFlag::RenamedInCatalog);
}

bool hasLeft(const ScanSource &source, const CatalogSnapshot &catalog, quint32 item)
{
    std::vector<quint32> way = catalog.ancestors(item);
    way.insert(way.begin(), item);
    QString path = fileNameText(source.path);
    for (auto at = way.rbegin(); at != way.rend() && !path.isNull(); ++at)
        path = pathInFolder(path, ItemReader(catalog, *at).nameOnDisk());
    platform::FileId there;
    return !path.isNull() && platform::fileId(fileSystemPath(path), &there) == ENOENT;
}

FolderChanges findFolderChanges(const ScanSource &source, const CatalogSnapshot &catalog,
    const CatalogedFolder &folder, const AlbumItems &inAlbums, Progress &progress)
{
    try {
        return compareFolders(source, catalog, folder, inAlbums, progress);
    } catch (const std::bad_alloc &) {
        return {.result = Result::OutOfMemory};
    } catch (const std::system_error &error) { // no more threads available
        return {.result = error.code().value()};
    }
}
