/*
 * Searches folders on disks with several threads that share two queues: folders to list and
 * candidates to read. Listing a folder sifts its entries by name, then judges the rest by their
 * facts. Clear matches are hits, undecided files become candidates, and subfolders go back into
 * the queue. A candidate is then opened with just the readers its verdict asks for. Each round's
 * harvest is taken in under the mutex, where hits go to the collector.
 */
#include "search/live/livesearch.h"

#include "cataloging/walk/entryrecords.h"
#include "core/files/fileengine.h"
#include "core/files/filelookups.h"
#include "platform/volumes/volumes.h"

#include <QDir>
#include <algorithm>

namespace {
// Files that are in no catalog, in the form that matchers expect.
class Specimens {
public:
    explicit Specimens(size_t count)
    {
        memNewFlexDynArray(m_contents.data.fields, 0);
        m_records.reserve(count);
    }

    void add(ItemRecord record, QByteArrayView name, const ItemValues &values = {})
    {
        // IDs start at 1, so the file at index 0 has ID 1. They rise with each call, as do the
        // fields below, so appending keeps the data ordered by item and field.
        record.id = quint32(m_records.size() + 1);
        m_records.push_back(record);
        addField(record.id, ItemField::Name, name);
        // Starts behind the name, which was already added in the form the caller wants.
        for (auto value = values.upperBound(ItemField::Name); value != values.end(); ++value)
            addField(record.id, value.key(), *value);
    }

    // Calls the visitor with the index and the verdict of each file.
    template <typename Visitor>
    void judge(const LiveTest &test, LiveStage known, const Visitor &visitor) const
    {
        FindItem item(m_contents);
        for (size_t index = 0; index < m_records.size(); ++index) {
            item.moveTo(m_records[index]);
            visitor(index, test.judge(item, known));
        }
    }

private:
    void addField(quint32 item, quint32 field, QByteArrayView value)
    {
        memAddFlexDataAtEnd(m_contents.data.fields, item, field, quint64(value.size()), value.data());
    }

    CatalogContents m_contents;
    std::vector<ItemRecord> m_records;
};

catSettingsBlock rulesOfLiveSearch()
{
    catSettingsBlock rules;
    // The walk itself reads no media. That is left to the candidates, as it takes much longer.
    rules.photoMeta = rules.videoMeta = rules.audioMeta = false;
    rules.ignoreAliases = false;
    rules.finderComments = rules.finderTags = rules.typeCreator = true;
    return rules;
}

ReaderSettings settingsForSteps(const std::vector<ReaderStep> &steps, const QStringList &textFileSuffixes)
{
    // 1 << 20 is 1048576 bytes, so text beyond the first MiB isn't searched.
    constexpr quint32 longestText = 1 << 20;
    const auto has = [&](ReaderStep step) { return std::ranges::count(steps, step) > 0; };
    return {.photoMeta = has(ReaderStep::Photo),
        .photoThumbSize = 0,
        .videoMeta = has(ReaderStep::Movie),
        .videoThumbSize = 0,
        .audioMeta = has(ReaderStep::Song),
        .textPreviews = has(ReaderStep::Text),
        .textPreviewBytes = longestText,
        .textFileSuffixes = textFileSuffixes};
}

quint32 hiddenFlag(QByteArrayView name)
{
    return name.startsWith('.') ? quint32(ItemFlag::Invisible) : 0;
}
}

QStringList liveSearchPlaces()
{
    QStringList places{QDir::homePath()};
    for (const platform::Volume &volume : platform::mountedVolumes()) {
        if (volume.browsable && !volume.network && volume.mountPath != "/")
            places << volume.mountPath;
    }
    return places;
}

LiveSearch::LiveSearch(const QStringList &places, LiveTest test, Collector collector)
    : m_test(std::move(test))
    , m_collector(std::move(collector))
    , m_rules(rulesOfLiveSearch())
{
    m_rules.database = {}; // also finds what catalogs leave out
    m_rules.walker = ScanSource::Walker::Tree;
    for (const QString &place : places) {
        const auto top = std::make_shared<FoundFolder>();
        // Links are resolved first, so that two ways to the same folder count as one place.
        top->path = fileSystemPath(feRealPath(place));
        top->ignoresInvisibles = !m_test.asksForHidden();
        platform::FileId id;
        // Skips repeated places and those whose ID can't be read, such as a folder that doesn't
        // exist.
        if (m_places.contains(top->path) || platform::fileId(top->path, &id) != 0)
            continue;
        m_places << top->path;
        // Threads take folders from the back, so inserting at the front keeps the order: places A
        // and B are stored as B, A, and A is searched first.
        m_folders.insert(m_folders.begin(), {top, id});
    }
}

// Run by each thread of the search; returns when the search is cancelled or nothing is left.
void LiveSearch::work()
{
    constexpr size_t mostWaitingFiles = 10'000;
    CrashGuard helper;
    std::unique_lock lock(m_mutex);
    for (;;) {
        const auto hasWork = [this] { return !m_folders.empty() || !m_candidates.empty(); };
        // Empty queues don't mean the end while another thread is busy, as its harvest may bring
        // new folders. Only when nobody is busy can no more work appear.
        m_changed.wait(lock, [&] { return m_cancelled || hasWork() || m_busy == 0; });
        if (m_cancelled || !hasWork())
            return;
        // Counted before the lock is released, or other threads could see empty queues and leave
        // too early.
        ++m_busy;
        Harvest harvest;
        // Folders come first, but once 10000 files wait, those are read before more are collected.
        // The other branch always finds a candidate: either there are no folders, and then
        // hasWork() saw one, or at least 10000 are waiting.
        if (!m_folders.empty() && m_candidates.size() < mostWaitingFiles) {
            // Taking the newest folder goes into the depth first, which keeps the queue shorter
            // than going level by level.
            const Folder folder = std::move(m_folders.back());
            m_folders.pop_back();
            lock.unlock();
            harvest = examine(folder);
        } else {
            Candidate candidate = std::move(m_candidates.front());
            m_candidates.pop_front();
            lock.unlock();
            harvest = examine(std::move(candidate), helper);
        }
        lock.lock();
        takeIn(std::move(harvest));
    }
}

// Needs the lock. The collector is therefore never called by two threads of this search at once,
// but they wait while it works.
void LiveSearch::takeIn(Harvest &&harvest)
{
    std::ranges::move(harvest.folders, std::back_inserter(m_folders));
    std::ranges::move(harvest.candidates, std::back_inserter(m_candidates));
    // A collector that returns false ends the search. After that, hits of threads that were still
    // busy are dropped.
    if (!harvest.hits.hits.empty() && !m_cancelled && !m_collector(std::move(harvest.hits)))
        m_cancelled = true;
    --m_busy;
    // Wakes all: there may be work for several threads, or this was the last busy one and all must
    // leave.
    m_changed.notify_all();
}

void LiveSearch::cancel()
{
    const std::lock_guard lock(m_mutex);
    m_cancelled = true;
    m_changed.notify_all();
}

// Removes entries whose names can't match, which saves many disk accesses. Keeps folders because of their
// contents.
void LiveSearch::siftByName(std::vector<platform::FolderEntry> &entries) const
{
    Specimens specimens(entries.size());
    for (const platform::FolderEntry &entry : entries) {
        const QByteArray other = otherCatalogName(entry.name);
        specimens.add({.flags = hiddenFlag(entry.name)}, other.isNull() ? entry.name : QByteArrayView(other));
    }
    size_t kept = 0;
    specimens.judge(m_test, LiveStage::Name, [&](size_t index, const LiveTest::Verdict &verdict) {
        // An undecided verdict is empty, which also differs from false, so such an entry stays.
        // Entries move forward in place: if 1 and 3 of five fail, 0, 2 and 4 end up at 0, 1 and 2.
        // An entry is never overwritten before it was judged.
        if (verdict.isHit != false || entries[index].kind == platform::FolderEntry::Folder)
            entries[kept++] = entries[index];
    });
    entries.resize(kept);
}

std::vector<FoundEntry> LiveSearch::entriesOf(const Folder &folder, platform::FolderListing &listing) const
{
    constexpr quint32 deepest = 2000; // anything deeper is a loop of folders on a damaged volume
    const auto sift = [this](std::vector<platform::FolderEntry> &entries) { siftByName(entries); };
    // A folder that can't be read gives no entries, and the search goes on with the others.
    if (folder.found->level > deepest
        || platform::readFolder(folder.found->path, folder.place, m_cancelled, &listing, sift) != 0)
        return {};
    std::vector<FoundEntry> entries;
    for (const platform::FolderEntry &entry : listing.entries) {
        if (entry.error || entry.kind == platform::FolderEntry::Other
            || (hiddenFlag(entry.name) && !m_test.asksForHidden()))
            continue;
        if (std::optional<FoundEntry> found = recordEntry(m_rules, *folder.found, entry)) {
            found->record.flags |= hiddenFlag(entry.name) | flagsOfValues(found->values);
            entries.push_back(std::move(*found));
        }
    }
    return entries;
}

// Runs without the lock, like the other examine(). Both return what they found instead of touching
// the queues.
LiveSearch::Harvest LiveSearch::examine(const Folder &folder) const
{
    platform::FolderListing listing;
    const std::vector<FoundEntry> entries = entriesOf(folder, listing);
    Harvest harvest;
    Specimens specimens(entries.size());
    for (const FoundEntry &entry : entries) {
        specimens.add(entry.record, entry.catalogName(), entry.values);
        // Subfolders are searched even if they don't match themselves. One that is a place of its
        // own is left out here, as it would be searched twice.
        if (entry.contents && !entry.wasHidden && !m_places.contains(entry.contents->path))
            harvest.folders.push_back({entry.contents, folder.place});
    }
    specimens.judge(m_test, LiveStage::Facts, [&](size_t index, const LiveTest::Verdict &verdict) {
        if (verdict.isHit == false)
            return;
        const FoundEntry &entry = entries[index];
        const QByteArray path = folder.found->pathOf(entry.name);
        DiskFile file{fileNameText(path), entry.record, entry.values};
        if (!m_test.allowsPath(path) || fileSystemPath(file.path).isNull()) // its path can't be opened
            return;
        // False was handled above, so a verdict that has a value is true here. An empty one needs
        // the contents.
        if (verdict.isHit)
            harvest.hits.add(std::move(file));
        else
            harvest.candidates.push_back({std::move(file), verdict.readers});
    });
    return harvest;
}

LiveSearch::Harvest LiveSearch::examine(Candidate candidate, CrashGuard &helper) const
{
    // Made for the first candidate of each thread and then used again, so threads that only list
    // folders need none.
    if (!helper)
        helper = crashGuardInit([this] { return m_cancelled.load(); });
    DiskFile read = candidate.file; // the result doesn't need everything that was read
    // The meaning is reversed from the callback above: this one returns true to go on, the other
    // true to stop.
    read.read(settingsForSteps(candidate.readers, m_test.textFileSuffixes()), *helper,
        [this] { return !m_cancelled; });
    Specimens specimen(1);
    specimen.add(read.record, feCopyDisplayName(read.name()).toUtf8(), read.values);
    Harvest harvest;
    specimen.judge(m_test, LiveStage::Contents, [&](size_t, const LiveTest::Verdict &verdict) {
        // After the last stage, an answer that is still open counts as no match.
        if (verdict.isHit != true)
            return;
        candidate.file.record = read.record; // shows the label that was found in the file
        harvest.hits.add(std::move(candidate.file));
    });
    return harvest;
}
