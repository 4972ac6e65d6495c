#include "cataloging/update/leftsidecars.h"

#include "catalog/contents/readagain.h"
#include "catalog/entries/knownfile.h"
#include "catalog/library/cataloglookups.h"
#include "cataloging/update/scansource.h"
#include "core/files/fileengine.h"
#include "core/files/sidecars.h"
#include "metadata/readers/quickupdate.h"
#include "metadata/readers/readers.h"

#include <algorithm>

QByteArray itemPath(const ItemData &data, quint32 item)
{
    QByteArray path;
    for (const ItemRecord *at = data.record(item); at; at = data.record(at->parent))
        path.prepend('/' + diskName(data, *at).toByteArray().replace('/', ':'));
    return path;
}

QSet<quint32> mayHaveLeftSidecars(const ItemData &data, const std::function<bool(quint32 item)> &isThere,
    const std::function<bool(const ItemRecord &file)> &hasLeft)
{
    std::vector<const ItemRecord *> candidates;
    memWalkDynArray(data.items, [&](quint64, const void *entry) {
        const auto &item = *static_cast<const ItemRecord *>(entry);
        if (item.isOneFile() && hasLeft(item))
            candidates.push_back(&item);
        return true;
    });
    if (candidates.empty())
        return {};
    // By folder and name without the last extension: whether they are still there.
    QHash<std::pair<quint32, QByteArray>, bool> sidecars;
    for (const flexRecord &field : data.fields) {
        const bool isName = field.field == ItemField::Name || field.field == ItemField::NameOnDisk;
        const ItemRecord *item = isName && isSidecarName(field.data) ? data.record(field.id) : nullptr;
        if (item)
            sidecars[{item->parent, sidecarKey(nameKey(field.data.first(extensionStart(field.data))))}] |=
                isThere(item->id);
    }
    QSet<quint32> files;
    for (const ItemRecord *file : candidates) {
        const QByteArray name = sidecarKey(nameKey(diskName(data, *file)));
        const std::pair whole(file->parent, name), stem(file->parent, name.first(extensionStart(name)));
        const QByteArray details = fieldOfItem(data, file->id, ItemField::Details).toByteArray();
        // If people have just rated the file, its new sidecar isn't listed yet.
        const bool isListed = sidecars.contains(whole) || sidecars.contains(stem);
        if (isListed ? sidecars.value(whole) || sidecars.value(stem)
                     : ItemDetails::decode(details).has(knownSidecars)
                    || !fieldOfItem(data, file->id, leftSidecarsField).isEmpty())
            files.insert(file->id);
    }
    return files;
}

LeftSidecars::LeftSidecars(const ScanSource &source, const PreviousItems &items, const ClockShifts &shifts,
    const FormerPlaces &places)
    : m_source(source)
    , m_items(items)
    , m_shifts(shifts)
    , m_places(places)
{
}

QByteArrayList LeftSidecars::sidecarNamesOf(const ItemRecord &file) const
{
    return sidecarNames(sidecarKey(m_items.nameKey(file)), file, m_source.settings);
}

bool LeftSidecars::hadSidecars(const ItemRecord &file) const
{
    if (!unlistedSidecarsOf(file.id).isEmpty()
        || !fieldOfItem(m_items.data(), file.id, leftSidecarsField).isEmpty())
        return true;
    return m_items.hasSidecars(file.parent)
        && std::ranges::any_of(
            sidecarNamesOf(file), [&](const QByteArray &key) { return m_items.sidecar(file.parent, key); });
}

// Old files that have left their places and look like newcomers. Leaves out those without sidecars, unless
// they may have got that of another file.
std::vector<const ItemRecord *> LeftSidecars::filesThatLeft(
    const std::vector<Newcomer> &newcomers, const ItemData &now) const
{
    QHash<std::pair<quint64, TMTime>, bool> haveSidecars; // by size and date
    for (const Newcomer &newcomer : newcomers) {
        const ItemRecord &file = *now.record(newcomer.item);
        for (const TMTime date : m_shifts.earlierReadings(file.modified))
            haveSidecars[{file.size(), date}] |= newcomer.hasSidecar;
    }
    std::vector<const ItemRecord *> files;
    if (haveSidecars.isEmpty())
        return files;
    memWalkDynArray(m_items.data().items, [&](quint64, const void *entry) {
        const auto &file = *static_cast<const ItemRecord *>(entry);
        const auto alike = haveSidecars.constFind({file.size(), file.modified});
        if (file.isOneFile() && file.size() && alike != haveSidecars.cend() && (*alike || hadSidecars(file))
            && !m_places.isInItsPlace(file))
            files.push_back(&file);
        return true;
    });
    return files;
}

// Some disks don't store creation dates.
Identity LeftSidecars::inFormerZone(Identity file, const ItemRecord &before) const
{
    if (m_shifts.isSameBirth(before.created, file.created))
        file.created = before.created;
    if (m_shifts.isSameMoment(before.modified, file.modified))
        file.modified = before.modified;
    return file;
}

int LeftSidecars::keepValues(const std::vector<Newcomer> &newcomers,
    const std::function<MovedItems()> &movedItems, ItemData &now) const
{
    std::vector<Moved> found;
    if (const std::vector<const ItemRecord *> files = filesThatLeft(newcomers, now); !files.empty()) {
        QSet<quint32> haveSidecars;
        for (const Newcomer &newcomer : newcomers) {
            if (newcomer.hasSidecar)
                haveSidecars.insert(newcomer.item);
        }
        // On disks such as exFAT, nothing else may tell whether the sidecar there is the file's own one.
        const auto isReadAsBefore = [&](quint32 before, quint32 item) {
            return std::ranges::all_of(std::array{ItemField::Exif, ItemField::Iptc}, [&](quint32 field) {
                return fieldOfItem(m_items.data(), before, field) == fieldOfItem(now, item, field);
            });
        };
        MovedItems moved = movedItems(); // shares the memory of the new version, which is changed next
        for (const ItemRecord *before : files) {
            const quint32 oldFolder = moved.find(before->parent), successor = moved.find(before->id);
            for (const quint32 item : moved.findAll(before->id)) {
                if (haveSidecars.contains(item) && isReadAsBefore(before->id, item))
                    continue;
                const quint32 folder = now.record(item)->parent, folderBefore = moved.formerly(folder);
                const QByteArray note = noteFor(*before, Identity::of(now, item),
                    m_source.path + itemPath(now, item), folder && !folderBefore ? noID : folderBefore,
                    m_source.path + itemPath(now, oldFolder));
                if (!note.isEmpty())
                    found.push_back(
                        {before->id, item, item == successor ? note : LeftSidecarsNote().encode()});
            }
        }
    }
    for (const Moved &file : found) {
        if (const int error = keepValues(file, now))
            return error;
    }
    return 0;
}

// The readers have found nothing new in an unchanged file. They lack what is in its sidecars, and may have
// taken the text of another file from a sidecar that was already in the new place.
int LeftSidecars::keepValues(const Moved &file, ItemData &now) const
{
    ReaderResult before = findingsAmong(itemValues(m_items.data().fields, file.before));
    before.values.remove(ItemField::FinderTags);
    before.values.remove(ItemField::Checksum);
    before.details.remove(mustBeReadAgain);
    ItemValues read = itemValues(now.fields, file.now);
    for (const quint32 field : {ItemField::Exif, ItemField::Iptc}) {
        if (read.remove(field))
            memDeleteOneFlexDynArrayItem(now.fields, file.now, field);
    }
    ItemValues values = mergeItemValues({}, before.allValues(), read);
    ItemDetails details = ItemDetails::decode(values.take(ItemField::Details));
    details.remove(knownSidecars);
    if (const QByteArray encoded = details.encode(); !encoded.isEmpty())
        values.insert(ItemField::Details, encoded);
    values.insert(leftSidecarsField, file.note);

    ItemRecord record = *now.record(file.now);
    const quint32 label = m_items.data().record(file.before)->flags & ItemFlag::Label;
    if (label && !m_source.settings.onlyFinderLabels)
        record.flags = (record.flags & ~ItemFlag::Label) | label;
    record.flags |= flagsOfValues(values);
    int error = memSetItem(now.items, file.now - 1, &record);
    for (auto value = values.begin(); !error && value != values.end(); ++value) {
        if (read.value(value.key()) != *value)
            error = memChangeFlexData(
                now.fields, file.now, value.key(), quint64(value->size()), value->constData());
    }
    return error;
}

// Sidecars that were written at the same time can have the same size and date. Then the catalog has their
// numbers, too.
bool LeftSidecars::isUnchanged(const ItemRecord &listed, const platform::FileId &now) const
{
    constexpr qint64 nanoseconds = 1'000'000'000;
    const Identity known = Identity::of(m_items.data(), listed.id);
    return listed.size() == now.size
        && m_shifts.isSameMoment(listed.modified, m_source.minutes(now.modified / nanoseconds))
        && (!known.number || !now.birth || known.hasNumberOf(now));
}

QByteArray LeftSidecars::unlistedSidecarsOf(quint32 file) const
{
    return ItemDetails::decode(fieldOfItem(m_items.data(), file, ItemField::Details).toByteArray())
        .data(knownSidecars);
}

// Never a link, because that could lead anywhere.
bool LeftSidecars::isAsKnown(const ItemRecord &file, const QString &sidecar) const
{
    platform::FileId now;
    if (platform::fileId(fileSystemPath(sidecar), &now) != 0 || !now.isRegular())
        return false;
    const ItemRecord *listed =
        m_items.sidecar(file.parent, sidecarKey(keyOfDiskName(fileSystemPath(sidecar.section('/', -1)))));
    return isAmong(unlistedSidecarsOf(file.id), now) || (listed && isUnchanged(*listed, now));
}

// Whether the sidecar was already in this place when another file was there, even if that is gone now.
bool LeftSidecars::isOfAnother(const ItemRecord &file, const QString &sidecar, quint32 folderBefore) const
{
    platform::FileId now;
    const QByteArray key = sidecarKey(keyOfDiskName(fileSystemPath(sidecar.section('/', -1))));
    if (platform::fileId(fileSystemPath(sidecar), &now) != 0
        || (folderBefore == file.parent && sidecarNamesOf(file).contains(key)))
        return false;
    const ItemRecord *listed = m_items.sidecar(folderBefore, key);
    return (listed && isUnchanged(*listed, now))
        || isAmong(unlistedSidecars().value({folderBefore, key}), now);
}

bool LeftSidecars::isReadButNotListed(const QByteArray &path, quint32 folder) const
{
    platform::FileId now;
    const QByteArray key = sidecarKey(keyOfDiskName(path.sliced(path.lastIndexOf('/') + 1)));
    return platform::fileId(path, &now) == 0 && isAmong(unlistedSidecars().value({folder, key}), now);
}

const LeftSidecars::Unlisted &LeftSidecars::unlistedSidecars() const
{
    if (m_unlisted)
        return *m_unlisted;
    m_unlisted.emplace();
    for (const flexRecord &field : m_items.data().fields) {
        const QByteArray sidecars =
            field.field == ItemField::Details ? unlistedSidecarsOf(field.id) : QByteArray();
        const ItemRecord *file = sidecars.isEmpty() ? nullptr : m_items.data().record(field.id);
        for (const QByteArray &key : file ? sidecarNamesOf(*file) : QByteArrayList())
            (*m_unlisted)[{file->parent, key}] += sidecars;
    }
    return *m_unlisted;
}

QByteArray LeftSidecars::noteFor(const ItemRecord &file, const Identity &now, const QByteArray &path,
    quint32 folderBefore, const QByteArray &oldFolder) const
{
    const Identity current = inFormerZone(now, file);
    if (!Identity::of(file).isUnchanged(current))
        return {};
    const QStringList there = sidecarsWithValues(fileNameText(path));
    if ((there.isEmpty() && !hadSidecars(file)) || !std::ranges::all_of(there, [&](const QString &one) {
            return isOfAnother(file, one, folderBefore);
        }))
        return {};
    const QByteArray earlier = fieldOfItem(m_items.data(), file.id, leftSidecarsField).toByteArray();
    if (!earlier.isEmpty())
        return earlier;
    const QByteArray name = m_items.diskName(file).toByteArray().replace('/', ':');
    QByteArrayList formerPaths;
    if (Identity::of(m_items.data(), file.id).isItself(current))
        formerPaths = {m_source.path + m_items.pathOf(file), oldFolder + '/' + name};
    for (const QByteArray &formerPath : std::as_const(formerPaths)) {
        QStringList sidecars = sidecarsThatFollow(fileNameText(formerPath));
        sidecars.removeIf([&](const QString &sidecar) { return !isAsKnown(file, sidecar); });
        if (!sidecars.isEmpty())
            return LeftSidecarsNote{formerPath.sliced(m_source.path.size()), sizesAndDates(sidecars)}
                .encode();
    }
    return LeftSidecarsNote().encode();
}
