#include "catalog/versions/moveditems.h"

#include "catalog/contents/readagain.h"
#include "catalog/versions/copiedfiles.h"
#include "catalog/versions/filematches.h"
#include "catalog/versions/zonechange.h"
#include "core/files/backupnames.h"
#include "core/files/fileengine.h"
#include "core/files/sidecars.h"

#include <algorithm>

// Both versions, and what was found out about them so far.
class MovedItems::Comparison {
public:
    Comparison(const ItemData &before, const Thumbnails &thumbnailsBefore, const ItemData &now,
        const Thumbnails &thumbnailsNow, TMTime updated);

    ComparedItem before(quint32 item) { return m_before.item(item); }
    ComparedItem now(quint32 item) { return m_now.item(item); }
    ComparedItem likelyNow(const ComparedItem &before);
    ComparedItem formerly(const ComparedItem &now, const ComparedItem &likely);
    std::vector<ComparedItem> findAll(const ComparedItem &before);
    bool isUnclear(const ComparedItem &before);

private:
    ComparedItem mostLikelyFormer(const ComparedItem &now, const ComparedItem &likely);
    bool isBackupOfAnother(const ComparedItem &now, const ComparedItem &before);
    ComparedItem besideItsPhoto(const ComparedItem &sidecar);
    bool hasTakenNameOf(const ComparedItem &before, const ComparedItem &now);
    ComparedItem closestOrInPlace(const ComparedItem &before);
    std::vector<ComparedItem> backups(const ComparedItem &before);
    ComparedItem originalOfBackup(const ComparedItem &now);
    ComparedItem withSameComment(const ComparedItem &item);
    ComparedItem onlyUnknownFile(ComparedVersion &version, const QByteArray &comment);

    ComparedVersion m_before, m_now;
    FolderMatches m_folders;
    FileMatches m_files;
    QHash<QByteArray, std::pair<ComparedItem, ComparedItem>> m_withComment; // see withSameComment()
};

MovedItems::Comparison::Comparison(const ItemData &before, const Thumbnails &thumbnailsBefore,
    const ItemData &now, const Thumbnails &thumbnailsNow, TMTime updated)
    : m_before(before, thumbnailsBefore)
    , m_now(now, thumbnailsNow)
    , m_files(m_folders, updated)
{
    m_before.compareWith(m_now);
}

ComparedItem MovedItems::Comparison::formerly(const ComparedItem &now, const ComparedItem &likely)
{
    if (!now->isOneFile() || m_folders.hasStayed(now))
        return m_folders.inItsPlace(now);
    const ComparedItem before = mostLikelyFormer(now, likely);
    return before && isBackupOfAnother(now, before) ? ComparedItem() : before;
}

// A backup such as "1.jpg_original" belongs to the photo "1.jpg" beside it. If the catalog already has that
// photo's edited version, a missing one of the same burst can look just like the backup.
bool MovedItems::Comparison::isBackupOfAnother(const ComparedItem &now, const ComparedItem &before)
{
    const QByteArray photo = nameInBackup(now.name());
    const ComparedItem beside = photo.isEmpty() ? ComparedItem() : m_now.childNamed(now->parent, photo, true);
    if (!beside || !m_folders.hasStayed(beside) || m_folders.inItsPlace(now) == before)
        return false;
    const ComparedItem known = m_folders.inItsPlace(beside);
    return known != before && known.name() == photo;
}

ComparedItem MovedItems::Comparison::mostLikelyFormer(const ComparedItem &now, const ComparedItem &likely)
{
    if (const ComparedItem original = originalOfBackup(now))
        return original;
    if (const ComparedItem sidecar = besideItsPhoto(now))
        return sidecar;
    if (const ComparedItem closest = m_files.closest(now))
        return closest;
    ComparedItem inPlace = m_folders.inItsPlace(now);
    if (!inPlace && likely && (!m_folders.inItsPlace(likely) || hasSameContent(likely, now)))
        inPlace = likely;
    if (!inPlace)
        return withSameComment(now);
    return m_files.areDifferent(inPlace, now) || hasTakenNameOf(inPlace, now) ? ComparedItem() : inPlace;
}

// Programs leave people's comments with the file. If a document was edited and renamed, nothing else may be
// left by which it can be recognized. If it's unchanged, the update may only have tried the comment there.
ComparedItem MovedItems::Comparison::withSameComment(const ComparedItem &item)
{
    const QByteArray comment = item.comment();
    if (comment.isEmpty())
        return {};
    if (!m_withComment.contains(comment))
        m_withComment.insert(comment, {onlyUnknownFile(m_before, comment), onlyUnknownFile(m_now, comment)});
    const auto [before, now] = m_withComment.value(comment);
    if (before && now && before->size() && before.identity().isUnchanged(now.identity()))
        return {};
    return item == now ? before : item == before ? now : ComparedItem();
}

ComparedItem MovedItems::Comparison::onlyUnknownFile(ComparedVersion &version, const QByteArray &comment)
{
    ComparedItem found;
    for (const quint32 id : version.withComment(comment)) {
        const ComparedItem file = version.item(id);
        if (!file->isOneFile() || m_folders.inItsPlace(file) || m_files.closest(file))
            continue;
        if (found)
            return {};
        found = file;
    }
    return found;
}

// Programs rename photos together with their sidecars. So this is the one that the same photo has in the
// other version.
ComparedItem MovedItems::Comparison::besideItsPhoto(const ComparedItem &sidecar)
{
    const QByteArray name = sidecar.name(), stem = withoutExtension(name), end = name.sliced(stem.size());
    if (!isSidecar(name))
        return {};
    for (const ComparedItem &photo : sidecar.version->filesCalled(sidecar->parent, stem)) {
        if (isSidecar(photo.name()))
            continue;
        for (const ComparedItem &there :
            photo.version == &m_before ? findAll(photo) : std::vector{formerly(photo, {})}) {
            if (!there)
                continue;
            const QByteArray stemThere = photo.name() == stem ? there.name() : withoutExtension(there.name());
            if (const ComparedItem found = there.version->childNamed(there->parent, stemThere + end, true))
                return found;
        }
    }
    return {};
}

// Whether the old file was renamed or moved, and this is a new one with its old name, such as the next bill.
// If the old one has a new creation date, it's just a copy. If it was edited, too, the new one may still be a
// part of it.
bool MovedItems::Comparison::hasTakenNameOf(const ComparedItem &before, const ComparedItem &now)
{
    const ComparedItem moved = m_files.closest(before);
    if (!moved || moved == now || hasSameContent(before, now) || isNameOfBackup(moved.name(), before.name()))
        return false;
    if (hasSameContent(before, moved))
        return before.isItself(moved);
    const bool isCopy = before->size() == moved->size(); // with a new modification date
    return !(isCopy && before.shot().hasDateOf(now.shot()))
        && !ScanMatches({before}, {now}, m_folders).areSurelySame(before, now);
}

ComparedItem MovedItems::Comparison::closestOrInPlace(const ComparedItem &before)
{
    const ComparedItem closest = m_files.closest(before);
    return closest ? closest : m_folders.inItsPlace(before);
}

// Some programs leave a copy of the old file beside the one they edit. What people wrote belongs to both.
std::vector<ComparedItem> MovedItems::Comparison::backups(const ComparedItem &before)
{
    const ComparedItem edited = closestOrInPlace(before);
    if (!edited)
        return {};
    std::vector<ComparedItem> found = copiesOf(before);
    std::erase_if(
        found, [&](const ComparedItem &copy) { return copy == edited || !isBackupOf(copy, before, edited); });
    return found;
}

// Photos of a burst can be so much alike that only the name of the backup tells whose it is. If several had
// that name, it's the one beside it, or else the one that was edited.
ComparedItem MovedItems::Comparison::originalOfBackup(const ComparedItem &now)
{
    std::vector<ComparedItem> originals = copiesOf(now);
    std::erase_if(originals, [&](const ComparedItem &original) {
        return closestOrInPlace(original) == now ? !isNameOfBackup(now.name(), original.name())
                                                 : std::ranges::count(backups(original), now) == 0;
    });
    std::erase_if(originals, [&, areSeveral = originals.size() > 1](const ComparedItem &original) {
        return areSeveral && !isNamedAfter(now, original, closestOrInPlace(original));
    });
    const auto likeliest = std::ranges::max_element(originals, {}, [&](const ComparedItem &original) {
        const ComparedItem edited = closestOrInPlace(original);
        return std::tuple(edited->parent == now->parent, !hasSameContent(original, edited), edited == now);
    });
    return likeliest == originals.end() ? ComparedItem() : *likeliest;
}

std::vector<ComparedItem> MovedItems::Comparison::findAll(const ComparedItem &before)
{
    const ComparedItem inPlace = m_folders.inItsPlace(before);
    if (!before->isOneFile() || m_folders.hasStayed(before))
        return inPlace ? std::vector{inPlace} : std::vector<ComparedItem>();
    std::vector<ComparedItem> possible = backups(before), found;
    possible.insert(possible.begin(),
        {inPlace, m_files.closest(before), besideItsPhoto(before), withSameComment(before)});
    for (const ComparedItem &now : possible) {
        if (now && formerly(now, {}) == before && !std::ranges::count(found, now))
            found.push_back(now);
    }
    return found;
}

bool MovedItems::Comparison::isUnclear(const ComparedItem &before)
{
    return before->isOneFile() && !m_folders.hasStayed(before) && m_files.isUnclear(before)
        && findAll(before).empty();
}

// A quick guess, which doesn't need the right dates.
ComparedItem MovedItems::Comparison::likelyNow(const ComparedItem &before)
{
    constexpr size_t most = 100; // limits the time for thousands of files with the same size
    const ComparedItem inPlace = m_folders.inItsPlace(before);
    if (inPlace && (!before->isOneFile() || inPlace->size() == before->size()))
        return inPlace;
    const std::span<const ComparedVersion::Entry> alike = m_now.ofSize(before->size());
    if (!before->isOneFile() || alike.size() > most)
        return {};
    ComparedItem found;
    for (const ComparedVersion::Entry &entry : alike) {
        const ComparedItem now = m_now.item(entry.item);
        if (now.name() != before.name())
            continue;
        if (found)
            return {};
        found = now;
    }
    return found;
}

MovedItems::MovedItems(const ItemData &before, const ItemData &now, quint32 firstNewID)
    : MovedItems(before, storedThumbnails(before), now, storedThumbnails(now), 0, firstNewID)
{
}

MovedItems::MovedItems(const ItemData &before, const Thumbnails &thumbnailsBefore, const ItemData &now,
    const Thumbnails &thumbnailsNow, MacSeconds updated, quint32 firstNewID)
    : m_before(before)
    , m_now(now)
    , m_thumbnailsBefore(thumbnailsBefore)
    , m_thumbnailsNow(thumbnailsNow)
    , m_updated(updated)
    , m_firstNewID(firstNewID)
{
}

MovedItems::MovedItems(MovedItems &&) noexcept = default;
MovedItems::~MovedItems() = default;

MovedItems::Comparison &MovedItems::compared()
{
    if (m_comparison)
        return *m_comparison;
    TMTime updated = convMacTime2TamblorTime(m_updated);
    const ItemData now = m_firstNewID ? withoutMissingFiles(m_now) : m_now; // new files can have their names
    const auto compare = [&](const ItemData &old) {
        m_comparison = std::make_unique<Comparison>(old, m_thumbnailsBefore, now, m_thumbnailsNow, updated);
    };
    compare(m_before);
    const auto current = [this](const ItemRecord &item) {
        const ComparedItem before = m_comparison->before(item.id),
                           found = before ? m_comparison->likelyNow(before) : before;
        return found ? std::optional(*found.record) : std::nullopt;
    };
    if (const std::optional<ItemData> corrected = inCurrentZone(m_before, current, &updated))
        compare(*corrected);
    return *m_comparison;
}

quint32 MovedItems::formerly(quint32 item, quint32 likely)
{
    if (item < m_firstNewID)
        return item;
    const ComparedItem now = compared().now(item);
    const quint32 found = now ? compared().formerly(now, compared().before(likely)).id() : 0;
    return found < m_firstNewID && m_now.record(found) ? 0 : found;
}

std::vector<quint32> MovedItems::findAll(quint32 item)
{
    std::vector<quint32> found;
    if (const ComparedItem before = compared().before(item)) {
        for (const ComparedItem &now : compared().findAll(before))
            found.push_back(now.id());
    }
    return found;
}

quint32 MovedItems::find(quint32 item)
{
    if (item < m_firstNewID && m_now.record(item))
        return item;
    const quint64 count = m_now.count();
    if (count == 0 || m_now.recordAt(count - 1)->id < m_firstNewID) // nothing is new
        return 0;
    const std::vector<quint32> found = findAll(item);
    return found.empty() || found.front() < m_firstNewID ? 0 : found.front();
}

bool MovedItems::isUnclear(quint32 item)
{
    const ComparedItem before = compared().before(item);
    return before && compared().isUnclear(before);
}
