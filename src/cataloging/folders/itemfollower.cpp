#include "cataloging/folders/itemfollower.h"

#include "catalog/records/foldernumber.h"
#include "catalog/versions/moveditems.h"
#include "cataloging/update/metadataupdater.h"
#include "cataloging/update/previousversion.h"
#include "core/base/parallel.h"
#include "core/feedback/progress.h"
#include "core/files/backupnames.h"
#include "core/files/fileengine.h"
#include "core/files/readcheck.h"

#include <QThread>
#include <atomic>

namespace {
using Content = std::pair<quint64, TMTime>; // size and modification date

Content contentOf(const ItemRecord &item)
{
    return {item.size(), item.modified};
}

QByteArray suffixOf(const QByteArray &name)
{
    return name.sliced(extensionStart(name)).toLower();
}

bool isInArchive(const ItemRecord &item)
{
    return item.flags & ItemFlag::Archive && !(item.flags & ItemFlag::ArchiveFile);
}
}

ItemFollower::ItemFollower(const ScanSource &source, const CatalogSnapshot &catalog,
    const CatalogedFolder &folder, const ValuedItems &valued, FolderDifferences &&names)
    : m_source(source)
    , m_catalog(catalog)
    , m_folder(folder)
    , m_valued(valued)
    , m_thumbnails(storedThumbnails(m_catalog.data(), m_catalog.catalog()->path()))
    , m_firstNew(m_catalog.data().nextItemID())
{
    examine(std::move(names));
}

ItemFollower::~ItemFollower() = default;

QByteArray ItemFollower::nameBefore(quint32 item) const
{
    return m_catalog.text(itemNameOnDisk(m_catalog.data(), item)).toUtf8();
}

bool ItemFollower::isOutside(const QByteArray &path) const
{
    return !path.startsWith(m_folder.path.endsWith('/') ? m_folder.path : m_folder.path + '/');
}

void ItemFollower::examine(FolderDifferences &&differences)
{
    QHash<QByteArray, FoundItem> wereRead;
    for (FoundItem &file : m_differences.found) {
        if (file.wasRead)
            wereRead.insert(file.path, std::move(file));
    }
    const QHash<quint32, qint64> dates = std::exchange(m_differences, std::move(differences)).dates;
    for (FoundItem &file : m_differences.found) {
        const auto before = wereRead.constFind(file.path);
        if (before == wereRead.constEnd() || contentOf(before->item.record) != contentOf(file.item.record))
            continue;
        const AddedItem now = std::exchange(file.item, before->item);
        file.item.record.parent = now.record.parent;
        file.item.newFolder = now.newFolder;
        if (now.values.contains(fileNumberField))
            file.item.values.insert(fileNumberField, now.values.value(fileNumberField));
        file.wasRead = true;
        file.thumbnail = before->thumbnail;
    }
    m_missing.clear();
    for (const quint32 item : m_differences.missing) {
        m_missing.insert(item);
        for (const quint32 inside : m_catalog.descendants(item))
            m_missing.insert(inside);
        const quint32 folder = record(item).parent;
        m_areMoving |= dates.contains(folder) && dates.value(folder) != m_differences.dates.value(folder);
    }
}

bool ItemFollower::mayHaveMoved() const
{
    return (!all().empty() && !m_missing.isEmpty()) || m_valued.exist();
}

int ItemFollower::read(Progress &progress)
{
    return readAll(filesToRead(), progress) ? Result::Ok : Result::Cancelled;
}

int ItemFollower::follow(FolderDifferences &&differences, const PreviousVersion &version, Progress &progress)
{
    if (differences.result)
        return differences.result;
    m_moved.reset();
    m_version = &version;
    examine(std::move(differences));
    if (const int error = read(progress))
        return error;
    if (all().empty() || (soughtItems().empty() && std::ranges::none_of(all(), &FoundItem::likely)))
        return Result::Ok; // nothing can be the same
    // The files just read can be other items, whose names other files may have taken.
    constexpr int mostRounds = 10; // limits the time if people renumbered thousands of edited photos
    for (int round = 0; round < mostRounds; ++round) {
        if (const int error = makeNewVersion())
            return error;
        match();
        const std::vector<size_t> files = filesToRead();
        if (files.empty())
            break;
        if (!readAll(files, progress))
            return Result::Cancelled;
    }
    return Result::Ok;
}

int ItemFollower::makeNewVersion()
{
    m_moved.reset(); // shares the memory
    m_now = m_catalog.data();
    std::vector<quint32> removed(m_missing.begin(), m_missing.end());
    for (const FoundItem &file : all()) {
        if (file.replaced)
            removed.push_back(file.replaced);
    }
    std::ranges::sort(removed, std::greater()); // backward, so that little data must be moved
    for (const quint32 item : removed) {
        if (const int error = memDeleteItemWithID(m_now.items, item))
            return error;
    }
    for (size_t i = 0; i < all().size(); ++i) {
        if (const int error = add(all()[i], idOf(i)))
            return error;
    }
    return Result::Ok;
}

int ItemFollower::add(const FoundItem &file, quint32 id)
{
    constexpr quint32 metadata = ItemFlag::HasBlocks | ItemFlag::HasMetadata | ItemFlag::HasDetails;
    const ItemRecord *likely = m_catalog.data().record(file.likely);
    ItemRecord now = m_version->withFormerDates(file.item.record, file.likely);
    if (likely && likely->isOneFile() && now.isFolder()) { // the readers made one document of a folder
        now = *likely;
        now.flags &= ~(ItemFlag::Label | ItemFlag::HasComment | ItemFlag::RenamedInCatalog);
    }
    now.id = id;
    now.parent = file.item.newFolder < 0 ? file.item.record.parent : idOf(size_t(file.item.newFolder));
    ItemValues values = file.item.values;
    if (file.equal && !file.wasRead) {
        for (const flexRecord &field : memGetFlexFields(m_catalog.data().fields, file.equal)) {
            if (field.field > ItemField::SecondVersion && !values.contains(field.field))
                values.insert(field.field, field.data.toByteArray());
        }
        now.flags |= record(file.equal).flags & metadata;
    }
    if (file.thumbnail && file.thumbnail->size)
        now.flags |= ItemFlag::HasBlocks;
    int error = memAppendItem(m_now.items, &now);
    for (auto value = values.begin(); !error && value != values.end(); ++value)
        error =
            memAddFlexDataAtEnd(m_now.fields, id, value.key(), quint64(value->size()), value->constData());
    return error;
}

// Folders, what people would miss, and what the found files seem to be.
std::vector<quint32> ItemFollower::soughtItems() const
{
    QSet<quint32> likely;
    QSet<Content> contents; // of files that have taken the names of others
    for (const FoundItem &file : all()) {
        likely.insert(file.likely);
        if (file.replaced)
            contents.insert(contentOf(m_version->withFormerDates(file.item.record, 0)));
    }
    std::vector<quint32> items;
    for (const quint32 item : m_missing) {
        const ItemRecord &before = record(item);
        if (!isInArchive(before)
            && (!before.isOneFile() || m_valued.contain(before) || likely.contains(item)
                || contents.contains(contentOf(before))))
            items.push_back(item);
    }
    for (const FoundItem &file : all()) {
        if (file.replaced)
            items.push_back(file.replaced);
    }
    std::ranges::sort(items);
    return items;
}

void ItemFollower::match()
{
    const auto thumbnailOf = [this](quint32 item) {
        const FoundItem *file = found(item);
        if (file && file->equal && !file->wasRead)
            return ThumbnailFacts{m_thumbnails.size(file->equal), 0};
        return file ? file->thumbnail.value_or(ThumbnailFacts()) : ThumbnailFacts{m_thumbnails.size(item), 0};
    };
    const auto checksumOf = [=, this](quint32 item) {
        const FoundItem *file = found(item);
        if (file && (!file->equal || file->wasRead))
            return thumbnailOf(item).checksum;
        return m_thumbnails.checksum(file ? file->equal : item);
    };
    const auto pictureOf = [=, this](quint32 item) {
        const FoundItem *file = found(item);
        return file && (!file->equal || file->wasRead) ? thumbnailOf(item).picture
                                                       : m_thumbnails.picture(file ? file->equal : item);
    };
    const Thumbnails thumbnailsNow = {
        [=](quint32 item) { return thumbnailOf(item).size; }, checksumOf, pictureOf};
    m_moved = std::make_unique<MovedItems>(
        m_catalog.data(), m_thumbnails, m_now, thumbnailsNow, m_catalog.block().mCatalogUpdated);
    m_heirs.clear();
    m_owners.clear();
    m_originals.clear();
    for (const quint32 item : soughtItems()) {
        for (const quint32 now : m_moved->findAll(item)) {
            const FoundItem *file = found(now);
            if (!file || file->hasVanished)
                continue;
            if (m_heirs.contains(item) || m_owners.contains(now)) {
                m_originals.insert(now, item);
            } else {
                m_heirs.insert(item, now);
                m_owners.insert(now, item);
            }
        }
    }
    // A file that nobody would miss may have replaced one that people would.
    for (size_t i = 0; i < all().size(); ++i) {
        const quint32 now = idOf(i);
        if (!all()[i].replaced || all()[i].hasVanished || m_owners.contains(now))
            continue;
        const quint32 former = m_moved->formerly(now);
        if (m_missing.contains(former) && !m_heirs.contains(former)) {
            m_heirs.insert(former, now);
            m_owners.insert(now, former);
        }
    }
}

// If a folder is found whose contents the catalog doesn't show, such as an archive, they have moved with it.
bool ItemFollower::isLost(quint32 item) const
{
    const auto hasMovedWith = [this](quint32 folder) {
        const FoundItem *now = found(m_heirs.value(folder));
        return now && !now->isOpen;
    };
    return m_heirs.isEmpty()
        || (!m_heirs.contains(item) && std::ranges::none_of(m_catalog.ancestors(item), hasMovedWith));
}

// Whether people would miss the item, and it isn't found, or only a backup that a program has left.
bool ItemFollower::isMissed(quint32 item) const
{
    const FoundItem *now = found(m_heirs.value(item));
    return isValued(item) && (now ? isNameOfBackup(now->name(), nameBefore(item)) : isLost(item));
}

// Whether a file that has kept its name may be another one now. compareFiles() leaves out unchanged files,
// unless they look like others, so that only their content tells which is which.
bool ItemFollower::isAnotherFile(const FoundItem &file, quint32 id) const
{
    const ItemRecord now = m_version->withFormerDates(file.item.record, file.replaced);
    if (contentOf(now) == contentOf(record(file.replaced)))
        return true;
    const quint32 owner = m_owners.value(id), heir = m_heirs.value(file.replaced);
    return (owner && owner != file.replaced) || (heir && heir != id) || (!heir && isValued(file.replaced))
        || std::ranges::count(m_originals, file.replaced);
}

std::vector<size_t> ItemFollower::filesToRead() const
{
    constexpr size_t most = 200; // on a slow server, reading thousands of photos would take too long
    QSet<QByteArray> missed, lost; // suffixes, which edited files keep
    for (const quint32 item : m_moved ? m_missing : QSet<quint32>()) {
        if (isMissed(item))
            missed.insert(suffixOf(nameBefore(item)));
        if (isLost(item))
            lost.insert(suffixOf(nameBefore(item)));
    }
    for (const FoundItem &file : all()) {
        // Some disks don't tell which files are new. Then the old one is only looked for in the whole
        // catalog.
        const bool mayBeNew = m_folder.id == 0 && !file.item.record.created;
        if (m_moved && file.replaced && (hasNewFile(file) || (mayBeNew && isValued(file.replaced))))
            missed.insert(suffixOf(file.name()));
    }
    const auto isUnchanged = [this](size_t i) {
        const FoundItem &file = all()[i];
        const quint32 owner = m_owners.value(idOf(i));
        return owner
            && contentOf(m_version->withFormerDates(file.item.record, owner)) == contentOf(record(owner));
    };
    QSet<quint32> folders; // in which files have exchanged their names
    std::vector<size_t> files, maybe;
    for (size_t i = 0; i < all().size(); ++i) {
        const FoundItem &file = all()[i];
        const QString name = QString::fromUtf8(file.name());
        if (file.wasRead || file.item.record.isFolder() || !VXMetadataUpdater::canReadFileNamed(name)
            || m_source.database.dbSettingsIgnoreMetadataFileName(name))
            continue;
        const bool isNew = !file.replaced && !isOutside(file.path);
        if (isNew ? (m_moved ? !m_owners.contains(idOf(i)) : !m_version || !file.equal)
                  : m_moved && file.replaced && isAnotherFile(file, idOf(i))) {
            files.push_back(i);
            if (file.replaced)
                folders.insert(file.item.record.parent);
        } else if (m_moved && !isUnchanged(i)) {
            maybe.push_back(i);
        }
    }
    std::erase_if(maybe, [&](size_t i) {
        const FoundItem &file = all()[i];
        const QByteArray suffix = suffixOf(file.name());
        const bool mayBeOther = file.replaced && isValued(file.replaced) && lost.contains(suffix);
        return !missed.contains(suffix) && !mayBeOther
            && !(file.replaced && folders.contains(file.item.record.parent));
    });
    if (maybe.size() <= most)
        files.insert(files.end(), maybe.begin(), maybe.end());
    return files;
}

// Returns false if people have pressed Stop.
bool ItemFollower::readAll(const std::vector<size_t> &files, Progress &progress)
{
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
            FoundItem &file = m_differences.found[files[at]];
            progress.setItemName(QString::fromUtf8(file.name()));
            progress.setDone(at);
            file.thumbnail = VXMetadataUpdater::readNewFile(
                m_source.settings, fileNameText(file.path), file.item, isWanted);
            file.wasRead = true;
        }
    });
    if (!isWanted())
        return false;
    progress.setIndeterminate(true);
    // Other programs may have renamed or moved some of them meanwhile.
    for (const size_t i : files) {
        FoundItem &file = m_differences.found[i];
        file.hasVanished = !file.thumbnail && !feFileExists(fileNameText(file.path));
        m_areMoving |= file.hasVanished;
        if (file.thumbnail || file.hasVanished || isOutside(file.path))
            continue;
        constexpr quint64 page = 4096;
        if (const Result error = checkReading(fileNameText(file.path), page, [&] { return !isWanted(); }))
            m_differences.unread.push_back({file.path, error});
    }
    return isWanted();
}

bool ItemFollower::mustSearchElsewhere(const Progress &progress) const
{
    if (m_folder.id == 0)
        return false;
    // If the folder of an item is gone, too, it may have been renamed, and the new file is just a copy.
    const auto mayBeCopied = [this](quint32 item) {
        const quint32 folder = record(item).parent;
        return isValued(item) && m_heirs.contains(item) && m_missing.contains(folder)
            && !m_heirs.contains(folder);
    };
    const auto mayBeAnother = [this](const FoundItem &file) {
        return file.replaced && (isMissed(file.replaced) || hasNewFile(file));
    };
    return std::ranges::any_of(m_missing, [&](quint32 item) { return isMissed(item) || mayBeCopied(item); })
        || std::ranges::any_of(all(), mayBeAnother) || mayComeFromElsewhere(progress);
}

// Whether the item has another file now. Most programs write a new one when they save. But people may also
// have moved the old one, and this one only has its name.
bool ItemFollower::hasNewFile(const FoundItem &file) const
{
    const ItemRecord &before = record(file.replaced);
    if (!m_valued.contain(before))
        return false;
    const quint32 number = storedFileNumber(file.item.values.value(fileNumberField)),
                  numberBefore = Identity::of(m_catalog.data(), before.id).number;
    return number && numberBefore
        ? number != numberBefore
        : m_version->withFormerDates(file.item.record, before.id).created != before.created;
}

// Whether the place of an item elsewhere is empty, or has another file, and a new file of this folder is like
// it. If people edited a photo before they moved it, it still has its capture date.
bool ItemFollower::mayComeFromElsewhere(const Progress &progress) const
{
    const auto captureDate = [](const QByteArray &details) {
        return ItemDetails::decode(details).number(ItemDetail::CaptureDate);
    };
    QSet<quint64> dates;
    QSet<Content> contents;
    QSet<QByteArray> names; // texts may have nothing else left
    for (size_t i = 0; i < all().size(); ++i) {
        const FoundItem &file = all()[i];
        if (m_owners.contains(idOf(i)) || file.item.record.isFolder())
            continue;
        if (!file.replaced)
            names.insert(file.name());
        dates.insert(captureDate(file.item.values.value(ItemField::Details)));
        if (file.item.record.size() > 0)
            contents.insert(contentOf(m_version->withFormerDates(file.item.record, file.likely)));
    }
    dates.remove(0);
    if (dates.isEmpty() && contents.isEmpty() && names.isEmpty())
        return false;
    std::vector<const ItemRecord *> items;
    memWalkDynArray(m_catalog.data().items, [&](quint64, const void *entry) {
        const auto &item = *static_cast<const ItemRecord *>(entry);
        const auto details = [&] { return fieldOfItem(m_catalog.data(), item.id, ItemField::Details); };
        if (!item.isFolder() && m_valued.contain(item)
            && (contents.contains(contentOf(item)) || names.contains(nameBefore(item.id))
                || dates.contains(captureDate(details().toByteArray())))
            && !wasInside(item.id))
            items.push_back(&item);
        return true;
    });
    std::atomic<size_t> next = 0;
    std::atomic<bool> hasLeft = false;
    runInParallel(std::min<size_t>(items.size(), m_source.threads()), [&](size_t) {
        for (size_t at = next++; at < items.size() && !hasLeft && !progress.isCancelled(); at = next++) {
            if (!m_version->isInItsPlace(*items[at]))
                hasLeft = true;
        }
    });
    return hasLeft;
}

// Whether the updated folder contained the item, or a folder from elsewhere that is in there now.
bool ItemFollower::wasInside(quint32 item) const
{
    const auto isInside = [this](quint32 folder) {
        const FoundItem *now = found(m_heirs.value(folder));
        return folder == m_folder.id || (now && !isOutside(now->path));
    };
    return m_folder.id == 0 || std::ranges::any_of(m_catalog.ancestors(item), isInside);
}
