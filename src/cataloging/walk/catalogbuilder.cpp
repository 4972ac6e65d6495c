/*
 * Gives each entry an ID, lets other threads read its file or folder, and stores the results as
 * items. add() keeps the values that the walk already knows in m_underWay and passes the file to
 * the workers. These call readFile() or readFolder(), and the result goes to commit(), which takes
 * the oldest values from m_underWay, so results must arrive in the order of add(). Archives are
 * only noted meanwhile. finish() waits for the workers, turns the noted items into folders and
 * then adds up the sizes.
 */
#include "cataloging/walk/catalogbuilder.h"

#include "catalog/contents/failedchecks.h"
#include "catalog/entries/labelinfile.h"
#include "catalog/storage/catalogfolders.h"
#include "cataloging/walk/sequences.h"
#include "core/base/log.h"
#include "core/feedback/progress.h"
#include "core/files/fileengine.h"
#include "core/files/temporaryfolder.h"
#include "metadata/client/helperclient.h"
#include "metadata/readers/labelafterreading.h"
#include "metadata/readers/quickupdate.h"

#include <cerrno>

// m_workers is the last member, so it is constructed after everything that its callbacks use, and
// destroyed before it.
CatalogBuilder::CatalogBuilder(const ScanSource &source, Progress &progress, CatalogBuild &build)
    : m_source(source)
    , m_progress(progress)
    , m_build(build)
    , m_wanted(source.settings)
    , m_workers(
          *this, [this](const MediaFile &file, const ReaderResult &found) { commit(file, found); },
          [this](FileReading &reading) {
              return reading.record.isFolder() ? readFolder(reading) : readFile(reading);
          })
{
}

QString CatalogBuilder::catalogedFolder() const
{
    return fileNameText(m_source.path);
}

bool CatalogBuilder::userDidCancel() const
{
    return m_progress.isCancelled();
}

void CatalogBuilder::showFileName(const QString &name)
{
    m_progress.setItemName(name);
}

void CatalogBuilder::showPicture(const QByteArray &jpeg)
{
    m_progress.setPictureData(jpeg);
}

quint32 CatalogBuilder::add(FoundEntry &entry, const FoundFolder &folder, quint32 parent)
{
    entry.record.id = m_nextID++;
    entry.record.parent = parent;
    if (m_build.previous)
        m_formerItems.push_back(entry.formerItem);
    // This shortcut is open only while nothing is under way. If item 7 were still with the
    // readers, storing item 8 now would put it in the place of item 7, as a record is looked up at
    // the position ID - 1.
    if (!entry.isForReaders && !entry.previousItem && entry.values.isEmpty() && m_underWay.empty()) {
        addNameOnly(entry.record, entry.name);
        return entry.record.id;
    }
    ItemValues &known = m_underWay.emplace_back(Known{entry.values, entry.labelledItem}).values;
    known.insert(ItemField::Name, entry.catalogName().toByteArray());
    MediaFile file{
        {}, {}, entry.record, entry.previousItem, entry.wantsIcon, entry.mayBeCopy, entry.formerItem};
    if (entry.isForReaders) {
        file.path = fileNameText(folder.pathOf(entry.name));
        file.name = fileNameText(entry.name.toByteArray());
    }
    if (fileSystemPath(file.path).isNull()) { // also true for names that no reader could open
        // There is nothing to read, but the item still has to wait its turn behind those under
        // way. It brings the findings of the previous version along, if it was there.
        m_workers.add(file,
            entry.previousItem ? storedFindings(*m_build.previous, entry.previousItem) : ReaderResult());
        return entry.record.id;
    }
    m_workers.add(file, m_wanted);
    // The caller needs to know now whether the folder still has contents to walk through, so this
    // waits for the readers, but only for entries that have contents.
    if (entry.contents && m_workers.finish() && m_lastDocument == entry.record.id)
        entry.contents.reset();
    return entry.record.id;
}

// Most files on most volumes have nothing but a name.
void CatalogBuilder::addNameOnly(const ItemRecord &record, QByteArrayView name)
{
    if (!m_error)
        m_error = memAppendItem(m_build.data.items, &record);
    if (!m_error)
        m_error = memAddFlexDataAtEnd(
            m_build.data.fields, record.id, ItemField::Name, quint64(name.size()), name.data());
}

void CatalogBuilder::commit(const MediaFile &file, const ReaderResult &found)
{
    ReaderResult all = found;
    all.values.insert(m_underWay.front().values);
    ItemRecord record = file.record;
    // This needs the front of m_underWay, so it must come before pop_front().
    weighLabel(all, record, file);
    m_underWay.pop_front();
    if (found.isDocument)
        m_lastDocument = file.record.id;
    if (m_takesNoNewBlocks)
        all.thumbnail = all.audioPreview = {};
    if (!m_build.previous && !m_build.blockError && !hasRoomToSave(all))
        m_build.blockError = ENOSPC;
    if (!m_error)
        m_error = commitItem(record, all, m_build);
    if (m_build.blockError)
        blocksHaveNoRoom();
}

void CatalogBuilder::weighLabel(ReaderResult &found, ItemRecord &record, const MediaFile &file) const
{
    if (!found.labelName.isEmpty())
        found.details.setText(LabelInFile::name, found.labelName);
    const quint32 labeledItem = m_underWay.front().labelledItem;
    const bool mayBeRemoved = !found.labelName.isEmpty() && !m_source.settings.onlyFinderLabels;
    // If the entry has no labelled item but the file has a label, the former item is looked at
    // instead. It matters only if its wasRemoved flag is set. Otherwise, the test below returns
    // and the label stays as it was read.
    const quint32 former = !labeledItem && mayBeRemoved ? file.formerItem : labeledItem;
    if (!former)
        return;
    const auto before =
        ItemDetails::decode(fieldOfItem(*m_build.previous, former, ItemField::Details).toByteArray());
    const bool wasRemoved = before.number(ItemDetail::MoreFlags) & LabelInFile::wasRemoved;
    if (!labeledItem && !wasRemoved)
        return;
    found.label = labelAfterReading(found, before, labelOf(record));
    if (!found.label)
        record.flags &= ~ItemFlag::Label;
    // The flag has to be carried over into each new version. Without it, the next update would
    // leave at the test above and accept the file's label again.
    if (wasRemoved)
        found.details.setNumber(
            ItemDetail::MoreFlags, found.details.number(ItemDetail::MoreFlags) | LabelInFile::wasRemoved);
}

// A new catalog is written while its thumbnails are still in a temporary file on the same disk. If thumbnails
// fill up the disk, there is no room left to save the items.
bool CatalogBuilder::hasRoomToSave(const ReaderResult &found)
{
    constexpr quint64 bytesBetweenLooks = 4 << 20;
    const quint64 blocks = m_build.blocks->dbBlockStoreGetZoneSize() + quint64(found.thumbnail.size())
        + quint64(found.audioPreview.size());
    // The first thumbnail leads to a look, as m_nextLookAtRoom starts at 0. After a look at 10
    // MiB, the next one comes at 14 MiB. The 8 MiB added to the demand below leave space for what
    // arrives in between.
    if (blocks < m_nextLookAtRoom || (found.thumbnail.isEmpty() && found.audioPreview.isEmpty()))
        return true;
    m_nextLookAtRoom = blocks + bytesBetweenLooks;
    const quint64 items = count() * sizeof(ItemRecord) + memGetFlexCount(m_build.data.fields);
    const QString folder = lsGetCatFolderPath(m_source.settings.targetFolderID);
    // If someone has removed the folder, the catalog will be stored somewhere else.
    return !feFileExists(folder) || hasRoomFor(blocks + items + 2 * bytesBetweenLooks, folder);
}

// If there's no room for new thumbnails and metadata, the catalog must still keep the ones it has.
void CatalogBuilder::blocksHaveNoRoom()
{
    // The update goes on without new thumbnails and previews, which commit() now drops. The error
    // is cleared because commit() would otherwise end up here again for each item.
    if (m_build.previous && m_build.blockError == Result::OutOfMemory) { // the limit of the older format
        m_takesNoNewBlocks = true;
        m_build.blockError = 0;
        return;
    }
    // In an update, m_error then keeps further items from being stored. A new catalog goes on, but
    // its readers no longer read media.
    m_wanted.stopReadingMedia();
    if (m_build.previous && !m_error)
        m_error = m_build.blockError;
}

ReaderAnswer CatalogBuilder::readFile(FileReading &reading)
{
    if (!m_source.database.dbSettingsIgnoreMetadataFileName(reading.name)
        && caHandleMetaInfo(reading) == ReaderAnswer::Cancelled)
        return ReaderAnswer::Cancelled;
    const bool isUnchanged = reading.previousItem && !reading.mayBeCopy;
    if (isUnchanged && reading.record.flags & ItemFlag::Label)
        reading.result.label = 0; // the file has no new label, so people's choice stays
    // The old failure is copied before the file check, which removes it again if the file can be
    // read now.
    if (isUnchanged)
        keepFailedCheck(reading);
    if (m_source.settings.fileCheck && reading.record.type != sequenceCode)
        addFileCheck(reading);
    // This comes last because keepAsItWas() can replace the whole result, including what the file
    // check has just added.
    if (reading.result.details.view(mustBeReadAgain) == diskHasFailed)
        keepAsItWas(reading);
    // If reading was interrupted, the file must not count as unchanged in later updates.
    return userDidCancel() ? ReaderAnswer::Cancelled : ReaderAnswer::Taken;
}

// A damaged file can have the same size and date as before.
void CatalogBuilder::keepFailedCheck(FileReading &reading) const
{
    const auto before = ItemDetails::decode(
        fieldOfItem(*m_build.previous, reading.previousItem, ItemField::Details).toByteArray());
    reading.result.details.setData(failedFileCheck, before.view(failedFileCheck));
}

void CatalogBuilder::addFileCheck(FileReading &reading)
{
    constexpr quint64 largestQuickFile = 100'000;
    QByteArray digest;
    // An unchanged file keeps its old checksum and isn't checked again. If it has none, perhaps
    // because the last check failed, it is checked now.
    if (reading.previousItem && !reading.mayBeCopy)
        digest = itemValues(m_build.previous->fields, reading.previousItem).value(ItemField::Checksum);
    if (digest.isEmpty()) {
        if (reading.record.size() > largestQuickFile)
            showFileName(reading.name);
        if (m_source.settings.logFileCheckPaths)
            debugLogCFString(reading.path, "FileCheck for:", 0);
        if (crashGuardGetFileCheck(reading.helper, reading.path, &digest) != 0) {
            digest.clear();
            lookForDiskError(reading, true);
        } else {
            reading.result.details.remove(failedFileCheck);
        }
        showFileName({});
    }
    reading.result.add(ItemField::Checksum, digest);
}

void CatalogBuilder::keepAsItWas(FileReading &reading)
{
    reading.result.details.remove(mustBeReadAgain);
    if (const ItemRecord *before =
            m_build.previous ? m_build.previous->record(reading.formerItem) : nullptr) {
        // Dates and size go back together with the old findings, so that the record describes the
        // same state of the file as they do.
        reading.result = storedFindings(*m_build.previous, before->id);
        reading.record.created = before->created;
        reading.record.modified = before->modified;
        reading.record.setSize(before->size());
    }
    if (!reading.previousItem)
        reading.result.details.setData(mustBeReadAgain, findingsAreOld);
    const std::lock_guard lock(m_unreadMutex);
    m_unread << reading.path;
}

ReaderAnswer CatalogBuilder::readFolder(FileReading &reading)
{
    const catSettingsBlock &settings = m_source.settings;
    const bool isTaken = readBundle(reading) == ReaderAnswer::Taken;
    const bool isClosed =
        isTaken || (reading.record.flags & ItemFlag::Package && settings.ignorePackageContents);
    // sumUpFolders() finds no items inside a closed folder that it could add up, so the size must
    // be measured here.
    if (isClosed && settings.bundleSizes && reading.record.size() == 0) { // not measured yet
        m_progress.setItemName(reading.name, Progress::Shown::AtOnce);
        reading.record.setSize(feGetFolderSize(reading.path, true));
        showFileName({});
    }
    return userDidCancel() ? ReaderAnswer::Cancelled : ReaderAnswer::Taken;
}

// IDs count from 1 without gaps, and children come after their parents.
static quint64 sumUpFolders(dynArray &items)
{
    // The first pass gives each item's own size to its parent, and the second, from last to first,
    // passes the sums of folders upwards. If folder 1 contains folder 2 and file 4 with 5 bytes,
    // and folder 2 contains file 3 with 10 bytes, the first pass leaves 5 for folder 1 and 10 for
    // folder 2. The second adds these 10 to folder 1, which gets 15. Going backwards, a folder's
    // sum is complete before its parent needs it.
    struct Sum {
        ItemRecord record;
        quint64 size = 0;
        quint32 children = 0;
    };
    std::vector<Sum> folders(1); // the first is the top folder
    const auto sumOf = [&](quint32 id) {
        return size_t(std::partition_point(folders.begin(), folders.end(), [=](const Sum &sum) {
            return sum.record.id < id;
        }) - folders.begin());
    };
    // An index stays valid when push_back() moves the elements. It is searched for again only when
    // the parent changes. The search needs folders sorted by ID, which they are because items come
    // in that order.
    size_t parent = 0;
    memWalkDynArray(items, [&](quint64, const void *item) {
        const auto &record = *static_cast<const ItemRecord *>(item);
        if (folders[parent].record.id != record.parent)
            parent = sumOf(record.parent);
        folders[parent].size += record.size();
        folders[parent].children += 1;
        if (record.isFolder())
            folders.push_back({record});
        return true;
    });
    for (Sum *folder = &folders.back(); folder != folders.data(); --folder) {
        if (folder->record.flags & ItemFlag::ArchiveFile) // it has the size of its file
            folder->size = 0;
        folders[sumOf(folder->record.parent)].size += folder->size;
        folder->record.setSize(folder->record.size() + folder->size);
        if (!(folder->record.flags & ItemFlag::Archive)) // archives count their items differently
            folder->record.type = folder->children;
        memSetItem(items, folder->record.id - 1, &folder->record);
    }
    return folders.front().size;
}

void CatalogBuilder::applyMark(const ArchiveMark &mark)
{
    if (mark.item > m_build.data.count()) // readers still had the file when people canceled
        return;
    ItemRecord record = *m_build.data.recordAt(mark.item - 1);
    record.flags &= ~ItemFlag::Package;
    record.flags |= ItemFlag::Folder | ItemFlag::Archive | ItemFlag::ArchiveFile | mark.kind;
    record.type = mark.count;
    // If blocks ran out of room at some point, each disk image marked here counts as stale,
    // because the thumbnails of its files may be missing.
    const bool mayLackThumbnails = m_build.blockError && mark.kind == quint32(ArchiveKind::DiskImage);
    record.creator = mark.isStale || mayLackThumbnails ? membersAreStale : 0;
    if (!mark.comment.isEmpty() && !m_error) {
        record.flags |= ItemFlag::HasComment;
        m_error = memChangeFlexData(m_build.data.fields, mark.item, ItemField::Comment,
            quint64(mark.comment.size()), mark.comment.constData());
    }
    memSetItem(m_build.data.items, mark.item - 1, &record);
}

void CatalogBuilder::applyMarks()
{
    // The list is emptied at the same time, so finish() doesn't apply marks again that an earlier
    // call has already applied.
    for (const ArchiveMark &mark : std::exchange(m_archives, {}))
        applyMark(mark);
}

quint64 CatalogBuilder::finish()
{
    m_workers.finish();
    m_unread.sort();
    // This must come before the sums. A marked file becomes a folder only here, and sumUpFolders()
    // must find a folder for the parent of each member.
    applyMarks();
    return sumUpFolders(m_build.data.items);
}
