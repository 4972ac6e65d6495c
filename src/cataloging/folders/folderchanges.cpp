#include "cataloging/folders/folderchanges.h"

#include "catalog/entries/sequenceframes.h"
#include "cataloging/update/archivekinds.h"
#include "cataloging/update/previousversion.h"
#include "cataloging/walk/examinefolder.h"
#include "cataloging/walk/readahead.h"
#include "cataloging/walk/sequences.h"
#include "core/base/ascii.h"
#include "core/feedback/progress.h"
#include "core/files/fileengine.h"
#include "metadata/readers/readerresult.h"

#include <cerrno>

using platform::FolderEntry;

namespace {
// The settings of a catalogue can change, and what a reader made one file then stays one.
ReaderSettings withAllReaders(ReaderSettings settings)
{
    settings.photoMeta = settings.videoMeta = settings.textPreviews = true;
    return settings;
}

// The items in one folder, found by names on disk.
class KnownItems {
public:
    KnownItems(const CatalogSnapshot &catalog, std::optional<quint32> folder, const ScanSource &source);

    const ItemRecord *take(const FolderEntry &entry); // null: it is new
    std::vector<quint32> left() const;

private:
    struct Known {
        const ItemRecord *item;
        QByteArray name;
        bool isThere = false;
    };

    bool isSameKind(const ItemRecord &item, const FolderEntry &entry) const;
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

// Where they differ, one thing has taken the place of another, unless the catalogue shows it in its own way.
bool KnownItems::isSameKind(const ItemRecord &item, const FolderEntry &entry) const
{
    const bool isFolder = entry.kind == FolderEntry::Folder;
    if (entry.error)
        return true;
    if (item.flags & ItemFlag::ArchiveFile)
        return !isFolder || isSparseBundleName(entry.name);
    if (isFolder && !item.isFolder())
        return becomesOneFile(entry.name, {.flags = ItemFlag::Folder}, withAllReaders(m_source.settings));
    return isFolder == item.isFolder() && entry.kind != FolderEntry::Other
        && !(entry.kind == FolderEntry::Link && m_source.settings.ignoreAliases);
}

const ItemRecord *KnownItems::take(const FolderEntry &entry)
{
    const QByteArray key = keyOfDiskName(entry.name);
    Known *best = nullptr;
    for (auto [found, end] = m_byKey.equal_range(key); found != end; ++found) {
        Known &known = m_items[*found];
        // Two spellings of a name have one key.
        if (!known.isThere && isSameKind(*known.item, entry) && (!best || known.name == entry.name))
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

// Several threads compare the folders, and the one that waits for them puts what is new into its order.
class Comparison {
public:
    Comparison(const ScanSource &source, const CatalogSnapshot &catalog, const CatalogedFolder &folder,
        Progress &progress);

    FolderChanges run();

private:
    void compare(FoundFolder &folder, const std::atomic<bool> &stop);
    void collect(FoundFolder &folder, quint32 item, qsizetype newFolder);
    void add(FoundEntry &entry, quint32 parent, qsizetype newFolder);

    const ScanSource &m_source;
    const CatalogSnapshot m_catalog;
    Progress &m_progress;
    FolderChanges m_changes;
    std::mutex m_mutex;
    std::vector<quint32> m_gone;
    const std::shared_ptr<FoundFolder> m_top = std::make_shared<FoundFolder>();
    std::optional<ReadAhead> m_readAhead; // ends first
};

Comparison::Comparison(const ScanSource &source, const CatalogSnapshot &catalog,
    const CatalogedFolder &folder, Progress &progress)
    : m_source(source)
    , m_catalog(catalog)
    , m_progress(progress)
{
    m_catalog.children(0); // makes the index that the threads share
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
    KnownItems known(catalog, folder.previous, m_source);
    QHash<QByteArrayView, quint32> folders; // that were there
    const auto passOverKnown = [&](std::vector<FolderEntry> &entries) {
        std::erase_if(entries, [&](const FolderEntry &entry) {
            if (folder.ignoresInvisibles && entry.name.startsWith('.'))
                return true;
            if (folders.contains(entry.name)) // has met its item, and must not take that of another spelling
                return false;
            const ItemRecord *item = known.take(entry);
            const bool isOneFile = item && (!item->isFolder() || item->flags & ItemFlag::ArchiveFile);
            if (!item || isOneFile || entry.kind != FolderEntry::Folder)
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
    passOverKnown(listing.entries); // where the system did not tell the kinds with the names
    examineListing(m_source, nullptr, folder, listing, stop);
    for (FoundEntry &entry : folder.entries) {
        entry.previousItem = folders.value(entry.name);
        if (entry.contents && entry.previousItem)
            entry.contents->previous = entry.previousItem;
        else if (entry.contents && becomesOneFile(entry.name, entry.record, m_source.settings))
            entry.contents.reset();
    }
    const std::vector<quint32> gone = known.left();
    const std::lock_guard lock(m_mutex);
    m_gone.insert(m_gone.end(), gone.begin(), gone.end());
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
        m_changes.unread.append(folder.path);
    for (const FoundFolder::LeftOut &entry : folder.leftOut) {
        if (entry.error)
            m_changes.unread.append(folder.pathOf(entry.name));
    }
    for (FoundEntry &entry : folder.entries) {
        qsizetype place = -1;
        if (!entry.previousItem) {
            add(entry, item, newFolder);
            place = qsizetype(m_changes.added.size()) - 1;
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
    if (!m_changes.result && m_top->error)
        m_changes.result = m_top->error;
    if (!m_changes.result && !m_source.isStillThere())
        m_changes.result = Result::NoSuchVolume;
    return std::move(m_changes);
}
}

FolderChanges findFolderChanges(const ScanSource &source, const CatalogSnapshot &catalog,
    const CatalogedFolder &folder, Progress &progress)
{
    try {
        return Comparison(source, catalog, folder, progress).run();
    } catch (const std::bad_alloc &) {
        return {.result = Result::OutOfMemory};
    } catch (const std::system_error &error) { // no more threads
        return {.result = error.code().value()};
    }
}
