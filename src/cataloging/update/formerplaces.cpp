#include "cataloging/update/formerplaces.h"

#include "catalog/contents/identity.h"
#include "catalog/records/foldernumber.h"
#include "catalog/versions/zonechange.h"
#include "cataloging/update/jolietname.h"
#include "cataloging/update/scansource.h"
#include "core/files/backupnames.h"
#include "platform/files/attributes.h"

#include <algorithm>

static constexpr size_t mostLooks = 32; // limits the disk accesses and possible items for one entry

FormerPlaces::FormerPlaces(const ScanSource &source, const PreviousItems &items, const ClockShifts &shifts,
    const Annotations &annotations)
    : m_source(source)
    , m_items(items)
    , m_shifts(shifts)
    , m_annotations(annotations)
{
}

// Copies and restored backups have a new creation date, but what people wrote is still true of them.
const ItemRecord *FormerPlaces::ofMovedFile(const FoundEntry &file) const
{
    ItemRecord ofAnyAge = file.record;
    ofAnyAge.created = 0;
    return likeliest(equals(nameKey(file.catalogName()), ofAnyAge));
}

// The only missing file of its folder with the same size and dates.
const ItemRecord *FormerPlaces::ofRenamedFile(const FoundEntry &file, const Records &missed) const
{
    const ItemRecord &now = file.record;
    const auto ofItsSize = std::ranges::equal_range(missed, now.size(), {}, &ItemRecord::size);
    if (now.created == 0 || now.size() == 0 || ofItsSize.size() > mostLooks)
        return nullptr;
    const auto isSame = [&](const ItemRecord *before) {
        return before->created && m_shifts.isUnchanged(*before, now);
    };
    const auto found = std::ranges::find_if(ofItsSize, isSame);
    return std::ranges::count_if(ofItsSize, isSame) == 1 ? *found : nullptr;
}

// The only file with the same size and dates, in any folder, that has left its place.
const ItemRecord *FormerPlaces::ofRenamedAndMovedFile(const FoundEntry &file) const
{
    if (file.record.created == 0 || file.record.size() == 0)
        return nullptr;
    Records alike = equals(PreviousItems::anyName, file.record);
    if (alike.size() > mostLooks || std::ranges::none_of(alike, [this](const ItemRecord *item) {
            return m_annotations.isAnnotated(item->id) || m_annotations.areIn(item->id);
        }))
        return nullptr;
    std::erase_if(alike, [this](const ItemRecord *item) { return absenceOf(*item) == Absence::None; });
    return alike.size() == 1 ? alike.front() : nullptr;
}

const ItemRecord *FormerPlaces::withCutName(const FoundEntry &entry, const Records &missed) const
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

// Finds a moved folder that was cataloged as one file. Its size isn't compared, because only a reader could
// tell it now.
const ItemRecord *FormerPlaces::ofPackage(const FoundEntry &folder) const
{
    Records found;
    if (!folder.name.contains('.'))
        return nullptr;
    for (const TMTime date : m_shifts.earlierReadings(folder.record.modified)) {
        for (const ItemRecord *item : m_items.files(nameKey(folder.catalogName()), {}, date)) {
            if (m_shifts.isSameBirth(item->created, folder.record.created))
                found.push_back(item);
        }
    }
    return likeliest(found);
}

// In snapshots, an item has the same number, although it's still in its old place. After a trip, exchanged
// folders can hide from ClockShifts that the time zone is another one.
const ItemRecord *FormerPlaces::ofNumbered(const FoundEntry &entry, const FoundFolder &parent) const
{
    const ItemRecord &now = entry.record;
    const quint32 number = now.isOneFile() ? entry.fileNumber : folderNumber(now);
    const ItemRecord *item = now.isOneFile() ? m_items.file(number) : m_items.folder(number);
    if (!item || (item->parent == parent.previous && m_items.diskName(*item) == entry.catalogName()))
        return nullptr;
    const bool isSame = now.isOneFile()
        ? item->size() == now.size() && m_shifts.isSameMoment(item->modified, now.modified)
            && m_items.diskName(*item) != entry.catalogName()
            && isBackupName(m_items.diskName(*item).toByteArray())
                == isBackupName(entry.catalogName().toByteArray())
        : m_shifts.isSameBirth(item->created, now.created) || zoneShiftBetween(item->created, now.created);
    if (!isSame)
        return nullptr;
    platform::FileId there;
    const bool isThere = platform::fileId(m_source.path + m_items.pathOf(*item), &there) == 0
        && m_source.fileNumber(there.inode, there.birth) == number;
    return isThere ? nullptr : item;
}

// A renamed or moved folder keeps its creation date. But many folders have the same date, and some media
// store none. So folders are recognized by their contents, or else by their name.
const ItemRecord *FormerPlaces::ofFolder(const FoundEntry &entry, const FoundFolder &parent,
    const Records &missed, const std::atomic<bool> &stop) const
{
    if (const ItemRecord *package = ofPackage(entry))
        return package;
    const QHash<quint32, int> homes = homesOfContents(parent.pathOf(entry.name), stop);
    for (const quint32 id : likelyFolders(entry, homes, missed)) {
        const ItemRecord *item = m_items.data().record(id);
        const bool isAroundIt = id == parent.previous; // files can have moved to a new subfolder
        if (!item || isAroundIt || !m_shifts.isSameBirth(item->created, entry.record.created))
            continue;
        const Absence absence = absenceOf(*item);
        // The item may still be in its old parent folder, wherever that is now. So most of its old contents
        // must be here.
        const size_t held = m_items.children(id).size();
        if (absence == Absence::Alone
            || (absence == Absence::WithItsFolder && (held == 0 || 2 * size_t(homes.value(id)) > held)))
            return item;
    }
    return nullptr;
}

// The likeliest ones first.
std::vector<quint32> FormerPlaces::likelyFolders(
    const FoundEntry &entry, const QHash<quint32, int> &homes, const Records &missed) const
{
    constexpr int hadFile = 4, hadName = 2, isMissing = 1;
    const bool hasDate = entry.record.created;
    QHash<quint32, int> points;
    for (auto home = homes.begin(); home != homes.end(); ++home)
        points[home.key()] += hadFile * home.value();
    for (const ItemRecord *item : hasDate ? equals(nameKey(entry.catalogName()), entry.record) : Records())
        points[item->id] += hadName;
    for (const ItemRecord *item : missed) {
        if (points.contains(item->id))
            points[item->id] += isMissing;
    }
    std::vector<quint32> folders(points.keyBegin(), points.keyEnd());
    std::ranges::sort(folders, {}, [&](quint32 id) { return std::pair(-points.value(id), id); });
    folders.resize(std::min(folders.size(), mostLooks));
    return folders;
}

// In which folders the contents of this folder were before, and how many of them in each.
QHash<quint32, int> FormerPlaces::homesOfContents(const QByteArray &path, const std::atomic<bool> &stop) const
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
            if (m_shifts.isUnchanged(*item, record))
                homes[item->parent] += int(step);
        }
    }
    return homes;
}

// Files with the same name, size and dates, or folders with the same name and creation date.
FormerPlaces::Records FormerPlaces::equals(const QByteArray &key, const ItemRecord &now) const
{
    Records found;
    for (const TMTime date : m_shifts.earlierReadings(now.isFolder() ? now.created : now.modified)) {
        for (const ItemRecord *item :
            now.isFolder() ? m_items.folders(key, date) : m_items.files(key, now.size(), date)) {
            if (m_shifts.isSameBirth(item->created, now.created))
                found.push_back(item);
        }
    }
    return found;
}

const ItemRecord *FormerPlaces::likeliest(const Records &found) const
{
    if (found.size() <= 1)
        return found.empty() ? nullptr : found.front();
    std::vector<Absence> absences;
    for (size_t i = 0; i < std::min(found.size(), mostLooks); ++i)
        absences.push_back(absenceOf(*found[i]));
    return found[size_t(std::max_element(absences.begin(), absences.end()) - absences.begin())];
}

bool FormerPlaces::isInItsPlace(const ItemRecord &item) const
{
    constexpr qint64 nanoseconds = 1'000'000'000;
    platform::FileId there;
    const QByteArray path = m_source.path + m_items.pathOf(item);
    if (platform::fileId(path, &there) != 0)
        return false;
    const bool isEdited = there.isRegular() && item.isOneFile()
        && ((there.size != item.size() && !m_source.settings.typeCreator) // which adds the resource fork
            || !m_shifts.isSameMoment(item.modified, m_source.minutes(there.modified / nanoseconds)));
    // Uncompressed photos of a burst have the same size and dates.
    const Identity known = item.isOneFile() ? Identity::of(m_items.data(), item.id) : Identity();
    const bool isAnother = known.number && there.birth && !known.hasNumberOf(there);
    const qint64 created = platform::storedCreationDate(path).value_or(there.birth);
    return !isEdited && !isAnother
        && m_shifts.isSameBirth(item.created, m_source.minutes(created / nanoseconds));
}

FormerPlaces::Absence FormerPlaces::absenceOf(const ItemRecord &item) const
{
    if (isInItsPlace(item))
        return Absence::None;
    const ItemRecord *folder = m_items.data().record(item.parent);
    return !folder || isInItsPlace(*folder) ? Absence::Alone : Absence::WithItsFolder;
}
