#include "catalog/versions/filematches.h"

#include "catalog/versions/copiedfiles.h"
#include "core/files/fileengine.h"

#include <algorithm>

// How much each value says if two files share it. It outweighs what could speak for another file without it.
static constexpr int sameFacts = 32, exactPicture = 16, sameCaptureDate = 8, samePicture = 8, sameSound = 8,
                     sameName = 3, sameTitle = 3, sameCreation = 2, similarName = 2, samePlace = 1;
static constexpr int notCopied = 4; // added to sameFacts: copies have a new creation date

static constexpr size_t mostCandidates = 100; // limits the time for thousands of files that look the same

FileMatches::FileMatches(FolderMatches &folders)
    : m_folders(folders)
{
}

bool FileMatches::isUnclear(const ComparedItem &file)
{
    return !closest(file) && m_unclear.contains(file);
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

static bool isDigit(char c)
{
    return c >= '0' && c <= '9';
}

// Whether one name has everything of the other, such as "Amiga 1.adf" and "1.adf". But "21.adf" has another
// number.
static bool haveSimilarNames(const ComparedItem &file, const ComparedItem &other)
{
    QByteArray longer = file.name(), shorter = other.name();
    if (longer.size() < shorter.size())
        longer.swap(shorter);
    const QByteArray stem = shorter.first(extensionStart(shorter)), extension = shorter.sliced(stem.size());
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

int FileMatches::likeness(const ComparedItem &file, const ComparedItem &other)
{
    if (areDifferent(file, other))
        return 0;
    const Shot a = file.shot(), b = other.shot();
    const bool isUnchanged = hasSameFacts(file, other),
               haveSameCreation = file->created && file->created == other->created;
    const bool isExact = a.hasPicture() && a.thumbnailChecksum && b.thumbnailChecksum;
    const int pictures = !showTheSame(a, b) ? 0 : isExact ? exactPicture : samePicture;
    const int names = file.name() == other.name()      ? sameName
        : isUnchanged && haveSimilarNames(file, other) ? similarName
                                                       : 0;
    return (isUnchanged ? sameFacts + (haveSameCreation ? notCopied : 0) : 0)
        + (a.hasDateOf(b) ? sameCaptureDate : 0) + pictures + names + (a.hasSoundOf(b) ? sameSound : 0)
        + (a.hasTitleOf(b) ? sameTitle : 0) + (haveSameCreation ? sameCreation : 0)
        + (m_folders.inItsPlace(file) == other ? samePlace : 0);
}

// The archive itself isn't in one, but has the same flag.
static bool isInArchive(const ComparedItem &file)
{
    return file->flags & ItemFlag::Archive && !(file->flags & ItemFlag::ArchiveFile);
}

bool FileMatches::areDifferent(const ComparedItem &file, const ComparedItem &other)
{
    const Shot a = file.shot(), b = other.shot();
    const bool isRenamed = file.name() != other.name();
    if (isInArchive(file) != isInArchive(other) || areDifferentPhotos(a, b)
        || (haveDifferentDates(a, b) && !certainlyShowTheSame(file, other)))
        return true;
    if (hasSameFacts(file, other))
        return isRenamed && file->size() == 0; // all empty files are alike
    // So somebody has edited the file, or it's another one. Edits don't add or remove the capture date.
    if (!a.captured != !b.captured)
        return true;
    if (isRenamed && !a.hasContentOf(b) && !a.hasTitleOf(b)) // such as songs of the same length
        return true;
    // Photos of a burst can share their capture date. If another one comes to the disk later, it has its own
    // creation date, but the same modification date, which most edits would have changed.
    const bool isOfSameBurst =
        isRenamed && file->modified == other->modified && file->created != other->created;
    return !showTheSame(a, b) && (isOfSameBurst || isShownThere(file) || isShownThere(other));
}

// Whether a photo in the other version looks the same. If so, this isn't an edited version of any other
// photo. Unchanged photos aren't among editedFiles(), but their copies have the same size.
bool FileMatches::isShownThere(const ComparedItem &photo)
{
    if (const auto known = m_shownThere.constFind(photo); known != m_shownThere.constEnd())
        return *known;
    ComparedVersion &others = photo.otherVersion();
    const quint64 captured = photo.shot().captured;
    const bool isShown = isCopiedPhoto(photo)
        || (captured
            && std::ranges::any_of(editedFiles(others, QByteArray::number(captured)),
                [&](quint32 other) { return certainlyShowTheSame(photo, others.item(other)); }));
    return *m_shownThere.insert(photo, isShown);
}

// If a film only gets a title, it still begins with the same picture, is as long as before, and has nearly
// the same size: if two sizes differ by less than `mostMetadata`, the films share one of these facts. Films
// that show only one picture, such as those of a podcast, can't be told apart in this way.
static QByteArrayList factsOfFilm(const ComparedItem &file)
{
    constexpr quint64 mostMetadata = 8192;
    constexpr quint32 leastBitRate = 100; // kbit/s
    const Shot shot = file.shot();
    if (shot.captured || !shot.thumbnail || shot.bitRate < leastBitRate)
        return {};
    QByteArrayList facts;
    for (const quint64 step : {0, 1}) {
        facts << QByteArray::number(shot.thumbnail) + '-' + QByteArray::number(shot.length) + '-'
                + QByteArray::number(shot.bitRate) + '-'
                + QByteArray::number(file->size() / mostMetadata + step);
    }
    return facts;
}

// What usually stays the same when a program edits a file: the capture date; and the name with the thumbnail
// or with the creation date. Programs for music edit the tags of a song, rename it and move it, all at once.
// But they leave its sound alone, and exiftool leaves the pages of a PDF alone.
static QByteArrayList lastingFacts(const ComparedItem &file)
{
    QByteArrayList facts;
    const Shot shot = file.shot();
    if (shot.captured)
        facts << QByteArray::number(shot.captured);
    if (shot.thumbnail)
        facts << QByteArray::number(shot.thumbnail) + '*' + file.name();
    if (file->created)
        facts << QByteArray::number(file->created) + '/' + file.name();
    if (shot.sound && file->created)
        facts << QByteArray::number(shot.sound) + '@' + QByteArray::number(file->created);
    if (shot.sound && !shot.title.isEmpty())
        facts << QByteArray::number(shot.sound) + ' ' + shot.title;
    if (shot.content)
        facts << QByteArray::number(shot.content) + '-' + QByteArray::number(shot.sound);
    return facts << factsOfFilm(file);
}

// Different photos can have this in common, too, so their thumbnails must be compared.
static QByteArray lookOf(const Shot &photo)
{
    return QByteArray::number(photo.thumbnail) + 'x' + QByteArray::number(photo.format);
}

static constexpr char datedPhotos[] = "dated"; // finds all of them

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
            if (!file.shot().hasPicture())
                continue;
            edited->second[lookOf(file.shot())].append(entry.item);
            if (file.shot().captured)
                edited->second[datedPhotos].append(entry.item);
        }
    }
    return edited->second.value(lastingFact);
}

bool FileMatches::hasDateThere(const ComparedItem &photo)
{
    ComparedVersion &others = photo.otherVersion();
    const quint64 captured = photo.shot().captured;
    return captured
        && std::ranges::any_of(editedFiles(others, QByteArray::number(captured)),
            [&](quint32 other) { return showTheSame(photo.shot(), others.item(other).shot()); });
}

QList<quint32> FileMatches::withNewDate(ComparedVersion &version, const QByteArray &look)
{
    const auto [found, isNew] = m_withNewDate.try_emplace(&version);
    if (isNew) {
        for (const quint32 id : editedFiles(version, datedPhotos)) {
            const ComparedItem photo = version.item(id);
            if (!hasDateThere(photo))
                found->second[lookOf(photo.shot())].append(id);
        }
    }
    return found->second.value(look);
}

// If people have edited and renamed scans, which have no capture date, or corrected the dates of photos and
// named them after those, only the pictures tell which is which. The old date may still be there, because
// exiftool keeps the original.
std::vector<ComparedItem> FileMatches::withPictureOf(const ComparedItem &photo)
{
    if (!photo.shot().hasPicture())
        return {};
    ComparedVersion &others = photo.otherVersion();
    const ComparedItem inPlace = m_folders.inItsPlace(photo);
    const QByteArray look = lookOf(photo.shot());
    QList<quint32> alike = hasDateThere(photo) ? withNewDate(others, look) : editedFiles(others, look);
    if (alike.size() > qsizetype(mostCandidates)) // such as blank pages
        return {};
    alike.removeOne(inPlace.id());
    if (alike.isEmpty() || (inPlace && certainlyShowTheSame(photo, inPlace)))
        return {};
    photo.readThumbnail();
    std::vector<ComparedItem> found;
    for (const quint32 id : alike) {
        const ComparedItem other = others.item(id);
        other.readThumbnail();
        const quint32 checksum = other.shot().thumbnailChecksum;
        if (checksum && checksum == photo.shot().thumbnailChecksum)
            found.push_back(other);
    }
    return found;
}

void FileMatches::removeUnlikely(std::vector<ComparedItem> &files, const ComparedItem &file)
{
    const ComparedItem inPlace = m_folders.inItsPlace(file);
    std::erase_if(
        files, [&](const ComparedItem &other) { return other == inPlace || m_folders.hasStayed(other); });
    if (files.size() > mostCandidates && file.shot().thumbnail)
        std::erase_if(
            files, [&](const ComparedItem &other) { return !showTheSame(file.shot(), other.shot()); });
    if (files.size() > mostCandidates)
        std::erase_if(files, [&](const ComparedItem &other) { return !haveSimilarNames(file, other); });
    if (files.size() > mostCandidates)
        files.clear();
}

std::vector<ComparedItem> FileMatches::candidates(const ComparedItem &file)
{
    ComparedVersion &others = file.otherVersion();
    std::vector<ComparedItem> found, edited = withPictureOf(file);
    if (file->modified || file->created) // the size alone says too little
        found = others.withFactsOf(file);
    for (const QByteArray &fact : lastingFacts(file)) {
        for (const quint32 other : editedFiles(others, fact))
            edited.push_back(others.item(other));
    }
    removeUnlikely(found, file);
    removeUnlikely(edited, file);
    for (const ComparedItem &other : edited) {
        if (!std::ranges::count(found, other))
            found.push_back(other);
    }
    if (const ComparedItem inPlace = m_folders.inItsPlace(file))
        found.push_back(inPlace);
    return found;
}

// Different photos of a burst can have thumbnails of the same size. So if several files could be this one,
// and another one than expected seems to show the same, the thumbnails themselves are compared.
void FileMatches::compareThumbnails(const ComparedItem &file, const std::vector<ComparedItem> &candidates)
{
    if (candidates.size() < 2)
        return;
    std::vector<ComparedItem> alike;
    std::ranges::copy_if(candidates, std::back_inserter(alike),
        [own = file.shot()](const ComparedItem &other) { return showTheSame(own, other.shot()); });
    const auto isExpected = [&](const ComparedItem &other) {
        return m_folders.inItsPlace(file) == other || hasSameFacts(file, other);
    };
    if (alike.empty() || (alike.size() == 1 && isExpected(alike.front())))
        return;
    file.readThumbnail();
    for (const ComparedItem &other : alike)
        other.readThumbnail();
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
        const std::vector<ComparedItem> found = candidates(rival);
        compareThumbnails(rival, found);
        for (const ComparedItem &other : found) {
            const auto pair =
                rival.version == file.version ? std::pair(rival, other) : std::pair(other, rival);
            if (m_closest.contains(other) || compared.contains(pair))
                continue;
            compared.insert(pair);
            const int points = likeness(rival, other);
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
// and renamed it. They don't name the copy like a backup, but it has a new creation date.
void FileMatches::preferEditedFiles(std::vector<Pair> &pairs)
{
    struct Partner {
        int likeness;
        ComparedItem file;
    };
    QMultiHash<ComparedItem, Partner> partners;
    for (const Pair &pair : pairs) {
        if (pair.likeness >= sameCaptureDate) {
            partners.insert(pair.here, {pair.likeness, pair.there});
            partners.insert(pair.there, {pair.likeness, pair.here});
        }
    }
    // Photos that were twins from the beginning can't be told apart in this way.
    const auto isOnlyOriginal = [&](const ComparedItem &file, const Partner &edited) {
        return std::ranges::none_of(partners.values(edited.file),
            [&](const Partner &other) { return other.file != file && other.likeness >= edited.likeness; });
    };
    const auto isOriginalOf = [&](const ComparedItem &file, const Partner &edited) {
        return edited.file->created == file->created && showTheSame(file.shot(), edited.file.shot())
            && isOnlyOriginal(file, edited);
    };
    for (Pair &pair : pairs) {
        const bool isUnchanged = pair.likeness >= sameFacts;
        for (const auto &[backup, file] :
            {std::pair(pair.here, pair.there), std::pair(pair.there, pair.here)}) {
            const bool isNewer = file->created && backup->created != file->created;
            if (!isUnchanged && !isNewer)
                continue;
            for (const Partner &edited : partners.values(file)) {
                if (edited.file != backup
                    && ((isUnchanged && isBackupOf(backup, file, edited.file))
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
    const bool isScan =
        !file.shot().captured && file.shot().hasPicture() && showTheSame(file.shot(), other.shot());
    return isScan || (hasSameFacts(file, other) && certainlyShowTheSame(file, other));
}

// Begins with the pairs that are most alike. Two files are the same if neither of them is as much like a
// third one that is still free.
void FileMatches::match(std::vector<Pair> pairs)
{
    std::ranges::sort(pairs, std::greater(), &Pair::likeness);
    QSet<ComparedItem> taken;
    for (auto at = pairs.begin(); at != pairs.end();) {
        const auto alike =
            std::ranges::equal_range(at, pairs.end(), at->likeness, std::greater(), &Pair::likeness);
        at = alike.end();
        std::vector<Pair> open;
        std::ranges::copy_if(alike, std::back_inserter(open),
            [&](const Pair &pair) { return !taken.contains(pair.here) && !taken.contains(pair.there); });
        std::ranges::sort(open, {}, [this](const Pair &pair) {
            const bool hasMoved = m_folders.folderOf(pair.here) != pair.there.folder();
            return std::tuple(hasMoved, pair.here.name(), pair.there.name());
        });
        QHash<ComparedItem, int> chances; // in how many of these pairs each file is
        for (const Pair &pair : open) {
            for (const ComparedItem &file : {pair.here, pair.there}) {
                taken.insert(file);
                ++chances[file];
            }
        }
        for (const auto &[likeness, here, there] : open) {
            if (chances[here] != chances[there] || m_closest.value(here) || m_closest.value(there)
                || (chances[here] > 1 && !areExchangeable(here, there)))
                continue;
            m_closest.insert(here, there);
            m_closest.insert(there, here);
        }
        for (const Pair &pair : open) {
            if (pair.likeness >= sameFacts)
                m_unclear.unite({pair.here, pair.there});
        }
    }
}
