#include "cataloging/update/previousversion.h"

#include "cataloging/update/archivekinds.h"
#include "cataloging/update/jolietname.h"
#include "cataloging/update/scansource.h"
#include "core/base/ascii.h"
#include "core/files/fileengine.h"
#include "metadata/client/helperprotocol.h"
#include "metadata/readers/labelafterreading.h"
#include "metadata/readers/quickupdate.h"
#include "metadata/readers/readers.h"
#include "metadata/readers/readertable.h"
#include "platform/attributes.h"

#include <algorithm>
#include <cerrno>
#include <map>

// The old items of one folder. Usually they are all found again, in the same order.
class PreviousVersion::Siblings {
public:
    Siblings(const PreviousVersion &version, std::optional<quint32> folder)
        : m_version(version)
    {
        for (const quint32 id : folder ? version.m_items.children(*folder) : std::span<const quint32>())
            m_children.push_back({version.data().record(id)});
    }

    const ItemRecord *take(const FoundEntry &entry)
    {
        const qsizetype found = m_next < qsizetype(m_children.size()) && likeness(m_next, entry) == perfect
            ? m_next
            : search(entry);
        if (found < 0)
            return nullptr;
        m_next = found + 1;
        m_children[size_t(found)].isTaken = true;
        return m_children[size_t(found)].item;
    }

    Records missed(bool folders) const
    {
        Records missed;
        for (const Child &child : m_children) {
            if (!child.isTaken && child.item->isFolder() == folders)
                missed.push_back(child.item);
        }
        return missed;
    }

private:
    struct Child {
        const ItemRecord *item;
        bool isTaken = false;
    };
    static constexpr int perfect = 7;

    // Names that differ on disk can have the same key: two spellings, or bytes that aren't UTF-8.
    int likeness(qsizetype index, const FoundEntry &entry) const
    {
        const Child &child = m_children[size_t(index)];
        return 4 * (m_version.m_items.diskName(*child.item) == entry.catalogName())
            + 2 * m_version.isUnchanged(*child.item, entry.record) + !child.isTaken;
    }

    qsizetype search(const FoundEntry &entry)
    {
        for (size_t index = size_t(m_byKey.size()); index < m_children.size(); ++index)
            m_byKey.insert(m_version.m_items.nameKey(*m_children[index].item), qsizetype(index));
        qsizetype best = -1;
        for (const qsizetype index : m_byKey.values(nameKey(entry.catalogName()))) { // in reverse order
            if (best < 0 || likeness(index, entry) >= likeness(best, entry))
                best = index;
        }
        return best;
    }

    const PreviousVersion &m_version;
    std::vector<Child> m_children;
    qsizetype m_next = 0;
    QMultiHash<QByteArray, qsizetype> m_byKey;
};

PreviousVersion::PreviousVersion(const CatalogContents &contents, const ScanSource &source)
    : m_source(source)
    , m_items(contents)
    , m_shifts(m_items, source.path, source.minutes)
    , m_lastUpdate(unixTimeFromCivil(
          convMacDateTimeToCFDateRef(contents.block.mCatalogUpdated).addSecs(60 * m_shifts.smallest())))
{
}

static constexpr size_t mostLooks = 32; // limits the disk accesses and possible items for one entry

void PreviousVersion::recognise(
    FoundFolder &folder, const platform::FolderListing &listing, const std::atomic<bool> &stop) const
{
    Sidecars sidecars;
    for (const platform::FolderEntry &entry : listing.entries) {
        if (entry.kind == platform::FolderEntry::File && isSidecarName(entry.name))
            sidecars.insert(sidecarKey(keyOfDiskName(entry.name)), &entry);
    }
    Siblings siblings(*this, folder.previous);
    std::vector<FoundEntry *> newcomers, unchanged;
    size_t others = 0; // files whose old content isn't here
    for (FoundEntry &entry : folder.entries) {
        const ItemRecord *before = siblings.take(entry);
        if (!before) {
            newcomers.push_back(&entry);
            continue;
        }
        entry.isDoubtful = !folder.listed && hasOtherContent(*before, entry);
        others += entry.isDoubtful;
        if (entry.isPlainFile && !entry.isDoubtful)
            unchanged.push_back(&entry);
        if (entry.isOutOfReach)
            keepAsItWas(*before, entry, folder);
        else
            takeOver(*before, entry, folder, sidecars);
        if (entry.isDoubtful && entry.previousArchive) {
            if (const ItemRecord *renamed = renamedAndMovedFile(entry)) // took the name of another archive
                knowArchiveAgain(*renamed, entry, false);
        }
    }
    const Records missedFolders = siblings.missed(true);
    Records missedFiles = siblings.missed(false);
    std::ranges::sort(missedFiles, {}, &ItemRecord::size);
    others += missedFiles.size();
    const bool mayBeOtherFolder = others > unchanged.size() || (unchanged.empty() && !missedFolders.empty());
    folder.hasOtherFiles = mayBeOtherFolder && !folder.listed && !folder.entries.empty();
    for (FoundEntry *entry : unchanged) {
        if ((mayBeOtherFolder || std::max(entry->touched, folder.renamed) >= m_lastUpdate)
            && mayBeOtherPhoto(entry->record))
            readAgain(*entry);
    }
    for (FoundEntry *entry : newcomers) {
        if (stop)
            return;
        const bool isFolder = entry->record.isFolder();
        const ItemRecord *const cut =
            folder.listed ? withCutName(*entry, isFolder ? missedFolders : missedFiles) : nullptr;
        if (cut) {
            isFolder ? takeOver(*cut, *entry, folder, sidecars) : keepAnnotations(*cut, *entry);
            continue;
        }
        const ItemRecord *before = isFolder ? movedPackage(*entry) : movedFile(*entry);
        if (!before && isFolder)
            before = movedFolder(*entry, folder, missedFolders, stop);
        if (before) {
            takeOver(*before, *entry, folder, sidecars);
            if (!isFolder && mayBeOtherPhoto(entry->record))
                readAgain(*entry);
            continue;
        }
        const ItemRecord *renamed = isFolder ? nullptr : renamedFile(*entry, missedFiles);
        if (!renamed && !isFolder)
            renamed = renamedAndMovedFile(*entry);
        if (renamed) {
            keepAnnotations(*renamed, *entry);
            if (renamed->flags & ItemFlag::ArchiveFile)
                knowArchiveAgain(*renamed, *entry, false);
            entry->isDoubtful = true; // it may be the backup that a program left when it edited the file
        }
    }
}

// Finds the only missing item in this folder with the same size and dates; `missed` is sorted by size. The
// file is read again, because its name can determine its format.
const ItemRecord *PreviousVersion::renamedFile(const FoundEntry &file, const Records &missed) const
{
    const ItemRecord &now = file.record;
    const auto ofItsSize = std::ranges::equal_range(missed, now.size(), {}, &ItemRecord::size);
    if (now.created == 0 || now.size() == 0 || ofItsSize.size() > mostLooks)
        return nullptr;
    const auto isSame = [&](const ItemRecord *before) {
        return before->created && isUnchanged(*before, now);
    };
    const auto found = std::ranges::find_if(ofItsSize, isSame);
    return std::ranges::count_if(ofItsSize, isSame) == 1 ? *found : nullptr;
}

// Finds the only file with the same size and dates, in any folder, that has left its place.
const ItemRecord *PreviousVersion::renamedAndMovedFile(const FoundEntry &file) const
{
    if (file.record.created == 0 || file.record.size() == 0)
        return nullptr;
    Records alike = equals(PreviousItems::anyName, file.record);
    if (alike.size() > mostLooks || std::ranges::none_of(alike, [this](const ItemRecord *item) {
            return isAnnotated(item->id) || holdsAnnotations(item->id);
        }))
        return nullptr;
    std::erase_if(alike, [this](const ItemRecord *item) { return absenceOf(*item) == Absence::None; });
    return alike.size() == 1 ? alike.front() : nullptr;
}

// Finds an item in a disk image that an earlier version stored with a shortened name. The file is read again,
// because only the full name determines its format.
const ItemRecord *PreviousVersion::withCutName(const FoundEntry &entry, const Records &missed) const
{
    const ItemRecord &now = entry.record;
    const QByteArray name = jolietName(entry.catalogName());
    if (name == entry.catalogName())
        return nullptr;
    const auto found = std::ranges::find_if(missed, [&](const ItemRecord *before) {
        return m_items.diskName(*before) == name && m_shifts.isSameMoment(before->modified, now.modified)
            && (now.isFolder() || before->size() == now.size());
    });
    return found == missed.end() ? nullptr : *found;
}

void PreviousVersion::recall(FoundFolder &folder) const
{
    const quint32 previous = folder.previous.value_or(0);
    if (previous == 0) // an update needs the top folder itself
        return;
    // The folder was there a moment ago. If it was renamed, the next update will notice, and keep its labels
    // and comments.
    if (folder.error == ENOENT && !isAnnotated(previous) && !holdsAnnotations(previous))
        return;
    folder.isOutOfReach = true;
    for (const quint32 id : m_items.children(previous)) {
        const ItemRecord &before = *data().record(id);
        FoundEntry &entry = folder.entries.emplace_back();
        entry.name = m_items.diskName(before);
        keepAsItWas(before, entry, folder);
    }
}

bool PreviousVersion::isSameBirth(TMTime before, TMTime now) const
{
    return now == 0 || m_shifts.isSameMoment(before, now);
}

bool PreviousVersion::isUnchanged(const ItemRecord &before, const ItemRecord &now) const
{
    return (now.isFolder() || before.size() == now.size())
        && m_shifts.isSameMoment(before.modified, now.modified) && isSameBirth(before.created, now.created);
}

// Then it was edited, or it's another file that took the name. What people wrote is kept for now, and
// settleAnnotations() decides.
bool PreviousVersion::hasOtherContent(const ItemRecord &before, const FoundEntry &entry) const
{
    return entry.isPlainFile && before.isOneFile()
        && (before.size() != entry.record.size()
            || !m_shifts.isSameMoment(before.modified, entry.record.modified));
}

// Photos of a burst can have the same size and date. If one of them was renamed, only its content tells which
// one it is. Their creation dates don't matter, because files that were restored from a backup have new ones.
bool PreviousVersion::mayBeOtherPhoto(const ItemRecord &now) const
{
    Records alike;
    for (const TMTime date : m_shifts.earlierReadings(now.modified))
        std::ranges::copy(m_items.files(PreviousItems::anyName, now.size(), date), std::back_inserter(alike));
    const auto pictureSize = [this](const ItemRecord *item) {
        return findBlock(data(), item->id, BlockType::Thumbnail).length;
    };
    return alike.size() > 1 && std::ranges::any_of(alike, [&](const ItemRecord *item) {
        return pictureSize(item) != pictureSize(alike.front());
    });
}

void PreviousVersion::readAgain(FoundEntry &entry) const
{
    entry.previousItem = 0;
    entry.isDoubtful = true;
}

bool PreviousVersion::isInItsPlace(const ItemRecord &item) const
{
    constexpr qint64 nanoseconds = 1'000'000'000;
    platform::FileId there;
    const QByteArray path = m_source.path + m_items.pathOf(item);
    if (platform::fileId(path, &there) != 0)
        return false;
    const bool isEdited = there.isRegular() && item.isOneFile()
        && ((there.size != item.size() && !m_source.settings.typeCreator) // which adds the resource fork
            || !m_shifts.isSameMoment(item.modified, m_source.minutes(there.modified / nanoseconds)));
    const qint64 created = platform::storedCreationDate(path).value_or(there.birth);
    return !isEdited && isSameBirth(item.created, m_source.minutes(created / nanoseconds));
}

PreviousVersion::Absence PreviousVersion::absenceOf(const ItemRecord &item) const
{
    if (isInItsPlace(item))
        return Absence::None;
    const ItemRecord *folder = data().record(item.parent);
    return !folder || isInItsPlace(*folder) ? Absence::Alone : Absence::WithItsFolder;
}

// Files with the same name, size and dates, or folders with the same name and creation date.
PreviousVersion::Records PreviousVersion::equals(const QByteArray &key, const ItemRecord &now) const
{
    Records found;
    for (const TMTime date : m_shifts.earlierReadings(now.isFolder() ? now.created : now.modified)) {
        for (const ItemRecord *item :
            now.isFolder() ? m_items.folders(key, date) : m_items.files(key, now.size(), date)) {
            if (isSameBirth(item->created, now.created))
                found.push_back(item);
        }
    }
    return found;
}

const ItemRecord *PreviousVersion::movedFile(const FoundEntry &file) const
{
    return likeliestMoved(equals(nameKey(file.catalogName()), file.record));
}

// Finds a moved folder that was cataloged as one file. Its size isn't compared, because only a reader could
// tell it now.
const ItemRecord *PreviousVersion::movedPackage(const FoundEntry &folder) const
{
    Records found;
    if (!folder.name.contains('.'))
        return nullptr;
    for (const TMTime date : m_shifts.earlierReadings(folder.record.modified)) {
        for (const ItemRecord *item : m_items.files(nameKey(folder.catalogName()), {}, date)) {
            if (isSameBirth(item->created, folder.record.created))
                found.push_back(item);
        }
    }
    return likeliestMoved(found);
}

const ItemRecord *PreviousVersion::likeliestMoved(const Records &found) const
{
    if (found.size() <= 1)
        return found.empty() ? nullptr : found.front();
    std::vector<Absence> absences;
    for (size_t i = 0; i < std::min(found.size(), mostLooks); ++i)
        absences.push_back(absenceOf(*found[i]));
    return found[size_t(std::max_element(absences.begin(), absences.end()) - absences.begin())];
}

// In which folders the contents of this folder were before, and how many of them in each.
QHash<quint32, int> PreviousVersion::formerHomes(const QByteArray &path, const std::atomic<bool> &stop) const
{
    platform::FolderListing listing;
    QHash<quint32, int> homes;
    if (platform::readFolder(path, m_source.root, stop, &listing) != 0)
        return homes;
    const size_t step = listing.entries.size() / mostLooks + 1;
    for (size_t i = 0; i < listing.entries.size(); i += step) {
        const platform::FolderEntry &entry = listing.entries[i];
        ItemRecord record;
        record.flags = entry.kind == platform::FolderEntry::Folder ? quint32(ItemFlag::Folder) : 0;
        record.setSize(entry.size);
        record.created = m_source.minutes(entry.birth);
        record.modified = m_source.minutes(entry.modified);
        for (const ItemRecord *item : equals(keyOfDiskName(entry.name), record)) {
            if (isUnchanged(*item, record))
                homes[item->parent] += int(step);
        }
    }
    return homes;
}

// A renamed or moved folder keeps its creation date. But many folders have the same date, and some media
// store none. So folders are recognized by their contents, or else by their name, or because exactly one
// folder is missing here.
const ItemRecord *PreviousVersion::movedFolder(const FoundEntry &entry, const FoundFolder &folder,
    const Records &missed, const std::atomic<bool> &stop) const
{
    const TMTime birth = entry.record.created;
    const Records namesakes = birth ? equals(nameKey(entry.catalogName()), entry.record) : Records();
    const QHash<quint32, int> homes = formerHomes(folder.pathOf(entry.name), stop);
    QHash<quint32, int> points = homes;
    for (int &point : points)
        point *= 4;
    for (const ItemRecord *item : namesakes)
        points[item->id] += 2;
    for (const ItemRecord *item : missed) {
        if (points.contains(item->id) || (birth && missed.size() == 1))
            points[item->id] += 1;
    }
    std::vector<std::pair<int, quint32>> ranking;
    for (auto at = points.constBegin(); at != points.constEnd(); ++at)
        ranking.emplace_back(-at.value(), at.key());
    std::sort(ranking.begin(), ranking.end());
    ranking.resize(std::min(ranking.size(), mostLooks));
    for (const auto &[_, id] : ranking) {
        const ItemRecord *item = data().record(id);
        const Absence absence = item && isSameBirth(item->created, birth) ? absenceOf(*item) : Absence::None;
        // The item may still be in its old parent folder, wherever that is now. So most of its old contents
        // must be here.
        const size_t held = m_items.children(id).size();
        if (absence == Absence::Alone
            || (absence == Absence::WithItsFolder && (held == 0 || 2 * size_t(homes.value(id)) > held)))
            return item;
    }
    return nullptr;
}

bool PreviousVersion::hasSameSidecars(const FoundEntry &file, const Sidecars &now, quint32 folderBefore) const
{
    if ((now.isEmpty() && !m_items.hasSidecars(folderBefore)) || isSidecarName(file.name))
        return true;
    const QByteArray name = sidecarKey(file.name.toByteArray().replace(':', '/'));
    return std::ranges::all_of(
        sidecarNames(name, file.record, m_source.settings), [&](const QByteArray &key) {
            const ItemRecord *before = m_items.sidecar(folderBefore, key);
            const platform::FolderEntry *sidecar = now.value(key);
            if (!before || !sidecar)
                return !before && !sidecar;
            return m_shifts.isSameMoment(before->modified, m_source.minutes(sidecar->modified))
                && (before->size() == sidecar->size
                    || m_source.settings.typeCreator); // which adds the size of the resource fork
        });
}

// The readers decide which values to keep, even for files that no reader supports.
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

void PreviousVersion::takeOver(
    const ItemRecord &before, FoundEntry &entry, const FoundFolder &folder, const Sidecars &sidecars) const
{
    if (entry.contents)
        entry.contents->previous = before.id;
    const bool isAlias = entry.record.flags & ItemFlag::Alias;
    const bool isSame = !isAlias && isUnchanged(before, entry.record) && hasSameSize(before, entry, folder);
    const bool mayBeCopy = !isSame && !isAlias && !before.isFolder() && !entry.record.isFolder()
        && before.size() == entry.record.size()
        && m_shifts.isSameMoment(before.modified, entry.record.modified);
    if (isSame || mayBeCopy)
        keepFindings(before, entry, sidecars);
    entry.mayBeCopy = mayBeCopy && entry.previousItem;
    if (before.flags & ItemFlag::ArchiveFile && !isAlias && !m_items.children(before.id).empty())
        knowArchiveAgain(before, entry, isSame);
    if (entry.contents && entry.isForReaders && becomesOneFile(entry.name, entry.record, m_source.settings)
        && holdsAnnotations(before.id))
        entry.isForReaders = false;
    keepAnnotations(before, entry);
}

bool PreviousVersion::isAnnotated(quint32 item) const
{
    return data().record(item)->flags & (ItemFlag::Label | ItemFlag::RenamedInCatalog)
        || !fieldOfItem(data(), item, ItemField::Comment).isEmpty();
}

bool PreviousVersion::holdsAnnotations(quint32 folder) const
{
    return wouldLoseAnnotations(folder, {});
}

bool PreviousVersion::wouldLoseAnnotations(quint32 folder, const std::vector<bool> &known) const
{
    return std::ranges::any_of(m_items.allBelow(folder),
        [&](quint32 id) { return isAnnotated(id) && !(id < known.size() && known[id]); });
}

// Leaves out items without annotations, and folders that certainly are the same.
std::vector<PreviousVersion::Successor> PreviousVersion::doubtfulAnnotated(const Recognized &found) const
{
    QSet<quint32> withOtherFiles; // and the folders around them
    for (quint32 folder : found.foldersWithOtherFiles) {
        for (const ItemRecord *at = data().record(folder); at && !withOtherFiles.contains(at->id);
             at = data().record(at->parent))
            withOtherFiles.insert(at->id);
    }
    std::vector<Successor> doubtful;
    std::ranges::copy_if(found.doubtful, std::back_inserter(doubtful), [&](const Successor &item) {
        const ItemRecord &before = *data().record(item.before);
        return isAnnotated(before.id) && (before.isOneFile() || withOtherFiles.contains(before.id));
    });
    return doubtful;
}

int PreviousVersion::settleAnnotations(
    const Recognized &found, const std::function<MovedItems()> &movedItems, ItemData &now) const
{
    const std::vector<Successor> doubtful = doubtfulAnnotated(found);
    std::vector<quint32> sought;
    for (const Successor &item : doubtful)
        sought.push_back(item.before);
    for (quint64 index = 0; index < data().count(); ++index) {
        const ItemRecord &before = *data().recordAt(index);
        const bool isKnown = before.id < found.items.size() && found.items[before.id];
        if (!isKnown && !(before.flags & ItemFlag::Archive) && isAnnotated(before.id))
            sought.push_back(before.id);
    }
    if (sought.empty())
        return 0;
    QHash<quint32, quint32> given; // by the walk, which knew only a part of the new version
    std::map<quint32, quint32> sources;
    {
        MovedItems moved = movedItems();
        for (const Successor &item : doubtful) {
            const quint32 former = moved.formerly(item.now, item.before);
            sources[item.now] = former && isAnnotated(former) ? former : 0;
            given.insert(item.now, item.before);
        }
        constexpr quint32 ownAnnotations = ItemFlag::HasComment | ItemFlag::RenamedInCatalog;
        for (const quint32 before : sought) {
            for (const quint32 item : moved.findAll(before)) {
                if (!(now.record(item)->flags & ownAnnotations))
                    sources.emplace(item, before);
            }
        }
    } // `moved` shares the memory of `now`
    for (const auto &[item, source] : sources) {
        if (source == given.value(item))
            continue;
        if (const int error = annotateAgain(item, source, given.contains(item), now))
            return error;
    }
    return 0;
}

void PreviousVersion::findMoved(quint32 folder, MovedItems &moved, std::vector<bool> &found) const
{
    found.resize(std::max<size_t>(found.size(), data().nextItemID()));
    for (const quint32 item : m_items.allBelow(folder))
        found[item] = found[item] || moved.find(item);
}

// Gives a finished item what people wrote about `source`, or nothing if that is 0. With `hasOthers`, first
// removes what it got from another item.
int PreviousVersion::annotateAgain(quint32 item, quint32 source, bool hasOthers, ItemData &now) const
{
    const QByteArray name = itemNameOnDisk(now, item);
    FoundEntry entry{.record = *now.record(item), .name = name};
    ReaderResult read = storedFindings(now, item);
    read.label = hasOthers ? 0 : labelOf(entry.record);
    if (hasOthers) {
        entry.record.flags &= ~(ItemFlag::Label | ItemFlag::HasComment | ItemFlag::RenamedInCatalog);
        entry.values.insert(ItemField::Name, name);
        read.addLabel(read.details.text(HelperDetail::Label));
        read.setLabelOf(entry.record);
        memDeleteOneFlexDynArrayItem(now.fields, item, ItemField::Comment);
        memDeleteOneFlexDynArrayItem(now.fields, item, ItemField::NameOnDisk);
        if (!m_source.settings.finderTags)
            memDeleteOneFlexDynArrayItem(now.fields, item, ItemField::FinderTags);
    }
    if (source) {
        keepAnnotations(*data().record(source), entry);
        const int label =
            labelAfterReading(read, storedFindings(data(), source).details, labelOf(entry.record));
        entry.record.flags = (entry.record.flags & ~ItemFlag::Label) | quint32(label) << ItemFlag::LabelShift;
    }
    entry.record.flags |= flagsOfValues(entry.values);
    int error = memSetItem(now.items, item - 1, &entry.record);
    for (auto value = entry.values.begin(); !error && value != entry.values.end(); ++value)
        error = memChangeFlexData(now.fields, item, value.key(), quint64(value->size()), value->constData());
    return error;
}

bool PreviousVersion::mayHoldCutNames(quint32 image) const
{
    return std::ranges::any_of(m_items.allBelow(image), [&](quint32 id) {
        const QByteArray name = itemName(data(), id);
        return name.size() >= longestJolietName && QString::fromUtf8(name).size() == longestJolietName;
    });
}

void PreviousVersion::knowArchiveAgain(const ItemRecord &before, FoundEntry &entry, bool isSame) const
{
    if (entry.record.isFolder() && !isSparseBundleName(entry.name)) // unpacked under its own name
        return;
    if (entry.archiveKind == ArchiveKind::None && !holdsAnnotations(before.id))
        return;
    const catSettingsBlock &settings = m_source.settings;
    const bool wantsNewPictures = entry.archiveKind == ArchiveKind::DiskImage
        && (settings.regeneratePhotoThumbs || settings.regenerateVideoThumbs);
    entry.previousArchive = before.id;
    const bool namesMayBeCut = entry.archiveKind == ArchiveKind::DiskImage && mayHoldCutNames(before.id);
    entry.hasSameMembers = isSame && before.creator != membersAreStale && !wantsNewPictures && !namesMayBeCut;
    entry.contents.reset(); // for a sparse bundle
    if (entry.record.isFolder() && entry.record.size() == 0)
        entry.record.setSize(before.size());
}

FoundMembers PreviousVersion::recallMembers(quint32 archive) const
{
    const std::vector<quint32> ids = m_items.allBelow(archive);
    FoundMembers members;
    members.entries.reserve(ids.size());
    for (const quint32 id : ids) {
        ItemRecord &record = members.entries.emplace_back(asItWas(*data().record(id))).record;
        const auto folder = std::ranges::lower_bound(ids, record.parent);
        record.parent = record.parent == archive ? 0 : quint32(folder - ids.begin()) + 1;
    }
    return members;
}

void PreviousVersion::recogniseMembers(quint32 archive, FoundMembers &members) const
{
    if (!holdsAnnotations(archive))
        return;
    // Finds members by folder and name. If an archive has several members with the same path, they are
    // matched in order.
    QHash<std::pair<quint32, QByteArray>, QList<const ItemRecord *>> before;
    for (const quint32 id : m_items.allBelow(archive)) {
        const ItemRecord *item = data().record(id);
        before[{item->parent, m_items.nameKey(*item)}].append(item);
    }
    std::vector<quint32> formerIDs{archive}; // by position; 0: new
    for (FoundEntry &entry : members.entries) {
        const auto found = before.find({formerIDs[entry.record.parent], nameKey(entry.catalogName())});
        const ItemRecord *item = found == before.end() || found->isEmpty() ? nullptr : found->takeFirst();
        formerIDs.push_back(item ? item->id : 0);
        if (item)
            keepAnnotations(*item, entry);
    }
}

void PreviousVersion::keepAnnotations(const ItemRecord &before, FoundEntry &entry) const
{
    ItemRecord &record = entry.record;
    entry.formerItem = before.id;
    if (before.flags & ItemFlag::Label && !m_source.settings.onlyFinderLabels) {
        record.flags = (record.flags & ~ItemFlag::Label) | (before.flags & ItemFlag::Label);
        entry.labelledItem = before.id;
    }
    const auto keep = [&](quint32 field) {
        if (const QByteArray text = m_items.text(before.id, field); !text.isEmpty())
            entry.values.insert(field, text);
    };
    keep(ItemField::Comment);
    if (!m_source.settings.finderTags) // otherwise, the file's own tags are used
        keep(ItemField::FinderTags);
    if (before.flags & ItemFlag::RenamedInCatalog) {
        entry.values.insert(ItemField::NameOnDisk, entry.catalogName().toByteArray());
        entry.values.insert(ItemField::Name, m_items.text(before.id, ItemField::Name));
        record.flags |= ItemFlag::RenamedInCatalog;
    }
}

FoundEntry PreviousVersion::asItWas(const ItemRecord &before) const
{
    FoundEntry entry{.record = before,
        .previousItem = before.id,
        .formerItem = before.id,
        .name = m_items.diskName(before)};
    const std::vector<flexRecord> fields = memGetFlexFields(data().fields, before.id);
    if (fields.size() == 1 && fields.front().field == ItemField::Name && isAscii(entry.name)
        && !(before.flags & ItemFlag::HasBlocks))
        entry.previousItem = 0; // like most members of archives: there is nothing else to keep
    for (const flexRecord &field : fields) {
        if (entry.previousItem && field.field <= ItemField::SecondVersion) // these may have an old encoding
            entry.values.insert(field.field, m_items.text(before.id, field.field));
    }
    if (!before.isOneFile() && !m_items.children(before.id).empty())
        entry.record.setSize(0); // will be added up again
    return entry;
}

void PreviousVersion::keepAsItWas(
    const ItemRecord &before, FoundEntry &entry, const FoundFolder &folder) const
{
    const QByteArrayView name = entry.name;
    entry = asItWas(before);
    entry.values.insert(ItemField::Name, m_items.text(before.id, ItemField::Name));
    entry.name = name;
    if (!before.isFolder() || m_items.children(before.id).empty())
        return;
    entry.contents = folder.subfolder(entry.name);
    entry.contents->previous = before.id;
    entry.contents->isOutOfReach = true;
}
