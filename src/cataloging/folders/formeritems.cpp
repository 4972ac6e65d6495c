/*
 * Finds out which items of the catalog renamed and moved files and folders used to be. If a folder
 * has new names or may have changed, knowAgain examines it once more, and take claims a former
 * item for an entry. Threads share the claims under a mutex, so an item is claimed only once per
 * comparison. When all folders are done, areUnique checks whether claimed items still exist
 * elsewhere; if it finds more of them, it drops the claims and the folders must be compared again.
 * The functions at the end ask the disk about the places of items.
 */
#include "cataloging/folders/formeritems.h"

#include "catalog/entries/itempaths.h"
#include "catalog/versions/zonechange.h"
#include "cataloging/folders/knownitems.h"
#include "cataloging/update/previousversion.h"
#include "cataloging/walk/examinefolder.h"
#include "cataloging/walk/sequences.h"
#include "core/base/parallel.h"
#include "core/feedback/progress.h"
#include "core/files/fileengine.h"

#include <atomic>
#include <cerrno>

using platform::FolderEntry;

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
    // If two missing files both had 3000 bytes and the same date, the count is 2 and neither is
    // chosen.
    return !file.isFolder() && !file.created && m_undated.count(content) == 1 ? m_undated.value(content) : 0;
}

void FormerItems::knowAgain(FoundFolder &folder, const QHash<QByteArrayView, quint32> &known,
    const CatalogSnapshot &catalog, const std::atomic<bool> &stop)
{
    const auto isNew = [&](const FoundEntry &entry) { return !known.contains(entry.name); };
    const bool mayHaveChanged = m_unchanged && !m_unchanged->haveDateOf(folder, catalog);
    if (!mayHaveChanged && std::ranges::none_of(folder.entries, isNew))
        return;
    // The folder is examined in a second copy, so that entries with known names keep what was
    // found about them.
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
        if (!found)
            continue;
        const quint32 former = found->formerItem ? found->formerItem : findUndated(entry.record);
        if (former && take(*catalog.data().record(former), entry, catalog)) {
            entry.formerItem = former;
            // A match by size and date alone isn't certain, so it counts as doubtful.
            entry.isDoubtful = found->isDoubtful || found->mayBeCopy || !found->formerItem;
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
        NewItem now{.item = {.record = entry.record}, .path = whole.pathOf(entry.name)};
        now.item.record.flags &= ~(ItemFlag::Label | ItemFlag::RenamedInCatalog);
        now.item.record.parent = before->parent;
        now.item.values.insert(
            ItemField::Name, catalog.text(itemNameOnDisk(catalog.data(), before->id)).toUtf8());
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
    // An item that isn't missing, nor in a missing folder, may only be taken if its place on the
    // disk is empty. This is asked before the lock, so that other threads don't wait for the disk.
    if (isFromElsewhere && !hasLeft(m_source, catalog, former.id))
        return false;
    const FolderEntry::Kind kind = entry.record.isFolder() ? FolderEntry::Folder : FolderEntry::File;
    if (!isSameKind(m_source, former, {.name = entry.name, .kind = kind}))
        return false;
    // Looking and claiming need the same lock, or two threads could both take the item. The second
    // entry gets false and is treated as a copy.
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
        // The nearest folder that was taken or is gone decides. If item 12 is in folder 7 and a
        // renamed folder has taken 7, then 12 is still in there, and the file elsewhere that
        // claimed it is only a copy.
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
    // `m_elsewhere` only grows, and take refuses what is in it. So each repeated comparison has
    // fewer items to claim, and the repeats come to an end.
    if (m_elsewhere.size() == before)
        return true;
    m_taken.clear();
    m_changed.clear();
    return false;
}

QByteArray formerPath(const ScanSource &source, const CatalogSnapshot &catalog, quint32 item)
{
    // The nearest folder comes first here, so the path is put together backward: 9, 4, 2 is read
    // as 2, 4, 9.
    std::vector<quint32> way = catalog.ancestors(item);
    if (item)
        way.insert(way.begin(), item);
    QString path = fileNameText(source.path);
    for (auto at = way.rbegin(); at != way.rend() && !path.isNull(); ++at)
        path = pathInFolder(path, ItemReader(catalog, *at).nameOnDisk());
    return fileSystemPath(path);
}

std::vector<FileNow> filesNow(
    const ScanSource &source, const std::vector<QByteArray> &paths, const Progress &progress)
{
    std::vector<FileNow> files(paths.size());
    std::atomic<size_t> next = 0;
    // Each thread draws the next index and writes only to that element, so `files` needs no lock.
    // After Stop, the rest keeps error 0 although its ID was never filled in, so callers must
    // check `progress` before they use the result.
    runInParallel(std::min<size_t>(paths.size(), source.threads()), [&](size_t) {
        for (size_t at = next++; at < paths.size() && !progress.isCancelled(); at = next++)
            files[at].error = paths[at].isNull() ? EINVAL : platform::fileId(paths[at], &files[at].id);
    });
    return files;
}

bool isUnchanged(const ScanSource &source, const ItemRecord &item, const platform::FileId &now)
{
    constexpr qint64 nanoseconds = 1'000'000'000;
    const TMTime modified = source.minutes(now.modified / nanoseconds);
    const bool hasSameSize =
        now.size == item.size() || source.settings.typeCreator; // which adds the resource fork
    return hasSameSize && (item.modified == modified || zoneShiftBetween(item.modified, modified));
}

bool hasLeft(const ScanSource &source, const CatalogSnapshot &catalog, quint32 item)
{
    const QByteArray path = formerPath(source, catalog, item);
    platform::FileId there;
    // Only ENOENT counts as gone. Any other error, such as a folder that may not be read, leaves
    // the question open and gives false, as does a name that can't be used.
    return !path.isNull() && platform::fileId(path, &there) == ENOENT;
}
