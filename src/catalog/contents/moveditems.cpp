#include "catalog/contents/moveditems.h"

#include "catalog/contents/childrenindex.h"
#include "catalog/contents/itemvalues.h"
#include "catalog/contents/zonechange.h"
#include "catalog/records/exifrecord.h"
#include "catalog/records/id3record.h"
#include "catalog/records/itemdetails.h"
#include "core/base/ascii.h"
#include "core/text/strings.h"

#include <QHash>
#include <QSet>
#include <algorithm>
#include <array>
#include <optional>
#include <ranges>
#include <tuple>

namespace {
constexpr size_t mostAlike = 100; // these limit the time for thousands of files that look the same
constexpr size_t mostTwins = 1000;

// What a catalog knows about the picture or sound in a file. 0 is unknown.
struct Shot {
    quint64 captured = 0; // with seconds
    std::array<double, 4> exposure = {};
    quint64 format = 0; // kind of file, width and height
    quint64 thumbnail = 0; // its size, which is hardly ever the same for two different photos
    quint32 sound = 0; // kind and duration of a song, which stay the same when its tags are edited
    QByteArray title;

    static Shot of(const ItemData &data, quint32 item, quint64 thumbnail);
    bool hasExposureOf(const Shot &other) const;
};

Shot Shot::of(const ItemData &data, quint32 item, quint64 thumbnail)
{
    Shot shot{.thumbnail = thumbnail};
    const QByteArray details = fieldOfItem(data, item, ItemField::Details).toByteArray();
    shot.captured = ItemDetails::decode(details).number(ItemDetail::CaptureDate);
    if (const auto media = miGetCatItemMediaInfo(data, item)) {
        shot.format = quint64(media->tmmiType) << 32 | media->tmmiSortValue2;
        if (miIsAudioMediaInfo(*media) && media->tmmiSortValue1)
            shot.sound = quint32(media->tmmiType) << 16 | media->tmmiSortValue1;
    }
    if (shot.sound)
        shot.title = mp3StoredText(fieldOfItem(data, item, ItemField::Id3), Id3Text::Title).toByteArray();
    const auto quotient = [](PackedRational value) {
        return denominatorOf(value) ? double(numeratorOf(value)) / denominatorOf(value) : 0;
    };
    if (const auto exif = exifDataRecord::decodeNumbers(fieldOfItem(data, item, ItemField::Exif)))
        shot.exposure = {quotient(exif->exifExposureTime), quotient(exif->exifFNumber),
            double(exif->exifISOSpeedRating), double(exif->exifFocalLength)};
    return shot;
}

// Programs write the same fraction in different ways.
bool Shot::hasExposureOf(const Shot &other) const
{
    constexpr double tolerance = 0.01;
    for (size_t i = 0; i < exposure.size(); ++i) {
        const double a = exposure[i], b = other.exposure[i];
        if (a && b && std::abs(a - b) > tolerance * b)
            return false;
    }
    return true;
}

bool showTheSame(const Shot &a, const Shot &b)
{
    return a.thumbnail && a.thumbnail == b.thumbnail && a.format == b.format
        && (a.captured == b.captured || a.hasExposureOf(b));
}

// People can change a photo's capture date, but then its picture stays the same.
bool areDifferentPhotos(const Shot &a, const Shot &b)
{
    return a.captured && b.captured && (a.captured != b.captured || !a.hasExposureOf(b))
        && !showTheSame(a, b);
}

bool hasSameContent(const ItemRecord &a, const ItemRecord &b)
{
    return a.size() == b.size() && a.modified == b.modified;
}

// Compares what doesn't change when an item is renamed, moved or restored from a backup. A folder's
// modification date changes with its contents, so it doesn't count.
bool hasSameFacts(const ItemRecord &a, const ItemRecord &b)
{
    return a.isFolder() == b.isFolder() && a.isOneFile() == b.isOneFile()
        && (!a.isOneFile() || hasSameContent(a, b))
        && (a.created == b.created || (a.isOneFile() && a.modified));
}

// For finding items with the same facts quickly.
struct Facts {
    quint32 size; // its lower half
    TMTime date;
    auto operator<=>(const Facts &) const = default;

    static Facts of(const ItemRecord &item)
    {
        return item.isOneFile() ? Facts{item.sizeLow, item.modified} : Facts{~0U, item.created};
    }
};

// Whether a program may have kept a file under this name while it edited it, such as "a.jpg_original",
// "a.jpg~" or "a copy.jpg". But "a_2.jpg" is more likely another photo.
bool isNameOfBackup(const QByteArray &backup, const QByteArray &name)
{
    const qsizetype dot = name.lastIndexOf('.');
    const QByteArray stem = dot > 0 ? name.first(dot) : name;
    if (name.startsWith(backup) || !backup.startsWith(stem))
        return false;
    const QByteArray rest = backup.sliced(stem.size());
    return QByteArrayView("._-~ (").contains(rest.left(1))
        && (rest.size() < 2 || rest[1] < '0' || rest[1] > '9');
}

// Photos of a burst can share their capture date. If another one comes to the disk later, it has its own size
// and creation date, but the same modification date, which most edits would have changed.
bool isAnotherOfItsBurst(const ItemRecord &before, const ItemRecord &now)
{
    return before.created != now.created && before.modified == now.modified && before.size() != now.size();
}
}

// One of the two versions of the catalog. Both find their items in the other one by the same rules.
class MovedItems::Version {
public:
    Version(const ItemData &data, ThumbnailSize thumbnailSize)
        : m_data(data)
        , m_children(data.items)
        , m_thumbnailSize(std::move(thumbnailSize))
    {
    }
    void compareWith(Version &other) { m_other = &other; }

    const ItemRecord *record(quint32 item) const { return m_data.record(item); }
    QByteArray name(quint32 item) const;
    const Shot &shot(quint32 item);
    // The item that has its name and folder in the other version. The folder itself may have been renamed or
    // moved.
    quint32 inItsPlace(quint32 item);
    quint32 withNameAndSize(quint32 file); // 0 if there are several
    bool hasStayed(quint32 item); // the same file is in its place
    // The one file that is most likely the same. 0 if several are equally likely.
    quint32 closest(quint32 file);
    // Some programs leave a copy of the old file beside the one they edit.
    std::vector<quint32> backups(quint32 file); // in the other version
    quint32 originalOfBackup(quint32 file);
    bool hasCopy(quint32 file); // anywhere in the other version
    bool isRenamedCopy(quint32 file); // of a file with another name in the other version
    bool isCopiedPhoto(quint32 file); // the same, but it may have the same name and a new date
    bool hasLeft(quint32 file); // it is in the other version, but under a name that no backup would have
    bool isBackupOf(quint32 file, quint32 otherFile) const
    {
        return isNameOfBackup(name(file), m_other->name(otherFile));
    }
    // Backups are named after the old file, or after the edited one if people have renamed that.
    bool isBackupOfEither(quint32 file, quint32 otherFile, quint32 edited) const
    {
        return isBackupOf(file, otherFile) || isNameOfBackup(name(file), name(edited));
    }
    bool isOrHasBackup(quint32 file, quint32 otherFile) const
    {
        return isBackupOf(file, otherFile) || m_other->isBackupOf(otherFile, file);
    }

private:
    struct Likeness {
        Facts facts;
        quint32 item;
        auto operator<=>(const Likeness &) const = default;
    };
    // Each value outweighs what could speak for another file without it.
    static constexpr int sameFacts = 32, sameCaptureDate = 8, samePicture = 8, sameSound = 8, sameName = 3,
                         sameTitle = 3, sameCreation = 2, samePlace = 1;
    struct Pair {
        int likeness;
        quint32 here, there;
    };

    quint32 childNamed(quint32 folder, const QByteArray &name, bool isFolder);
    quint32 namesake(quint32 item);
    std::vector<quint32> twins(const ItemRecord &item);
    std::vector<quint32> copies(quint32 file);
    const std::vector<Likeness> &likenesses();
    std::span<const Likeness> ofSize(quint32 size);
    quint32 recognizeFolder(quint32 folder, quint32 namesake);
    quint32 recognizeArchive(quint32 archive, quint32 namesake);
    quint32 movedArchive(quint32 archive);
    bool sharesFiles(quint32 folder, quint32 otherFolder);
    bool hasEditedPhotosOf(quint32 folder, quint32 otherFolder);
    bool hasStayedAs(quint32 folder, quint32 namesake);
    quint32 whereFilesAre(quint32 folder);
    quint32 exchangedFolder(quint32 folder);
    quint32 renamedFolder(quint32 folder);
    QByteArrayList lastingFacts(quint32 file);
    QList<quint32> filesWith(const QByteArray &lastingFact);
    std::vector<quint32> candidates(quint32 file);
    void matchWithRivals(quint32 file);
    void preferEditedFiles(std::vector<Pair> &pairs) const;
    int likeness(quint32 file, quint32 otherFile);

    const ItemData m_data;
    const ChildrenIndex m_children;
    const ThumbnailSize m_thumbnailSize;
    Version *m_other = nullptr;
    QHash<quint32, Shot> m_shots;
    QHash<quint32, QHash<QByteArray, quint32>> m_names; // the contents of the folders searched so far
    QHash<quint32, bool> m_copied;
    QHash<quint32, quint32> m_places, m_closest, m_whereFilesAre; // results in the other version
    std::vector<Likeness> m_likenesses; // of all items; filled when the first one isn't in its place
    std::optional<QMultiHash<QByteArray, quint32>> m_edited; // new or changed files by each lasting fact
};

// An update converts the MacRoman names of old catalogs to UTF-8. Some disks change how accents are stored.
QByteArray MovedItems::Version::name(quint32 item) const
{
    const QByteArray name = itemNameOnDisk(m_data, item);
    if (isAscii(name))
        return name;
    const QString text = isValidUtf8(name) ? QString::fromUtf8(name) : PMRStringFromMacRoman(name);
    return text.normalized(QString::NormalizationForm_C).toUtf8();
}

const Shot &MovedItems::Version::shot(quint32 item)
{
    const auto known = m_shots.constFind(item);
    return known != m_shots.constEnd() ? *known
                                       : *m_shots.insert(item, Shot::of(m_data, item, m_thumbnailSize(item)));
}

quint32 MovedItems::Version::childNamed(quint32 folder, const QByteArray &name, bool isFolder)
{
    auto names = m_names.find(folder);
    if (names == m_names.end()) {
        names = m_names.insert(folder, {});
        for (const quint32 child : m_children.children(folder))
            names->insert(this->name(child), child);
    }
    const ItemRecord *found = record(names->value(name));
    return found && found->isFolder() == isFolder ? found->id : 0;
}

quint32 MovedItems::Version::namesake(quint32 item)
{
    const ItemRecord &record = *m_data.record(item);
    const quint32 folder = record.parent ? inItsPlace(record.parent) : 0;
    return folder || !record.parent ? m_other->childNamed(folder, name(item), record.isFolder()) : 0;
}

quint32 MovedItems::Version::inItsPlace(quint32 item)
{
    if (const auto known = m_places.constFind(item); known != m_places.constEnd())
        return *known;
    const ItemRecord *record = m_data.record(item);
    m_places.insert(item, 0); // so that loops of folders end
    const quint32 found = !record ? 0
        : !record->isFolder()     ? namesake(item)
        : record->isOneFile()     ? recognizeArchive(item, namesake(item))
                                  : recognizeFolder(item, namesake(item));
    m_places.insert(item, found);
    return found;
}

bool MovedItems::Version::hasStayed(quint32 item)
{
    const ItemRecord *here = record(item), *there = m_other->record(inItsPlace(item));
    if (!there || there->isFolder())
        return there;
    // Photos of a burst can have the same size and date.
    const bool havePictures = here->flags & there->flags & ItemFlag::HasBlocks;
    return hasSameContent(*here, *there)
        && (!havePictures || m_thumbnailSize(item) == m_other->m_thumbnailSize(there->id));
}

const std::vector<MovedItems::Version::Likeness> &MovedItems::Version::likenesses()
{
    if (m_likenesses.empty()) {
        m_likenesses.reserve(m_data.count());
        memWalkDynArray(m_data.items, [&](quint64, const void *entry) {
            const auto &item = *static_cast<const ItemRecord *>(entry);
            m_likenesses.push_back({Facts::of(item), item.id});
            return true;
        });
        std::ranges::sort(m_likenesses);
    }
    return m_likenesses;
}

// Items of this version with the same facts as one of the other version.
std::vector<quint32> MovedItems::Version::twins(const ItemRecord &item)
{
    std::vector<quint32> found;
    const auto alike = std::ranges::equal_range(likenesses(), Facts::of(item), {}, &Likeness::facts);
    for (auto at = alike.begin(); at != alike.end() && found.size() < mostTwins; ++at) {
        if (hasSameFacts(item, *record(at->item)))
            found.push_back(at->item);
    }
    return found;
}

// Files of the other version with the same content. Photos of a camera that doesn't compress them have the
// same size, so their pictures count, too. So do the titles of songs.
std::vector<quint32> MovedItems::Version::copies(quint32 file)
{
    std::vector<quint32> found = m_other->twins(*record(file));
    std::erase_if(found, [&](quint32 twin) {
        const Shot &own = shot(file), &other = m_other->shot(twin);
        return (own.captured && other.captured && own.captured != other.captured)
            || (own.thumbnail && other.thumbnail && own.thumbnail != other.thumbnail)
            || (own.sound && own.title != other.title);
    });
    return found;
}

std::span<const MovedItems::Version::Likeness> MovedItems::Version::ofSize(quint32 size)
{
    return std::ranges::equal_range(
        likenesses(), size, {}, [](const Likeness &item) { return item.facts.size; });
}

quint32 MovedItems::Version::withNameAndSize(quint32 file)
{
    quint32 found = 0;
    const std::span alike = m_other->ofSize(record(file)->sizeLow);
    if (record(file)->isFolder() || alike.size() > mostAlike)
        return 0;
    for (const Likeness &other : alike) {
        if (m_other->name(other.item) == name(file)) {
            if (found)
                return 0;
            found = other.item;
        }
    }
    return found;
}

std::vector<quint32> MovedItems::Version::backups(quint32 file)
{
    const quint32 edited = closest(file) ? closest(file) : inItsPlace(file);
    std::vector<quint32> found = edited ? copies(file) : std::vector<quint32>();
    const quint32 oldFolder = inItsPlace(record(file)->parent);
    std::erase_if(found, [&](quint32 twin) {
        const quint32 folder = m_other->record(twin)->parent;
        return twin == edited || (folder != oldFolder && folder != m_other->record(edited)->parent)
            || !m_other->isBackupOfEither(twin, file, edited);
    });
    return found;
}

quint32 MovedItems::Version::originalOfBackup(quint32 file)
{
    const std::vector<quint32> originals = copies(file);
    const auto found = std::ranges::find_if(originals,
        [&](quint32 original) { return std::ranges::count(m_other->backups(original), file) > 0; });
    return found == originals.end() ? 0 : *found;
}

bool MovedItems::Version::hasCopy(quint32 file)
{
    return !copies(file).empty();
}

bool MovedItems::Version::isRenamedCopy(quint32 file)
{
    const std::vector<quint32> found = copies(file);
    return record(file)->size() > 0 && !found.empty()
        && std::ranges::none_of(found, [&](quint32 copy) { return m_other->name(copy) == name(file); });
}

bool MovedItems::Version::isCopiedPhoto(quint32 file)
{
    const auto known = m_copied.constFind(file);
    if (known != m_copied.constEnd())
        return *known;
    const Shot &own = shot(file);
    const bool isCopied = own.captured
        && std::ranges::any_of(
            m_other->ofSize(record(file)->sizeLow) | std::views::take(mostTwins), [&](const Likeness &other) {
                const Shot &shown = m_other->shot(other.item);
                return shown.captured == own.captured && showTheSame(shown, own);
            });
    return *m_copied.insert(file, isCopied);
}

bool MovedItems::Version::hasLeft(quint32 file)
{
    std::vector<quint32> found = copies(file);
    if (shot(file).thumbnail) // without one, a file could be another photo
        std::erase_if(found, [&](quint32 copy) { return !m_other->shot(copy).thumbnail; });
    return record(file)->size() > 0 && !found.empty()
        && std::ranges::none_of(found, [&](quint32 copy) { return m_other->isBackupOf(copy, file); });
}

bool MovedItems::Version::sharesFiles(quint32 folder, quint32 otherFolder)
{
    return std::ranges::any_of(m_children.children(folder), [&](quint32 child) {
        const ItemRecord &record = *m_data.record(child);
        const quint32 there = m_other->childNamed(otherFolder, name(child), record.isFolder());
        return there
            && (record.isFolder() ? sharesFiles(child, there)
                                  : hasSameContent(record, *m_other->record(there)));
    });
}

// In folders that exchanged their names, photos of a burst can have the same names and dates, too. But these
// have copies in both versions.
bool MovedItems::Version::hasEditedPhotosOf(quint32 folder, quint32 otherFolder)
{
    return std::ranges::any_of(m_children.children(folder), [&](quint32 child) {
        const quint32 there = m_other->childNamed(otherFolder, name(child), false);
        return there && !record(child)->isFolder() && shot(child).captured
            && shot(child).captured == m_other->shot(there).captured
            && !(hasCopy(child) && m_other->hasCopy(there));
    });
}

// People may have copied all photos to another folder before they edited them. Where creation dates don't
// tell which folder is the copy, it's the one with the new name.
bool MovedItems::Version::hasStayedAs(quint32 folder, quint32 namesake)
{
    return sharesFiles(folder, namesake)
        || (record(folder)->created == m_other->record(namesake)->created
            && hasEditedPhotosOf(folder, namesake));
}

// In which folder of the other version most of this folder's files are. 0 if that isn't clear.
quint32 MovedItems::Version::whereFilesAre(quint32 folder)
{
    if (const auto known = m_whereFilesAre.constFind(folder); known != m_whereFilesAre.constEnd())
        return *known;
    constexpr size_t sampleSize = 32;
    const std::span<const quint32> children = m_children.children(folder);
    QHash<quint32, size_t> votes;
    size_t cast = 0;
    for (size_t i = 0; i < children.size(); i += children.size() / sampleSize + 1) {
        const ItemRecord &child = *record(children[i]);
        std::vector<quint32> found;
        if (!child.isFolder())
            found = m_other->twins(child);
        else if (const quint32 there = whereFilesAre(child.id))
            found = {there};
        if (!child.isFolder())
            std::erase_if(found, [&](quint32 twin) {
                return m_other->name(twin) != name(child.id) && !isOrHasBackup(child.id, twin);
            });
        // Damaged catalogs can have files without a folder.
        std::erase_if(found, [&](quint32 there) {
            const quint32 parent = m_other->record(there)->parent;
            return parent && !m_other->record(parent);
        });
        for (const quint32 there : found)
            ++votes[m_other->record(there)->parent];
        cast += found.empty() ? 0 : 1;
    }
    quint32 found = 0;
    for (auto vote = votes.constBegin(); vote != votes.constEnd(); ++vote) {
        if (2 * vote.value() > cast)
            found = vote.key();
    }
    m_whereFilesAre.insert(folder, found);
    return found;
}

// An archive or disk image is one file on the disk. Its contents tell less, because they may be in several.
quint32 MovedItems::Version::recognizeArchive(quint32 archive, quint32 namesake)
{
    if (namesake && hasSameContent(*record(archive), *m_other->record(namesake)))
        return namesake;
    if (const quint32 moved = movedArchive(archive))
        return moved;
    return namesake && m_other->movedArchive(namesake) ? 0 : namesake;
}

// The only one with the same size and date that isn't in its old place.
quint32 MovedItems::Version::movedArchive(quint32 archive)
{
    const auto movedTwins = [](Version &version, const ItemRecord &item) {
        std::vector<quint32> found = version.twins(item);
        std::erase_if(found, [&](quint32 twin) {
            const quint32 inPlace = version.namesake(twin);
            return inPlace && hasSameContent(*version.record(twin), *version.m_other->record(inPlace));
        });
        return found;
    };
    const std::vector<quint32> found = movedTwins(*m_other, *record(archive));
    return found.size() == 1 && movedTwins(*this, *m_other->record(found.front())).size() == 1 ? found.front()
                                                                                               : 0;
}

// If people have exchanged the names of two folders, each still has its files and its creation date. A folder
// whose files were just moved into another one stays where it is.
quint32 MovedItems::Version::recognizeFolder(quint32 folder, quint32 namesake)
{
    if (namesake && hasStayedAs(folder, namesake))
        return namesake;
    if (const quint32 partner = exchangedFolder(folder))
        return partner;
    if (!namesake)
        return renamedFolder(folder);
    return m_other->exchangedFolder(namesake) ? 0 : namesake;
}

quint32 MovedItems::Version::exchangedFolder(quint32 folder)
{
    const quint32 there = whereFilesAre(folder);
    if (!there || record(folder)->created != m_other->record(there)->created
        || m_other->whereFilesAre(there) != folder)
        return 0;
    const quint32 namesake = m_other->namesake(there);
    return namesake && m_other->hasStayedAs(there, namesake) ? 0 : there;
}

// For folders without files that could tell more.
quint32 MovedItems::Version::renamedFolder(quint32 folder)
{
    const ItemRecord &before = *record(folder);
    if (!before.created)
        return 0;
    const quint32 parent = before.parent ? inItsPlace(before.parent) : 0;
    std::vector<quint32> namesakes, neighbors;
    for (const quint32 found : m_other->twins(before)) {
        if (m_other->namesake(found))
            continue;
        if (m_other->name(found) == name(folder))
            namesakes.push_back(found);
        else if (m_other->record(found)->parent == parent && (parent || !before.parent))
            neighbors.push_back(found);
    }
    if (!namesakes.empty())
        return namesakes.size() == 1 ? namesakes.front() : 0;
    if (neighbors.size() != 1)
        return 0;
    // If several similar folders are missing here, we can't tell which of them was renamed.
    const auto isMissingHere = [&](quint32 other) {
        return record(other)->parent == before.parent && !namesake(other);
    };
    return std::ranges::count_if(twins(before), isMissingHere) == 1 ? neighbors.front() : 0;
}

// What usually stays the same when a program edits a file: the capture date; and the name with the thumbnail
// or with the creation date.
QByteArrayList MovedItems::Version::lastingFacts(quint32 file)
{
    QByteArrayList facts;
    const Shot &taken = shot(file);
    if (taken.captured)
        facts << QByteArray::number(taken.captured);
    if (taken.thumbnail)
        facts << QByteArray::number(taken.thumbnail) + '*' + name(file);
    const TMTime created = record(file)->created;
    if (created)
        facts << QByteArray::number(created) + '/' + name(file);
    // Programs for music edit the tags of a song, rename it and move it, all at once.
    if (taken.sound && created)
        facts << QByteArray::number(taken.sound) + '@' + QByteArray::number(created);
    if (taken.sound && !taken.title.isEmpty())
        facts << QByteArray::number(taken.sound) + ' ' + taken.title;
    return facts;
}

QList<quint32> MovedItems::Version::filesWith(const QByteArray &lastingFact)
{
    if (!m_edited) {
        m_edited.emplace();
        const std::vector<Likeness> &own = likenesses(), &others = m_other->likenesses();
        for (auto at = own.begin(); at != own.end();) {
            const auto alike = std::ranges::equal_range(at, own.end(), at->facts, {}, &Likeness::facts);
            const auto there = std::ranges::equal_range(others, at->facts, {}, &Likeness::facts);
            // Otherwise, its size, dates and name tell enough.
            if (alike.size() > 1 || there.size() != 1
                || name(at->item) != m_other->name(there.front().item)) {
                for (const Likeness &one : alike) {
                    if (record(one.item)->isFolder())
                        continue;
                    for (const QByteArray &fact : lastingFacts(one.item))
                        m_edited->insert(fact, one.item);
                }
            }
            at = alike.end();
        }
    }
    return m_edited->values(lastingFact);
}

// The higher, the more likely it is the same file. 0 rules it out.
int MovedItems::Version::likeness(quint32 file, quint32 otherFile)
{
    const ItemRecord &a = *record(file), &b = *m_other->record(otherFile);
    const Shot shotA = shot(file), shotB = m_other->shot(otherFile);
    const bool isInPlace = inItsPlace(file) == otherFile;
    const bool hasSameName = name(file) == m_other->name(otherFile);
    const bool isUnedited = hasSameFacts(a, b);
    const bool hasOtherDate = shotA.captured && shotB.captured && shotA.captured != shotB.captured;
    const bool isOther = (a.flags ^ b.flags) & ItemFlag::Archive || areDifferentPhotos(shotA, shotB)
        || (isUnedited ? hasOtherDate : !shotA.captured != !shotB.captured)
        || (!hasSameName && isUnedited && a.size() == 0)
        || (!hasSameName && isAnotherOfItsBurst(a, b) && !showTheSame(shotA, shotB))
        || (!isUnedited && (hasLeft(file) || m_other->hasLeft(otherFile)))
        || (!isUnedited && !showTheSame(shotA, shotB)
            && (isCopiedPhoto(file) || m_other->isCopiedPhoto(otherFile)));
    if (isOther)
        return isInPlace ? samePlace : 0;
    return (isUnedited ? sameFacts : 0)
        + (shotA.captured && shotA.captured == shotB.captured ? sameCaptureDate : 0)
        + (showTheSame(shotA, shotB) ? samePicture : 0) + (hasSameName ? sameName : 0)
        + (shotA.sound && shotA.sound == shotB.sound ? sameSound : 0)
        + (!shotA.title.isEmpty() && shotA.title == shotB.title ? sameTitle : 0)
        + (a.created && a.created == b.created ? sameCreation : 0) + (isInPlace ? samePlace : 0);
}

std::vector<quint32> MovedItems::Version::candidates(quint32 file)
{
    const quint32 inPlace = inItsPlace(file);
    const auto limit = [&](std::vector<quint32> &files) {
        std::erase_if(files, [&](quint32 other) { return other == inPlace || m_other->hasStayed(other); });
        if (files.size() > mostAlike && shot(file).thumbnail)
            std::erase_if(
                files, [&](quint32 other) { return !showTheSame(shot(file), m_other->shot(other)); });
        if (files.size() > mostAlike)
            std::erase_if(files, [&](quint32 other) { return m_other->name(other) != name(file); });
        if (files.size() > mostAlike)
            files.clear();
    };
    std::vector<quint32> found, edited;
    if (record(file)->modified || record(file)->created)
        found = m_other->twins(*record(file));
    for (const QByteArray &fact : lastingFacts(file))
        std::ranges::copy(m_other->filesWith(fact), std::back_inserter(edited));
    limit(found);
    limit(edited);
    std::ranges::copy(edited, std::back_inserter(found));
    std::ranges::sort(found);
    found.erase(std::ranges::unique(found).begin(), found.end());
    if (inPlace)
        found.push_back(inPlace);
    return found;
}

// A program may have edited a file and kept the original beside it. Then the original is exactly like the old
// file, but people go on with the edited one.
void MovedItems::Version::preferEditedFiles(std::vector<Pair> &pairs) const
{
    QMultiHash<quint32, Pair> here, there;
    for (const Pair &pair : pairs) {
        if (pair.likeness >= sameCaptureDate) {
            here.insert(pair.here, pair);
            there.insert(pair.there, pair);
        }
    }
    for (Pair &pair : pairs) {
        if (pair.likeness < sameFacts)
            continue;
        for (const Pair &edited : there.values(pair.there)) {
            if (edited.here != pair.here && isBackupOfEither(pair.here, pair.there, edited.here))
                pair.likeness = std::min(pair.likeness, edited.likeness - 1);
        }
        for (const Pair &edited : here.values(pair.here)) {
            if (edited.there != pair.there && m_other->isBackupOfEither(pair.there, pair.here, edited.there))
                pair.likeness = std::min(pair.likeness, edited.likeness - 1);
        }
    }
}

// Two files are the same if neither of them is more like a third one that is still free. So this looks at all
// files that compete with each other, such as those of a burst, and begins with the pairs that are most
// alike.
void MovedItems::Version::matchWithRivals(quint32 file)
{
    std::vector<Pair> pairs;
    std::vector<std::pair<Version *, quint32>> rivals{{this, file}};
    QSet<std::pair<Version *, quint32>> known{rivals.front()};
    m_closest.insert(file, 0);
    for (size_t i = 0; i < rivals.size(); ++i) {
        const auto [version, item] = rivals[i];
        for (const quint32 other : version->candidates(item)) {
            const std::pair rival(version->m_other, other);
            const int points = version->likeness(item, other);
            if (points == 0 || (rival.first->m_closest.contains(other) && !known.contains(rival)))
                continue; // different, or already matched
            if (!rival.first->m_closest.contains(other)) {
                rival.first->m_closest.insert(other, 0);
                rivals.push_back(rival);
                known.insert(rival);
            }
            pairs.push_back(version == this ? Pair{points, item, other} : Pair{points, other, item});
        }
    }
    const auto order = [](const Pair &pair) { return std::tuple(-pair.likeness, pair.here, pair.there); };
    std::ranges::sort(pairs, {}, order);
    pairs.erase(std::ranges::unique(pairs, {}, order).begin(), pairs.end());
    preferEditedFiles(pairs);
    std::ranges::sort(pairs, {}, order);
    QSet<quint32> takenHere, takenThere;
    for (auto at = pairs.begin(); at != pairs.end();) {
        const auto end = std::ranges::find_if(
            at, pairs.end(), [&](const Pair &pair) { return pair.likeness != at->likeness; });
        QHash<quint32, int> here, there; // in how many equally likely pairs each file is
        std::vector<Pair> open;
        std::copy_if(at, end, std::back_inserter(open), [&](const Pair &pair) {
            return !takenHere.contains(pair.here) && !takenThere.contains(pair.there);
        });
        for (const Pair &pair : open) {
            ++here[pair.here];
            ++there[pair.there];
        }
        for (const Pair &pair : open) {
            takenHere.insert(pair.here);
            takenThere.insert(pair.there);
            if (here[pair.here] == 1 && there[pair.there] == 1) {
                m_closest.insert(pair.here, pair.there);
                m_other->m_closest.insert(pair.there, pair.here);
            }
        }
        at = end;
    }
}

quint32 MovedItems::Version::closest(quint32 file)
{
    if (!m_closest.contains(file))
        matchWithRivals(file);
    return m_closest.value(file);
}

MovedItems::MovedItems(const ItemData &before, const ItemData &now, const ThumbnailSize &sizeNow)
{
    compare(before, now, sizeNow);
    const auto counterpart = [this](quint32 item) {
        const quint32 inPlace = m_before->inItsPlace(item);
        return inPlace ? inPlace : m_before->withNameAndSize(item);
    };
    if (const std::optional<ItemData> corrected = inCurrentZone(before, now, counterpart))
        compare(*corrected, now, sizeNow);
}

void MovedItems::compare(const ItemData &before, const ItemData &now, const ThumbnailSize &sizeNow)
{
    const auto storedSize = [](const ItemData &data) {
        return [data](quint32 item) { return quint64(findBlock(data, item, BlockType::Thumbnail).length); };
    };
    m_before = std::make_unique<Version>(before, storedSize(before));
    m_now = std::make_unique<Version>(now, sizeNow ? sizeNow : storedSize(now));
    m_before->compareWith(*m_now);
    m_now->compareWith(*m_before);
}

MovedItems::MovedItems(MovedItems &&) noexcept = default;
MovedItems::~MovedItems() = default;

// Whether the old file is certainly somewhere else than in `now`.
bool MovedItems::hasMovedElsewhere(quint32 before, quint32 now)
{
    const quint32 elsewhere = m_before->closest(before);
    return (elsewhere && elsewhere != now) || m_before->hasCopy(before);
}

quint32 MovedItems::formerly(quint32 item, quint32 likely)
{
    const ItemRecord *record = m_now->record(item);
    if (!record)
        return 0;
    quint32 inPlace = m_now->inItsPlace(item);
    if (record->isFolder() || m_now->hasStayed(item))
        return inPlace;
    if (const quint32 original = m_now->originalOfBackup(item))
        return original;
    const quint32 closest = m_now->closest(item);
    if (closest && closest != inPlace)
        return isRestored(inPlace, closest, item) ? inPlace : closest;
    const ItemRecord *likelyRecord = inPlace ? nullptr : m_before->record(likely);
    if (likelyRecord && (!m_before->inItsPlace(likely) || hasSameContent(*likelyRecord, *record)))
        inPlace = likely;
    if (!inPlace)
        return 0;
    // People edit a photo in its place, even its capture date. But they don't change its exposure. And
    // editors keep a copy of the original under another name, so what people wrote belongs to both.
    const Shot before = m_before->shot(inPlace), now = m_now->shot(item);
    const bool isEdited =
        !areDifferentPhotos(before, now) || (before.hasExposureOf(now) && !hasMovedElsewhere(inPlace, item));
    const bool isOneShot = before.captured && before.captured == now.captured;
    const bool looksOther = !showTheSame(before, now);
    if (isOneShot && looksOther && m_before->hasLeft(inPlace)
        && m_before->record(inPlace)->modified == record->modified)
        return 0; // another photo of its burst
    const bool isCopy = ((looksOther || !isOneShot) && m_now->isRenamedCopy(item))
        || (looksOther && !isOneShot && m_now->isCopiedPhoto(item));
    return isEdited && !isCopy ? inPlace : 0;
}

// Programs can replace an edited photo with the original that they had kept under another name.
bool MovedItems::isRestored(quint32 edited, quint32 backup, quint32 now)
{
    return edited && isNameOfBackup(m_before->name(backup), m_before->name(edited))
        && !hasMovedElsewhere(edited, now) && !areDifferentPhotos(m_before->shot(edited), m_now->shot(now));
}

std::vector<quint32> MovedItems::findAll(quint32 item)
{
    const ItemRecord *record = m_before->record(item);
    const quint32 inPlace = record ? m_before->inItsPlace(item) : 0;
    if (!record || record->isFolder() || m_before->hasStayed(item))
        return inPlace ? std::vector{inPlace} : std::vector<quint32>();
    std::vector<quint32> possible = m_before->backups(item), found;
    possible.insert(possible.begin(), {inPlace, m_before->closest(item)});
    for (const quint32 now : possible) {
        if (now && formerly(now) == item && !std::ranges::count(found, now))
            found.push_back(now);
    }
    return found;
}

quint32 MovedItems::find(quint32 item)
{
    const std::vector<quint32> found = findAll(item);
    return found.empty() ? 0 : found.front();
}
