#include "cataloging/update/previousversion.h"

#include "catalog/contents/readagain.h"
#include "cataloging/update/archivekinds.h"
#include "cataloging/update/previoussiblings.h"
#include "cataloging/update/scansource.h"
#include "core/files/fileengine.h"
#include "metadata/readers/quickupdate.h"
#include "metadata/readers/readers.h"
#include "metadata/readers/readertable.h"
#include "platform/volumes/volumes.h"

#include <algorithm>
#include <cerrno>

static bool isOnDisk(const QString &volumePath)
{
    const std::optional<platform::Volume> volume = platform::volumeOf(volumePath);
    return volume && volume->device.startsWith("/dev/");
}

PreviousVersion::PreviousVersion(
    const CatalogContents &contents, const ScanSource &source, const QSet<quint32> &inAlbums)
    : m_source(source)
    , m_updated(contents.block.mCatalogUpdated)
    , m_items(contents)
    , m_valued(m_items.data(), inAlbums)
    , m_shifts(m_items, source.path, source.minutes)
    , m_annotations(m_items, source.settings)
    , m_archives(m_items, m_annotations, source.settings)
    , m_places(source, m_items, m_shifts, m_annotations)
    , m_leftSidecars(source, m_items, m_shifts, m_places)
    , m_lastUpdate(unixTimeFromCivil(convMacDateTimeToCFDateRef(m_updated).addSecs(60 * m_shifts.smallest())))
    , m_haveFolderDates(datesItsFolders(source.settings.volumePath))
    , m_isOnDisk(isOnDisk(source.settings.volumePath))
    , m_isOnOtherDisk(m_isOnDisk && contents.block.mSizeOfVolume
          && contents.block.mSizeOfVolume != source.settings.volumeInfo.totalCapacity)
{
}

void PreviousVersion::findFoldersElsewhere(const FoundFolder &folder, platform::FolderListing &listing) const
{
    using platform::FolderEntry;
    std::optional<QSet<QByteArray>> folders; // that had contents
    for (FolderEntry &entry : listing.entries) {
        if (entry.kind != FolderEntry::Link || !folder.previous || folder.listed)
            continue;
        if (!folders) {
            folders.emplace();
            for (const quint32 id : m_items.children(*folder.previous)) {
                const ItemRecord &item = *data().record(id);
                if (!item.isOneFile() && !m_items.children(id).empty())
                    folders->insert(m_items.nameKey(item));
            }
        }
        if (!folders->contains(keyOfDiskName(entry.name))
            || !m_source.isLinkToOtherPlace(folder.pathOf(entry.name)))
            continue;
        entry.kind = FolderEntry::Folder;
        entry.isMountPoint = true;
    }
}

void PreviousVersion::recognise(
    FoundFolder &folder, const platform::FolderListing &listing, const std::atomic<bool> &stop) const
{
    const Sidecars sidecars = sidecarsIn(listing);
    PreviousSiblings siblings(m_items, m_shifts, folder.previous);
    std::vector<FoundEntry *> newcomers, unchanged;
    FormerPlaces::Records gone; // files whose old content isn't here
    QHash<const FoundEntry *, const ItemRecord *> numbered;
    for (const FoundEntry &entry : folder.entries) {
        if (const ItemRecord *moved = m_places.ofNumbered(entry, folder)) {
            siblings.leaveOut(*moved);
            numbered.insert(&entry, moved);
        }
    }
    for (FoundEntry &entry : folder.entries) {
        const ItemRecord *moved = numbered.value(&entry);
        if (moved && moved->isOneFile()) {
            keepRenamed(*moved, entry);
            continue;
        }
        const ItemRecord *before = moved ? moved : siblings.take(entry);
        if (!before) {
            entry.isNewHere = true;
            newcomers.push_back(&entry);
            continue;
        }
        keepSibling(*before, entry, folder, sidecars);
        if (entry.isDoubtful)
            gone.push_back(before);
        else if (entry.isPlainFile)
            unchanged.push_back(&entry);
    }
    Missed missed{siblings.missed(true), siblings.missed(false), {numbered.begin(), numbered.end()}};
    const auto lacks = [&](const ItemRecord *item) {
        return !isKnownToBeMissing(data(), *item) && isOlder(listing.changed, *item);
    };
    // An empty folder keeps its items, so they can be missing since an earlier update.
    folder.isOlder = !folder.listed && !folder.entries.empty()
        && (isOlder(listing.changed, folder.previous.value_or(0)) || std::ranges::any_of(missed.files, lacks)
            || std::ranges::any_of(missed.folders, lacks));
    std::ranges::sort(missed.files, {}, &ItemRecord::size);
    std::ranges::copy(missed.files, std::back_inserter(gone));
    const bool mayBeOtherFolder =
        gone.size() > unchanged.size() || (unchanged.empty() && !missed.folders.empty());
    folder.hasOtherFiles = mayBeOtherFolder && !folder.listed && !folder.entries.empty();
    for (FoundEntry *entry : mayBeOtherFolder ? unchanged : maybeRenamed(unchanged, gone, folder))
        readIfAmbiguous(*entry);
    for (FoundEntry *entry : newcomers) {
        if (stop)
            return;
        const bool isKnown = folder.listed && keepCutName(*entry, folder, missed, sidecars);
        if (isKnown || keepMoved(*entry, folder, missed, sidecars, stop) || entry->record.isFolder())
            continue;
        if (const ItemRecord *before = renamedFile(*entry, missed))
            keepRenamed(*before, *entry);
    }
    for (FoundEntry &entry : folder.entries) {
        m_annotations.keepOwnTexts(entry, folder);
        entry.hasSidecar = (entry.isNewHere || entry.isDoubtful) && !sidecars.isEmpty()
            && std::ranges::any_of(
                sidecarNamesOf(entry), [&](const QByteArray &key) { return sidecars.contains(key); });
    }
}

// Leaves the files that seem unchanged, but may have got the name of another one with the same size and date.
// exFAT doesn't store when a file was renamed. But if such files were renumbered, one of them was in a place
// where its content is gone.
std::vector<FoundEntry *> PreviousVersion::maybeRenamed(
    std::vector<FoundEntry *> files, const FormerPlaces::Records &gone, const FoundFolder &folder) const
{
    QSet<std::pair<quint64, TMTime>> sizesAndDates;
    for (const ItemRecord *item : gone)
        sizesAndDates.insert({item->size(), item->modified});
    std::erase_if(files, [&](const FoundEntry *file) {
        const bool isLikeOneOfThem = !gone.empty()
            && std::ranges::any_of(m_shifts.earlierReadings(file->record.modified), [&](TMTime date) {
                   return sizesAndDates.contains({file->record.size(), date});
               });
        return std::max(file->touched, folder.renamed) < m_lastUpdate && !isLikeOneOfThem;
    });
    return files;
}

PreviousVersion::Sidecars PreviousVersion::sidecarsIn(const platform::FolderListing &listing)
{
    Sidecars sidecars;
    for (const platform::FolderEntry &entry : listing.entries) {
        if (entry.kind == platform::FolderEntry::File && isSidecarName(entry.name))
            sidecars.insert(sidecarKey(keyOfDiskName(entry.name)), &entry);
    }
    return sidecars;
}

void PreviousVersion::keepSibling(
    const ItemRecord &before, FoundEntry &entry, const FoundFolder &folder, const Sidecars &sidecars) const
{
    entry.isDoubtful = !folder.listed && hasOtherContent(before, entry);
    const bool isOnOtherDisk = entry.isOnOtherDisk && !before.isOneFile();
    if (entry.isOutOfReach || (isOnOtherDisk && !m_items.children(before.id).empty()))
        keepAsItWas(before, entry, folder);
    else
        takeOver(before, entry, folder, sidecars);
    if (entry.isDoubtful && entry.previousArchive) {
        if (const ItemRecord *renamed = m_places.ofRenamedAndMovedFile(entry)) // took the name of another one
            m_archives.recognise(*renamed, entry, false);
    }
}

// A file is read again if it got a new name, because the name can determine its format.
bool PreviousVersion::keepCutName(
    FoundEntry &entry, const FoundFolder &folder, const Missed &missed, const Sidecars &sidecars) const
{
    const bool isFolder = entry.record.isFolder();
    const ItemRecord *before = m_places.withCutName(entry, isFolder ? missed.folders : missed.files);
    if (before && isFolder)
        takeOver(*before, entry, folder, sidecars);
    else if (before)
        m_annotations.keep(*before, entry);
    return before;
}

bool PreviousVersion::keepMoved(FoundEntry &entry, const FoundFolder &folder, const Missed &missed,
    const Sidecars &sidecars, const std::atomic<bool> &stop) const
{
    const bool isFolder = entry.record.isFolder();
    const ItemRecord *before =
        isFolder ? m_places.ofFolder(entry, folder, missed.folders, stop) : m_places.ofMovedFile(entry);
    if (!before || missed.renamed.contains(before))
        return false;
    takeOver(*before, entry, folder, sidecars);
    if (!isFolder)
        readIfAmbiguous(entry);
    return true;
}

const ItemRecord *PreviousVersion::renamedFile(const FoundEntry &file, const Missed &missed) const
{
    const ItemRecord *before = m_places.ofRenamedFile(file, missed.files);
    if (!before)
        before = m_places.ofRenamedAndMovedFile(file);
    return missed.renamed.contains(before) ? nullptr : before;
}

void PreviousVersion::keepRenamed(const ItemRecord &before, FoundEntry &file) const
{
    m_annotations.keep(before, file);
    if (before.flags & ItemFlag::ArchiveFile)
        m_archives.recognise(before, file, false);
    file.isDoubtful = true; // it may be the backup that a program left when it edited the file
}

void PreviousVersion::recall(FoundFolder &folder) const
{
    const quint32 previous = folder.previous.value_or(0);
    if (previous == 0) // an update needs the top folder itself
        return;
    // The folder was there a moment ago. If it was renamed, the next update will notice, and keep its labels
    // and comments.
    if (folder.error == ENOENT && !m_annotations.isAnnotated(previous) && !m_annotations.areIn(previous))
        return;
    folder.isOutOfReach = true;
    for (const quint32 id : m_items.children(previous)) {
        const ItemRecord &before = *data().record(id);
        FoundEntry &entry = folder.entries.emplace_back();
        entry.name = m_items.diskName(before);
        keepAsItWas(before, entry, folder);
    }
}

// Then it was edited, or it's another file that took the name. What people wrote is kept for now, and
// Annotations::settle() decides.
bool PreviousVersion::hasOtherContent(const ItemRecord &before, const FoundEntry &entry) const
{
    return entry.isPlainFile && before.isOneFile()
        && (before.size() != entry.record.size()
            || !m_shifts.isSameMoment(before.modified, entry.record.modified));
}

// Photos of a burst can have the same size and date, and so can songs. If one of them was renamed, only its
// content tells which one it is. Their creation dates don't matter, because files that were restored from a
// backup have new ones.
void PreviousVersion::readIfAmbiguous(FoundEntry &file) const
{
    std::vector<const ItemRecord *> alike;
    for (const TMTime date : m_shifts.earlierReadings(file.record.modified))
        std::ranges::copy(
            m_items.files(PreviousItems::anyName, file.record.size(), date), std::back_inserter(alike));
    const auto contentOf = [this](const ItemRecord *item) {
        const QByteArray details = fieldOfItem(data(), item->id, ItemField::Details).toByteArray();
        return std::pair(findBlock(data(), item->id, BlockType::Thumbnail).length,
            ItemDetails::decode(details).number(contentChecksum));
    };
    if (std::ranges::all_of(
            alike, [&](const ItemRecord *item) { return contentOf(item) == contentOf(alike.front()); }))
        return;
    file.previousItem = 0;
    file.isDoubtful = true;
}

void PreviousVersion::takeOver(
    const ItemRecord &before, FoundEntry &entry, const FoundFolder &folder, const Sidecars &sidecars) const
{
    if (entry.contents)
        entry.contents->previous = before.id;
    const bool isAlias = entry.record.flags & ItemFlag::Alias;
    const bool isSame =
        !isAlias && m_shifts.isUnchanged(before, entry.record) && hasSameSize(before, entry, folder);
    const bool mayBeCopy = !isSame && !isAlias && !before.isFolder() && !entry.record.isFolder()
        && before.size() == entry.record.size()
        && m_shifts.isSameMoment(before.modified, entry.record.modified);
    if (isSame || mayBeCopy)
        keepFindings(before, entry, sidecars);
    entry.mayBeCopy = mayBeCopy && entry.previousItem;
    if (before.flags & ItemFlag::ArchiveFile && !isAlias && !m_items.children(before.id).empty())
        m_archives.recognise(before, entry, isSame);
    if (entry.contents && entry.isForReaders && becomesOneFile(entry.name, entry.record, m_source.settings)
        && m_annotations.areIn(before.id))
        entry.isForReaders = false;
    m_annotations.keep(before, entry);
}

// Catalogs store no seconds, so a song can have the same date although somebody corrected its tags after the
// last update. Its size may be the same too, because programs leave room for new tags. Reading other files
// again would remove what people wrote about them while the disk was away.
bool PreviousVersion::mayHaveNewTags(const ItemRecord &before, const ItemRecord &now) const
{
    if (now.modified != m_source.minutes(m_lastUpdate))
        return false;
    const std::optional<tmMediaInfo> media = miGetCatItemMediaInfo(data(), before.id);
    return media && miIsAudioMediaInfo(*media) && fieldOfItem(data(), before.id, ItemField::Iptc).isEmpty();
}

// The readers decide which values to keep, even for files that no reader supports.
void PreviousVersion::keepFindings(
    const ItemRecord &before, FoundEntry &entry, const Sidecars &sidecars) const
{
    if ((entry.isForReaders || hasStoredFindings(data(), before)) && !mayHaveNewTags(before, entry.record)
        && hasSameSidecars(entry, sidecars, before.parent)) {
        entry.previousItem = before.id;
        entry.isForReaders = true;
    }
    if (!(before.flags & ItemFlag::HasVersion))
        return;
    entry.record.flags |= ItemFlag::HasVersion;
    for (const quint32 field : {ItemField::Version, ItemField::SecondVersion}) {
        if (const QByteArray version = m_items.text(before.id, field); !version.isEmpty())
            entry.values.insert(field, version);
    }
}

QByteArrayList PreviousVersion::sidecarNamesOf(const FoundEntry &file) const
{
    const QByteArray name = sidecarKey(file.name.toByteArray().replace(':', '/'));
    return sidecarNames(name, file.record, m_source.settings);
}

bool PreviousVersion::hasSameSidecars(const FoundEntry &file, const Sidecars &now, quint32 folderBefore) const
{
    if ((now.isEmpty() && !m_items.hasSidecars(folderBefore)) || isSidecarName(file.name))
        return true;
    return std::ranges::all_of(sidecarNamesOf(file), [&](const QByteArray &key) {
        const ItemRecord *before = m_items.sidecar(folderBefore, key);
        const platform::FolderEntry *sidecar = now.value(key);
        if (!before || !sidecar)
            return !before && !sidecar;
        const QByteArray details = fieldOfItem(data(), before->id, ItemField::Details).toByteArray();
        return !ItemDetails::decode(details).has(mustBeReadAgain)
            && m_shifts.isSameMoment(before->modified, m_source.minutes(sidecar->modified))
            && (before->size() == sidecar->size
                || m_source.settings.typeCreator); // which adds the size of the resource fork
    });
}

// A change deep inside a package doesn't change the date of its top folder, so sizes are compared.
bool PreviousVersion::hasSameSize(
    const ItemRecord &before, const FoundEntry &entry, const FoundFolder &folder) const
{
    if (!entry.record.isFolder() || !before.isOneFile())
        return true;
    if (entry.archiveKind != ArchiveKind::None) // its size is already known
        return before.size() == entry.record.size();
    const QString path = fileNameText(folder.pathOf(entry.name));
    const bool countsAll = folder.listed || !packageSizeIsOfTopFiles(path);
    return before.size() == (countsAll ? folder.sizeOfSubfolder(entry.name) : feGetFolderSize(path, false));
}

bool becomesOneFile(QByteArrayView folderName, const ItemRecord &folder, const ReaderSettings &wanted)
{
    return std::ranges::any_of(readersOfFile(fileNameText(folderName.toByteArray()), folder, wanted),
        [&](const MediaReader *reader) {
            return reader->of == MediaReader::Of::Folders && reader->takesFile
                && isSwitchedOn(reader->step, wanted);
        });
}

void PreviousVersion::keepAsItWas(
    const ItemRecord &before, FoundEntry &entry, const FoundFolder &folder) const
{
    const QByteArrayView name = entry.name;
    const bool isOnOtherDisk = entry.isOnOtherDisk;
    entry = m_items.asItWas(before);
    entry.isOnOtherDisk = isOnOtherDisk;
    entry.values.insert(ItemField::Name, m_items.text(before.id, ItemField::Name));
    entry.name = name;
    if (!before.isFolder() || m_items.children(before.id).empty())
        return;
    entry.contents = folder.subfolder(entry.name);
    entry.contents->previous = before.id;
    entry.contents->isOutOfReach = true;
}

ItemRecord PreviousVersion::withFormerDates(ItemRecord now, quint32 likely) const
{
    const ItemRecord before = likely ? *data().record(likely) : ItemRecord();
    const auto former = [this](TMTime date, TMTime known) {
        return known && m_shifts.isSameMoment(known, date) ? known
            : date                                         ? date - TMTime(m_shifts.smallest())
                                                           : 0;
    };
    now.created = former(now.created, before.created);
    now.modified = former(now.modified, before.modified);
    return now;
}

bool PreviousVersion::isEarlier(qint64 changed, TMTime date) const
{
    constexpr qint64 nanoseconds = 1'000'000'000;
    return std::ranges::max(m_shifts.earlierReadings(m_source.minutes(changed / nanoseconds))) < date;
}

bool PreviousVersion::isOlder(qint64 changed, quint32 folder) const
{
    const ItemRecord *before = data().record(folder);
    return m_isOnOtherDisk || (before && changed > 0 && isEarlier(changed, before->modified));
}

bool PreviousVersion::isOlder(qint64 changed, const ItemRecord &missing) const
{
    // The exFAT driver for FUSE, which doesn't know creation dates either, leaves a folder its date when
    // something is moved out of it.
    if (!m_haveFolderDates && !(m_isOnDisk && missing.created))
        return false;
    // FAT and exFAT don't store a date for the top folder, so the system makes one up.
    const bool hasDate = m_haveFolderDates || missing.parent || !m_source.settings.sourceIsVolumeRoot;
    return !hasDate || isEarlier(changed, std::max(convMacTime2TamblorTime(m_updated), missing.created));
}

void PreviousVersion::findMoved(quint32 folder, MovedItems &moved, std::vector<bool> &found) const
{
    found.resize(std::max<size_t>(found.size(), data().nextItemID()));
    for (const quint32 item : m_items.allBelow(folder))
        found[item] = found[item] || moved.find(item);
}

bool PreviousVersion::misses(const ValuedItems &items, quint32 folder, const std::vector<bool> &found) const
{
    return std::ranges::any_of(m_items.allBelow(folder),
        [&](quint32 id) { return items.contain(*data().record(id)) && !(id < found.size() && found[id]); });
}
