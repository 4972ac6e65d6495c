#include "cataloging/folders/editedfiles.h"

#include "cataloging/folders/formeritems.h"
#include "cataloging/folders/heirs.h"
#include "cataloging/update/metadataupdater.h"
#include "cataloging/update/valueditems.h"
#include "core/base/parallel.h"
#include "core/feedback/progress.h"
#include "core/files/fileengine.h"
#include "core/files/readcheck.h"
#include "platform/attributes.h"

#include <QThread>
#include <algorithm>
#include <atomic>
#include <cerrno>

namespace {
using Content = std::pair<quint64, TMTime>; // size and modification date
constexpr size_t mostRead = 200; // on a slow server, reading thousands of photos would take too long

Content contentOf(const ItemRecord &item)
{
    return {item.size(), item.modified};
}

QByteArray suffixOf(const QByteArray &name)
{
    return name.sliced(name.lastIndexOf('.') + 1).toLower();
}

// Of the items that were only compared, the folders of moved items stay.
void leaveOutOthers(FolderChanges &changes)
{
    const std::vector<NewItem> added = std::exchange(changes.added, {});
    std::vector<bool> stays;
    for (const NewItem &file : added)
        stays.push_back(!file.isOnlyCompared && !file.hasVanished);
    const auto keepAround = [&](qsizetype folder) {
        for (; folder >= 0; folder = added[size_t(folder)].item.newFolder)
            stays[size_t(folder)] = true;
    };
    for (const FollowedItem &item : changes.moved)
        keepAround(item.newFolder);
    for (size_t i = 0; i < added.size(); ++i)
        keepAround(stays[i] ? added[i].item.newFolder : -1);
    std::vector<qsizetype> places;
    const auto placeOf = [&](qsizetype before) { return before < 0 ? -1 : places[size_t(before)]; };
    for (size_t i = 0; i < added.size(); ++i) {
        places.push_back(qsizetype(changes.added.size()));
        if (!stays[i])
            continue;
        changes.added.push_back(added[i]);
        changes.added.back().item.newFolder = placeOf(added[i].item.newFolder);
    }
    for (FollowedItem &item : changes.moved)
        item.newFolder = placeOf(item.newFolder);
}

class EditedFiles {
public:
    EditedFiles(
        const ScanSource &source, const CatalogSnapshot &catalog, quint32 folder, FolderChanges &changes)
        : m_source(source)
        , m_catalog(catalog)
        , m_folder(folder)
        , m_valued(m_catalog.data(), changes.inAlbums)
        , m_changes(changes)
    {
    }

    int run(Progress &progress);

private:
    const ItemRecord &record(quint32 item) const { return *m_catalog.data().record(item); }
    QByteArray nameBefore(quint32 item) const;
    quint64 captureDate(quint32 item) const; // with seconds; 0 if unknown
    quint64 thumbnailBefore(quint32 item) const;

    void findMissing();
    QSet<Content> contentsOfSeveral() const;
    void compareDoubtful();
    void choose(size_t place);
    void compareChanged(const ChangedFile &file);
    std::vector<quint32> compareWithPlaces(const std::vector<quint32> &items, Progress &progress);
    void compareWithPlace(const ItemRecord &item, const QByteArray &path, const platform::FileId &there);
    void chooseCandidates();
    int findExchanged(Progress &progress);
    int findElsewhere(const QSet<quint64> &captureDates, const QSet<Content> &contents, Progress &progress);
    bool read(Progress &progress);

    const ScanSource &m_source;
    const CatalogSnapshot m_catalog;
    const quint32 m_folder; // that is being updated
    const ValuedItems m_valued;
    FolderChanges &m_changes;
    QSet<quint32> m_followed; // the items in `moved`
    bool m_knowsAllMoves = false; // then `m_followed` also has those that moved between other folders
    QSet<quint32> m_asked; // the items given to compareWithPlaces()
    SoughtItems m_items;
    QSet<size_t> m_chosen; // new files to read, by their places in `added`
    std::vector<size_t> m_unread; // those of them that haven't been read yet
};

QByteArray EditedFiles::nameBefore(quint32 item) const
{
    return m_catalog.text(itemNameOnDisk(m_catalog.data(), item)).toUtf8();
}

quint64 EditedFiles::captureDate(quint32 item) const
{
    return ItemReader(m_catalog, item).details().number(ItemDetail::CaptureDate);
}

quint64 EditedFiles::thumbnailBefore(quint32 item) const
{
    return findBlock(m_catalog.data(), item, BlockType::Thumbnail).length;
}

void EditedFiles::findMissing()
{
    for (const FollowedItem &item : m_changes.moved)
        m_followed.insert(item.id);
    std::vector<quint32> missing = m_changes.gone;
    while (!missing.empty()) {
        const quint32 item = missing.back();
        missing.pop_back();
        if (m_followed.contains(item) || m_items.missing.contains(item))
            continue;
        m_items.missing.insert(item);
        if (m_valued.contain(record(item)))
            m_items.wanted.insert(item);
        std::ranges::copy(m_catalog.children(item), std::back_inserter(missing));
    }
}

// What the doubtful items share with other photos, such as those of a burst.
QSet<Content> EditedFiles::contentsOfSeveral() const
{
    QHash<Content, quint64> thumbnails; // their sizes
    QSet<Content> ofSeveral;
    for (const FollowedItem &item : m_changes.moved) {
        if (item.isDoubtful)
            thumbnails.insert(contentOf(record(item.id)), thumbnailBefore(item.id));
    }
    if (thumbnails.isEmpty())
        return {};
    memWalkDynArray(m_catalog.data().items, [&](quint64, const void *entry) {
        const auto &item = *static_cast<const ItemRecord *>(entry);
        const auto known = thumbnails.constFind(contentOf(item));
        if (known != thumbnails.constEnd() && *known != thumbnailBefore(item.id))
            ofSeveral.insert(known.key());
        return true;
    });
    return ofSeveral;
}

// Renamed files were recognized by their size and dates. That isn't certain if other photos have the same, or
// if a program may have kept the original of an edited file under a longer name or with another suffix. And a
// new suffix can make a file readable, such as that of "photo.jpg.part". So these count as missing items and
// new files.
void EditedFiles::compareDoubtful()
{
    const QSet<Content> ofSeveral = contentsOfSeveral();
    std::erase_if(m_changes.moved, [&](const FollowedItem &moved) {
        const ItemRecord &before = record(moved.id);
        const QByteArray name = nameBefore(moved.id);
        const bool mayBeBackup = moved.newBirth
            || (moved.name != name
                && (moved.name.startsWith(name.first(extensionStart(name)))
                    || suffixOf(moved.name) != suffixOf(name)));
        const bool isDoubtful = moved.isDoubtful
            && (ofSeveral.contains(contentOf(before)) || (mayBeBackup && m_valued.contain(before)));
        const bool hasNewSuffix = suffixOf(moved.name) != suffixOf(name)
            && VXMetadataUpdater::canReadFileNamed(QString::fromUtf8(moved.name));
        if (before.isFolder() || !(isDoubtful || hasNewSuffix))
            return false;
        NewItem file{{before, {{ItemField::Name, moved.name}}, moved.newFolder}, moved.path};
        file.item.record.flags = 0;
        file.item.record.parent = moved.folder;
        if (moved.newBirth)
            file.item.record.created = moved.newBirth;
        file.likely = moved.id;
        m_changes.added.push_back(file);
        m_followed.remove(moved.id);
        m_items.missing.insert(moved.id);
        m_items.wanted.insert(moved.id);
        return true;
    });
}

void EditedFiles::choose(size_t place)
{
    if (m_chosen.contains(place))
        return;
    m_chosen.insert(place);
    m_unread.push_back(place);
}

void EditedFiles::compareChanged(const ChangedFile &file)
{
    if (m_items.changed.contains(file.item))
        return;
    m_items.changed.insert(file.item, m_changes.added.size());
    m_items.wanted.insert(file.item);
    choose(m_changes.added.size());
    m_changes.added.push_back(file.now);
}

// Compares items with the files that have their names now, if those aren't the ones that were cataloged.
// Returns the items whose names no file has.
std::vector<quint32> EditedFiles::compareWithPlaces(const std::vector<quint32> &items, Progress &progress)
{
    std::vector<QByteArray> paths;
    for (const quint32 item : items)
        paths.push_back(formerPath(m_source, m_catalog, item));
    const std::vector<FileNow> files = filesNow(m_source, paths, progress);
    std::vector<quint32> left;
    std::vector<size_t> changed;
    for (size_t i = 0; i < items.size() && !progress.isCancelled(); ++i) {
        const ItemRecord &item = record(items[i]);
        m_asked.insert(item.id);
        if (files[i].error == ENOENT)
            left.push_back(item.id);
        else if (!files[i].error && files[i].id.isRegular() && item.isOneFile()
            && !isUnchanged(m_source, item, files[i].id))
            changed.push_back(i);
    }
    // People may have edited thousands of photos and put small copies of them into this folder.
    if (changed.size() <= mostRead) {
        for (const size_t i : changed)
            compareWithPlace(record(items[i]), paths[i], files[i].id);
    }
    return left;
}

void EditedFiles::compareWithPlace(
    const ItemRecord &item, const QByteArray &path, const platform::FileId &there)
{
    constexpr qint64 nanoseconds = 1'000'000'000;
    const bool isElsewhere = m_folder && !std::ranges::count(m_catalog.ancestors(item.id), m_folder);
    NewItem now{{item, {{ItemField::Name, nameBefore(item.id)}}}, path, isElsewhere};
    now.item.record.flags = 0;
    now.item.record.setSize(there.size);
    now.item.record.modified = m_source.minutes(there.modified / nanoseconds);
    now.item.record.created =
        m_source.minutes(platform::storedCreationDate(path).value_or(there.birth) / nanoseconds);
    compareChanged({item.id, now});
}

// Besides the new files of the folder, new files elsewhere and changed files can be a missing item. Edited
// files keep their suffix, and backups add to it.
void EditedFiles::chooseCandidates()
{
    QSet<QByteArray> suffixes, names;
    QSet<Content> contents;
    for (const quint32 item : std::as_const(m_items.wanted)) {
        if (record(item).isFolder())
            continue;
        names.insert(nameBefore(item));
        suffixes.insert(suffixOf(nameBefore(item)));
        contents.insert(contentOf(record(item)));
    }
    const auto isPossible = [&](const NewItem &file) {
        const QByteArray suffix = suffixOf(file.name());
        // Thousands of files can each have a suffix of their own, such as "run.00001".
        for (qsizetype length = 0; !file.item.record.isFolder() && length <= suffix.size(); ++length) {
            if (suffixes.contains(suffix.first(length)))
                return true;
        }
        return false;
    };
    const qsizetype possible = std::ranges::count_if(m_changes.changed, isPossible, &ChangedFile::now)
        + std::ranges::count_if(
            m_changes.added, [&](const NewItem &file) { return file.isOnlyCompared && isPossible(file); });
    const auto isCandidate = [&](const NewItem &file) {
        return isPossible(file)
            && (possible <= qsizetype(mostRead) || names.contains(file.name())
                || contents.contains(contentOf(file.item.record)));
    };
    for (size_t i = 0; i < m_changes.added.size(); ++i) {
        if (!m_changes.added[i].isOnlyCompared || isCandidate(m_changes.added[i]))
            choose(i);
    }
    for (const ChangedFile &file : m_changes.changed) {
        if (isCandidate(file.now))
            compareChanged(file);
    }
}

// Returns false if people have pressed Stop.
bool EditedFiles::read(Progress &progress)
{
    std::erase_if(m_unread, [this](size_t place) {
        const NewItem &file = m_changes.added[place];
        const QString name = QString::fromUtf8(file.name());
        return file.item.record.isFolder() || !VXMetadataUpdater::canReadFileNamed(name)
            || m_source.database.dbSettingsIgnoreMetadataFileName(name);
    });
    const std::vector<size_t> files = std::exchange(m_unread, {});
    if (files.empty())
        return !progress.isCancelled();
    progress.setIndeterminate(false);
    progress.setTotal(files.size());
    std::atomic<size_t> next = 0;
    const auto isWanted = [&] { return !progress.isCancelled(); };
    // Most threads wait for the disk, so use more of them than there are cores.
    const size_t threads = std::min(files.size(), 2 * size_t(QThread::idealThreadCount()));
    runInParallel(threads, [&](size_t) {
        for (size_t at = next++; at < files.size() && isWanted(); at = next++) {
            NewItem &file = m_changes.added[files[at]];
            progress.setItemName(QString::fromUtf8(file.name()));
            progress.setDone(at);
            file.thumbnail = VXMetadataUpdater::readNewFile(
                m_source.settings, fileNameText(file.path), file.item, isWanted);
        }
    });
    if (!isWanted())
        return false;
    progress.setIndeterminate(true);
    // Other programs may have renamed or moved some of them meanwhile.
    for (const size_t place : files) {
        NewItem &file = m_changes.added[place];
        file.hasVanished = !file.thumbnail && !feFileExists(fileNameText(file.path));
        m_changes.areMoving |= file.hasVanished;
        if (file.thumbnail || file.hasVanished || file.isOnlyCompared)
            continue;
        constexpr quint64 page = 4096;
        if (const Result error = checkReading(fileNameText(file.path), page, [&] { return !isWanted(); }))
            m_changes.unread.push_back({file.path, error});
    }
    return isWanted();
}

// A changed file may have taken the name of an item that is one of the new files now. The changed file can be
// an item whose name was taken, too. So this also goes through the files that compareChanged() adds.
int EditedFiles::findExchanged(Progress &progress)
{
    QMultiHash<Content, const ChangedFile *> replaced; // by the content before
    for (const ChangedFile &file : m_changes.changed) {
        if (m_valued.contain(record(file.item)))
            replaced.insert(contentOf(record(file.item)), &file);
    }
    QSet<quint64> dates, thumbnails; // the latter by size, for scans and PDFs, which have no capture date
    QSet<Content> contents;
    for (size_t i = 0; i < m_changes.added.size(); ++i) {
        thumbnails.insert(m_changes.added[i].thumbnail.value_or(ThumbnailFacts()).size);
        const AddedItem file = m_changes.added[i].item; // not a reference, because the list can grow
        if (file.record.isFolder())
            continue;
        for (const ChangedFile *one : replaced.values(contentOf(file.record)))
            compareChanged(*one);
        replaced.remove(contentOf(file.record));
        if (file.record.size() > 0)
            contents.insert(contentOf(file.record));
        dates.insert(
            ItemDetails::decode(file.values.value(ItemField::Details)).number(ItemDetail::CaptureDate));
    }
    dates.remove(0);
    thumbnails.remove(0);
    for (const ChangedFile *file : std::as_const(replaced)) {
        if (dates.contains(captureDate(file->item)) || thumbnails.contains(thumbnailBefore(file->item)))
            compareChanged(*file);
    }
    return findElsewhere(dates, contents, progress);
}

// The new files may come from other folders. If people edited photos before they moved them, these still have
// the same capture date. The old file is no longer there then, or another one has taken its name. In that
// case, the new file could also be a copy that was made before the old one was edited, so both are compared.
int EditedFiles::findElsewhere(
    const QSet<quint64> &captureDates, const QSet<Content> &contents, Progress &progress)
{
    if (captureDates.isEmpty() && contents.isEmpty())
        return Result::Ok;
    const auto mayBeHere = [&](const ItemRecord &item) {
        return contents.contains(contentOf(item)) || captureDates.contains(captureDate(item.id));
    };
    const auto isFollowed = [this](quint32 item) {
        const auto isOne = [this](quint32 one) { return m_followed.contains(one); };
        return isOne(item) || std::ranges::any_of(m_catalog.ancestors(item), isOne);
    };
    std::vector<quint32> items;
    memWalkDynArray(m_catalog.data().items, [&](quint64, const void *entry) {
        const auto &item = *static_cast<const ItemRecord *>(entry);
        if (!item.isFolder() && m_valued.contain(item) && !m_items.wanted.contains(item.id)
            && !m_asked.contains(item.id) && mayBeHere(item) && !isFollowed(item.id))
            items.push_back(item.id);
        return true;
    });
    std::vector<quint32> left = compareWithPlaces(items, progress);
    if (progress.isCancelled())
        return Result::Cancelled;
    // If the folder is gone, too, it may have been renamed, and the new photo is just an edited copy.
    if (!m_knowsAllMoves && std::ranges::any_of(left, [&](quint32 item) {
            return hasLeft(m_source, m_catalog, record(item).parent);
        })) {
        const FolderChanges everywhere =
            findFolderChanges(m_source, m_catalog, {.path = m_source.path}, progress);
        if (everywhere.result)
            return everywhere.result;
        for (const FollowedItem &item : everywhere.moved)
            m_followed.insert(item.id);
        m_knowsAllMoves = true;
        std::erase_if(left, isFollowed);
    }
    m_items.wanted.unite({left.begin(), left.end()});
    return Result::Ok;
}

int EditedFiles::run(Progress &progress)
{
    findMissing();
    compareDoubtful();
    constexpr int mostRounds = 10; // limits the time if people renumbered thousands of edited photos
    int rounds = 0;
    // The files just read can be other items, whose names other files may have taken.
    for (qsizetype before = -1; before != m_items.wanted.size() && rounds < mostRounds; ++rounds) {
        before = m_items.wanted.size();
        chooseCandidates();
        if (!read(progress))
            return Result::Cancelled;
        if (const int error = findExchanged(progress))
            return error;
    }
    const bool isSame = m_changes.added.empty() && m_changes.moved.empty() && !m_changes.areMoving;
    const int error = isSame || m_items.wanted.isEmpty() ? 0 : followHeirs(m_catalog, m_items, m_changes);
    leaveOutOthers(m_changes);
    return error;
}
}

int followEditedFiles(const ScanSource &source, const CatalogSnapshot &catalog, quint32 folder,
    FolderChanges &changes, Progress &progress)
{
    return EditedFiles(source, catalog, folder, changes).run(progress);
}
