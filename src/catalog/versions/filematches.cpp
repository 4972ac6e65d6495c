#include "catalog/versions/filematches.h"

#include "catalog/media/filekinds.h"
#include "catalog/versions/copiedfiles.h"
#include "core/files/backupnames.h"
#include "core/files/fileengine.h"

#include <algorithm>

// How much each value says if two files share it. It outweighs what could speak for another file without it.
static constexpr int sameFacts = 32, samePicture = 16, editedScanOf = 12, sameCaptureDate = 8, sameSound = 8,
                     sameName = 3, similarName = 2, samePlace = 1;
static constexpr int notCopied = 4; // added to sameFacts: copies have a new creation date

static constexpr size_t mostCandidates = 100; // limits the time for thousands of files that look the same

FileMatches::FileMatches(FolderMatches &folders, TMTime updated)
    : m_folders(folders)
    , m_updated(updated)
{
}

bool FileMatches::isUnclear(const ComparedItem &file)
{
    return !closest(file) && m_tried.contains(file);
}

ComparedItem FileMatches::closest(const ComparedItem &file)
{
    if (!m_closest.contains(file)) {
        std::vector<Pair> pairs = rivalsOf(file);
        preferEditedFiles(pairs);
        match(std::move(pairs));
    }
    return m_closest.value(file);
}

// Whether one name has everything of the other, such as "Amiga 1.adf" and "1.adf". But "21.adf" has another
// number.
static bool haveSimilarNames(const ComparedItem &file, const ComparedItem &other)
{
    const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    QByteArray longer = file.name(), shorter = other.name();
    if (longer.size() < shorter.size())
        longer.swap(shorter);
    const QByteArray stem = withoutExtension(shorter), extension = shorter.sliced(stem.size());
    if (stem.isEmpty() || !longer.endsWith(extension))
        return false;
    const QByteArray text = longer.chopped(extension.size());
    for (qsizetype at = text.indexOf(stem); at >= 0; at = text.indexOf(stem, at + 1)) {
        const qsizetype end = at + stem.size();
        const bool isCut = (at > 0 && isDigit(text[at - 1]) && isDigit(stem.front()))
            || (end < text.size() && isDigit(text[end]) && isDigit(stem.back()));
        if (!isCut)
            return true;
    }
    return false;
}

int FileMatches::likeness(const ComparedItem &before, const ComparedItem &now)
{
    if (areDifferent(before, now))
        return 0;
    const Shot a = before.shot(), b = now.shot();
    const bool isUnchanged = hasSameFacts(before, now), isInPlace = m_folders.inItsPlace(before) == now;
    const int content = (isUnchanged ? sameFacts + (before.isItself(now) ? notCopied : 0) : 0)
        + (showTheSame(before, now)         ? samePicture
                : editedScan(before) == now ? editedScanOf
                                            : 0)
        + (a.hasDateOf(b) ? sameCaptureDate : 0) + (a.hasSoundOf(b) ? sameSound : 0);
    if (!content && !isInPlace && !mayBeFiledAway(before, now))
        return 0;
    const int names = before.name() == now.name()      ? sameName
        : isUnchanged && haveSimilarNames(before, now) ? similarName
                                                       : 0;
    return content + names + (isInPlace ? samePlace : 0);
}

// Whether people may have edited a file and then moved it to another folder. Most programs write a new file
// when they save, so a text has nothing left but its name.
bool FileMatches::mayBeFiledAway(const ComparedItem &before, const ComparedItem &now)
{
    const bool isSameFile = before->created && before->created == now->created,
               isText = fileKinds(now.name()) == 0;
    return before.name() == now.name() && !m_folders.inItsPlace(before) && !m_folders.inItsPlace(now)
        && (isSameFile || (isText && before->modified && now->modified >= m_updated));
}

bool FileMatches::areDifferent(const ComparedItem &before, const ComparedItem &now)
{
    const Shot a = before.shot(), b = now.shot();
    const bool isRenamed = before.name() != now.name(), isNewFile = before->created != now->created,
               haveOtherTitles = !a.title.isEmpty() && !b.title.isEmpty() && a.title != b.title;
    if (showTheSame(before, now) || (a.content && a.content == b.content))
        return false;
    if (hasSameFacts(before, now) && !(a.thumbnail && b.thumbnail))
        return haveDifferentDates(a, b) || !a.hasExposureOf(b)
            || (isRenamed && !before->size()); // all empty files are alike
    // It was edited, or it's another file. People even correct capture dates, but never exposures.
    if (!a.hasExposureOf(b) || (haveOtherTitles && !a.hasContentOf(b)) || wasTakenLater(before, now)
        || isRenamedCopy(now) || isShownThere(now) || isOtherScan(before, now)
        || (a.wasMissing && (isNewFile || !now->created)))
        return true;
    const ComparedItem inPlace = m_folders.inItsPlace(now);
    if (inPlace == before)
        return false;
    // Photos of a burst can share their capture date, so an edited one is known by its name. One that comes
    // later has its own creation date, but the same modification date, which most edits would change.
    return a.captured != b.captured || isShownThere(before) || (inPlace && b.hasDateOf(inPlace.shot()))
        || (isRenamed && isNewFile && before->modified == now->modified);
}

// Whether a photo in the other version looks the same. If so, this isn't an edited version of any other one.
bool FileMatches::isShownThere(const ComparedItem &file)
{
    if (const auto known = m_shownThere.constFind(file); known != m_shownThere.constEnd())
        return *known;
    ComparedVersion &others = file.otherVersion();
    const quint64 captured = file.shot().captured;
    const bool isShown = isCopiedPhoto(file)
        || (captured
            && std::ranges::any_of(editedFiles(others, QByteArray::number(captured)),
                [&](quint32 other) { return showTheSame(file, others.item(other)); }));
    return *m_shownThere.insert(file, isShown);
}

static int secondOf(TMLongDateTime date)
{
    return convTMLongDateTimeToNSDate(date).time().second();
}

// Whether this was taken after the catalog's last update, so that it can't be the old one with a corrected
// date. On a trip, people may correct dates to another time zone than that of this computer, but then the
// seconds stay the same. Scans and films also get a new date when programs save them, so these count only on
// a card that was erased, or if a film has become longer on a card.
bool FileMatches::wasTakenLater(const ComparedItem &before, const ComparedItem &now)
{
    const Shot a = before.shot(), b = now.shot();
    if (!m_updated || !a.taken || b.taken <= std::max(m_updated, a.taken))
        return false;
    const bool isOtherPhoto = a.hasExposure() && b.hasExposure() && a.taken <= m_updated
        && secondOf(a.captured) != secondOf(b.captured);
    const bool isOnCard = bool(now.version->childNamed(0, "DCIM", false));
    return isOtherPhoto || (isOnCard && (b.length > a.length || isErasedCard(*before.version)));
}

// Whether none of the photos and films that were on the card is still there.
bool FileMatches::isErasedCard(ComparedVersion &before)
{
    if (!m_isErasedCard) {
        m_isErasedCard = std::ranges::none_of(before.byFacts(), [&](const ComparedVersion::Entry &entry) {
            const ComparedItem file = before.item(entry.item), now = m_folders.inItsPlace(file);
            return now && file.shot().taken && (m_folders.hasStayed(file) || showTheSame(file, now));
        });
    }
    return *m_isErasedCard;
}

// If a film only gets a title, it still begins with the same picture, is as long as before, and has nearly
// the same size: if two sizes differ by less than `mostMetadata`, the films share one of these facts. Films
// that show only one picture, such as those of a podcast, can't be told apart in this way.
static QByteArrayList factsOfFilm(const ComparedItem &file)
{
    constexpr quint64 mostMetadata = 8192;
    constexpr quint32 leastBitRate = 100; // kbit/s
    const Shot shot = file.shot();
    if (!shot.thumbnail || shot.bitRate < leastBitRate)
        return {};
    QByteArrayList facts;
    for (const quint64 step : {0, 1}) {
        facts << QByteArray::number(shot.thumbnail) + '-' + QByteArray::number(shot.length) + '-'
                + QByteArray::number(shot.bitRate) + '-'
                + QByteArray::number(file->size() / mostMetadata + step);
    }
    return facts;
}

// What usually stays the same when a program edits a file: the capture date, the picture, and the name.
// Programs for music edit the tags of a song, rename it and move it, all at once. But they leave its sound
// alone, and exiftool leaves the pages of a PDF alone.
static QByteArrayList lastingFacts(const ComparedItem &file)
{
    QByteArrayList facts = factsOfFilm(file);
    const Shot shot = file.shot();
    if (shot.captured)
        facts << QByteArray::number(shot.captured);
    if (shot.thumbnail)
        facts << QByteArray::number(shot.thumbnail) + 'x'
                + (shot.isPhoto ? QByteArray::number(shot.format) : file.name());
    if (shot.sound && file->created)
        facts << QByteArray::number(shot.sound) + '@' + QByteArray::number(file->created);
    if (shot.sound && !shot.title.isEmpty())
        facts << QByteArray::number(shot.sound) + ' ' + shot.title;
    if (shot.content)
        facts << QByteArray::number(shot.content) + '-' + QByteArray::number(shot.sound);
    return facts;
}

static constexpr char editedScans[] = "scans"; // finds all of them
static constexpr char namePrefix = '/'; // and the name find missing and new files

// Finds new and changed files of a version.
QList<quint32> FileMatches::editedFiles(ComparedVersion &version, const QByteArray &lastingFact)
{
    const auto [edited, isNew] = m_edited.try_emplace(&version);
    if (!isNew)
        return edited->second.value(lastingFact);
    using Entry = ComparedVersion::Entry;
    const std::vector<Entry> &own = version.byFacts(), &others = version.otherVersion().byFacts();
    for (auto at = own.begin(); at != own.end();) {
        const auto alike = std::ranges::equal_range(at, own.end(), at->facts, {}, &Entry::facts);
        const auto there = std::ranges::equal_range(others, at->facts, {}, &Entry::facts);
        at = alike.end();
        // An unchanged file needs no more than its size, dates and name.
        if (alike.size() == 1 && there.size() == 1) {
            const ComparedItem file = version.item(alike.front().item),
                               other = version.otherVersion().item(there.front().item);
            if (file.name() == other.name() && file->created == other->created)
                continue;
        }
        for (const Entry &entry : alike) {
            const ComparedItem file = version.item(entry.item);
            if (!file->isOneFile())
                continue;
            for (const QByteArray &fact : lastingFacts(file))
                edited->second[fact].append(entry.item);
            if (!m_folders.inItsPlace(file))
                edited->second[namePrefix + file.name()].append(entry.item);
            if (file.shot().hasPicture() && !file.shot().captured)
                edited->second[editedScans].append(entry.item);
        }
    }
    return edited->second.value(lastingFact);
}

// Compares all edited scans. If there are too many, only those in folders where one is missing or new.
const ScanMatches &FileMatches::scans(ComparedVersion &version)
{
    if (!m_scans) {
        std::vector<ComparedItem> before, now;
        QSet<ComparedItem> folders;
        for (ComparedVersion *each : {&version, &version.otherVersion()}) {
            for (const quint32 id : editedFiles(*each, editedScans)) {
                const ComparedItem scan = each->item(id), inPlace = m_folders.inItsPlace(scan);
                // If nobody has read it again, or only its metadata has changed, there is nothing to compare.
                const bool isUnread = each->isBefore() && inPlace && !inPlace.shot().thumbnail,
                           isSettled = isUnread || (inPlace && showTheSame(scan, inPlace));
                if (isSettled || !std::ranges::all_of(copiesOf(scan), [&](const ComparedItem &copy) {
                        return each->isBefore() && copy != inPlace && isBackupName(copy.name());
                    }))
                    continue;
                (each->isBefore() ? before : now).push_back(scan);
                if (!inPlace)
                    folders << scan.folder() << m_folders.folderOf(scan);
            }
        }
        const bool areTooMany = std::max(before.size(), now.size()) > ScanMatches::most;
        for (std::vector<ComparedItem> *scans : {&before, &now})
            std::erase_if(*scans,
                [&](const ComparedItem &scan) { return areTooMany && !folders.contains(scan.folder()); });
        m_scans.emplace(before, now, m_folders);
    }
    return *m_scans;
}

static bool isScan(const ComparedItem &file)
{
    return file && file.shot().hasPicture() && !file.shot().captured;
}

// Whether people have edited and renumbered the scans of this folder. Then most of them have a partner, while
// new ones look like an old one only by chance.
bool FileMatches::wereRenumbered(const ComparedItem &before, const ComparedItem &now)
{
    int count = 0, known = 0;
    for (const quint32 id : now.version->contents(now->parent)) {
        const ComparedItem other = now.version->item(id), partner = m_scans->partnerOf(other);
        if (partner && partner->parent != before->parent
            && (partner.name() == other.name() || m_scans->areSurelySame(other, partner)))
            continue; // it came from elsewhere on its own
        count += m_scans->contain(other);
        known += bool(partner);
    }
    return known > 1 && 2 * known > count;
}

// The one that people have made from this scan, or from which they have made it. People also make copies of
// scans, so the one in its place comes first.
ComparedItem FileMatches::editedScan(const ComparedItem &scan)
{
    if (!isScan(scan))
        return {};
    const ComparedItem inPlace = m_folders.inItsPlace(scan), partner = scans(*scan.version).partnerOf(scan),
                       found = m_scans->areSurelySame(inPlace, scan) ? inPlace : partner;
    const bool mayBeSame = found
        && ((m_folders.folderOf(scan) == found.folder() && !scan->parent == !found->parent)
            || isSamePage(scan, found));
    return mayBeSame ? found : ComparedItem();
}

// Whether an edited scan can't be a new page of the same form, which would look much like the old one, too.
bool FileMatches::isSamePage(const ComparedItem &scan, const ComparedItem &edited)
{
    return scan.name() == edited.name() || m_scans->areSurelySame(scan, edited)
        || (scan.version->isBefore() ? wereRenumbered(scan, edited) : wereRenumbered(edited, scan));
}

// A picture that was changed a lot may look more like another one now, but that has its own successor.
bool FileMatches::isOtherScan(const ComparedItem &before, const ComparedItem &now)
{
    if (!isScan(before) || !isScan(now))
        return false;
    const ComparedItem partner = scans(*now.version).partnerOf(before), closest = m_scans->partnerOf(now);
    return partner != now
        && ((closest && closest != before) || (partner && !m_scans->areSurelySame(now, before)));
}

void FileMatches::removeUnlikely(std::vector<ComparedItem> &files, const ComparedItem &file)
{
    const ComparedItem inPlace = m_folders.inItsPlace(file);
    std::erase_if(
        files, [&](const ComparedItem &other) { return other == inPlace || m_folders.hasStayed(other); });
    if (files.size() > mostCandidates && file.shot().thumbnail)
        std::erase_if(
            files, [&](const ComparedItem &other) { return !file.shot().hasThumbnailOf(other.shot()); });
    if (files.size() > mostCandidates)
        std::erase_if(files, [&](const ComparedItem &other) { return !haveSimilarNames(file, other); });
    if (files.size() > mostCandidates)
        files.clear();
}

std::vector<ComparedItem> FileMatches::candidates(const ComparedItem &file)
{
    ComparedVersion &others = file.otherVersion();
    std::vector<ComparedItem> found, edited;
    if (file->modified || file->created) // the size alone says too little
        found = others.withFactsOf(file);
    for (const QByteArray &fact : lastingFacts(file)) {
        for (const quint32 other : editedFiles(others, fact))
            edited.push_back(others.item(other));
    }
    const ComparedItem inPlace = m_folders.inItsPlace(file);
    const auto sameName = inPlace ? QList<quint32>() : editedFiles(others, namePrefix + file.name());
    if (sameName.size() <= qsizetype(mostCandidates)) {
        for (const quint32 other : sameName)
            edited.push_back(others.item(other));
    }
    if (!inPlace || !showTheSame(file, inPlace))
        edited.push_back(editedScan(file));
    std::erase(edited, ComparedItem());
    removeUnlikely(found, file);
    removeUnlikely(edited, file);
    for (const ComparedItem &other : edited) {
        if (!std::ranges::count(found, other))
            found.push_back(other);
    }
    if (inPlace)
        found.push_back(inPlace);
    return found;
}

// All files that compete with each other, such as those of a burst, in pairs that could be the same file.
std::vector<FileMatches::Pair> FileMatches::rivalsOf(const ComparedItem &file)
{
    std::vector<Pair> pairs;
    QSet<std::pair<ComparedItem, ComparedItem>> compared;
    std::vector<ComparedItem> rivals{file};
    QSet<ComparedItem> known{file};
    for (size_t i = 0; i < rivals.size(); ++i) {
        const ComparedItem rival = rivals[i];
        for (const ComparedItem &other : candidates(rival)) {
            const auto pair = rival.version->isBefore() ? std::pair(rival, other) : std::pair(other, rival);
            if (m_closest.contains(other) || compared.contains(pair))
                continue;
            compared.insert(pair);
            const int points = likeness(pair.first, pair.second);
            if (points == 0)
                continue;
            pairs.push_back({points, pair.first, pair.second});
            if (!known.contains(other)) {
                known.insert(other);
                rivals.push_back(other);
            }
        }
    }
    for (const ComparedItem &rival : rivals)
        m_closest.insert(rival, {});
    return pairs;
}

// A program may have edited a file and kept the original beside it. Then the original is exactly like the old
// file, but people go on with the edited one. The same is true if people copied a photo before they edited
// and renamed it. They don't name the copy like a backup, but it has a new creation date. A new page of the
// same form isn't an edited one, although it looks like it.
void FileMatches::preferEditedFiles(std::vector<Pair> &pairs)
{
    struct Partner {
        int likeness;
        ComparedItem file;
    };
    QMultiHash<ComparedItem, Partner> partners;
    for (const Pair &pair : pairs) {
        partners.insert(pair.before, {pair.likeness, pair.now});
        partners.insert(pair.now, {pair.likeness, pair.before});
    }
    // Photos that were twins from the beginning can't be told apart in this way.
    const auto isOriginalOf = [&](const ComparedItem &file, const Partner &edited) {
        return edited.file->created == file->created && showTheSame(file, edited.file)
            && std::ranges::none_of(partners.values(edited.file), [&](const Partner &other) {
                   return other.file != file && other.likeness >= edited.likeness;
               });
    };
    for (Pair &pair : pairs) {
        const bool isUnchanged = pair.likeness >= sameFacts;
        for (const auto &[backup, file] :
            {std::pair(pair.before, pair.now), std::pair(pair.now, pair.before)}) {
            const bool isNewer = file->created && backup->created > file->created;
            for (const Partner &edited : partners.values(file)) {
                if (edited.file != backup
                    && ((isUnchanged && isBackupOf(backup, file, edited.file)
                            && (editedScan(file) != edited.file || isSamePage(file, edited.file)))
                        || (isNewer && isOriginalOf(file, edited))))
                    pair.likeness = std::min(pair.likeness, edited.likeness - 1);
            }
        }
    }
}

// Blank pages all look the same, and so do copies. If there are as many as before, they are expected to be in
// the same folders and in the same order.
static bool areExchangeable(const ComparedItem &file, const ComparedItem &other)
{
    return showTheSame(file, other) && (isScan(file) || hasSameFacts(file, other));
}

// Begins with the pairs that are most alike. Two files are the same if neither of them is as much like a
// third one that is still free.
void FileMatches::match(std::vector<Pair> pairs)
{
    std::ranges::sort(pairs, std::greater(), &Pair::likeness);
    for (auto at = pairs.begin(); at != pairs.end();) {
        const auto alike =
            std::ranges::equal_range(at, pairs.end(), at->likeness, std::greater(), &Pair::likeness);
        at = alike.end();
        std::vector<Pair> open;
        std::ranges::copy_if(alike, std::back_inserter(open),
            [&](const Pair &pair) { return !m_tried.contains(pair.before) && !m_tried.contains(pair.now); });
        std::ranges::sort(open, {}, [this](const Pair &pair) {
            const bool hasMoved = m_folders.folderOf(pair.before) != pair.now.folder();
            return std::tuple(hasMoved, pair.before.name(), pair.now.name());
        });
        QHash<ComparedItem, int> chances; // in how many of these pairs each file is
        for (const Pair &pair : open) {
            for (const ComparedItem &file : {pair.before, pair.now}) {
                m_tried.insert(file);
                ++chances[file];
            }
        }
        for (const auto &[likeness, before, now] : open) {
            if (chances[before] != chances[now] || m_closest.value(before) || m_closest.value(now)
                || (chances[before] > 1 && !areExchangeable(before, now))
                || (editedScan(before) == now && !isSamePage(before, now)))
                continue;
            m_closest.insert(before, now);
            m_closest.insert(now, before);
        }
    }
}
