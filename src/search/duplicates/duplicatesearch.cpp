/*
 * Finds catalog items that have the same key and other chosen properties, or those that have no
 * such partner. Copies of the catalogs are loaded in parallel, findings about one file are passed
 * between its entries, and each wanted item becomes a candidate in one of 64 buckets by its hash.
 * Twins share a bucket, so threads can group buckets independently; the results are then merged in
 * ascending order into m_groups. Candidates hold raw pointers into the catalog copies and
 * converted keys, so both must stay unchanged until grouping has ended.
 */
#include "search/duplicates/duplicatesearch.h"

#include "catalog/contents/failedchecks.h"
#include "catalog/entries/itempaths.h"
#include "catalog/hooks/volumes.h"
#include "catalog/media/filekinds.h"
#include "catalog/media/mediatexts.h"
#include "catalog/records/id3record.h"
#include "catalog/storage/cataloglist.h"
#include "catalog/storage/catalogstorage.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/parallel.h"
#include "core/files/fileengine.h"
#include "core/text/macroman.h"
#include "core/text/strings.h"
#include "search/duplicates/duplicates.texts.h"
#include "search/duplicates/listedagain.h"
#include "search/matchers/rowmatcher.h"

#include <QHashFunctions>
#include <algorithm>
#include <cerrno>
#include <deque>
#include <optional>
#include <ranges>
#include <span>

// What the search holds of one catalog. load() fills it, lendFindings() adds borrowed keys and
// more items to entries.noCopies, and after that the threads only read it.
struct DuplicateSearch::OpenCatalog {
    explicit OpenCatalog(const CatalogRef &catalog)
        : catalog(catalog)
        , use(catalog, CatalogUse::Find)
    {
    }

    CatalogRef catalog;
    CatalogInUse use;
    CatalogContents contents;
    // From compareCatalogs(). listedAgain leads from an item to the entry that counts for its
    // file, and a smaller age means a newer catalog.
    EntriesInCatalog entries;
    // Looked up only if unique items are wanted, the one case in which pathOf() is needed.
    // Otherwise it stays false.
    bool isConnected = false;
    QSet<quint32> goneFolders; // see DuplicateSearch::goneFolders()
    QHash<quint32, QByteArray> borrowedKeys; // by item; see lendFindings()
};

// An item that can have a duplicate. Its pointers lead to the copy of its catalog or to Collected::made.
struct DuplicateSearch::Candidate {
    quint64 hash = 0; // of everything that duplicates have in common
    const ItemRecord *record = nullptr;
    const char *key = nullptr;
    quint32 keyLength : 31 = 0; // 0: it can't have duplicates
    quint32 isNoCopy : 1 = false; // its file is probably gone or damaged, so others need another copy
    quint32 catalog = 0; // its place in m_catalogs
};

// The finished groups of one bucket, one after another. With sizes {3, 2}, the first three members
// are one group and the last two another.
struct DuplicateSearch::Bucket {
    std::vector<DuplicateMember> members;
    std::vector<quint32> sizes;
};

struct DuplicateSearch::Group {
    // Stands for the whole group in areTwins(). addTo() may replace it, but only with a twin,
    // which has the same hash and key, so the group's slot in the hash table stays right.
    const Candidate *first;
    quint32 count = 0; // see addTo()
    quint32 place = 0; // the position of its next member
};

// Ties candidates to groups by position alone: whoever reads groupOf must walk the parts and
// candidates in the same order as findGroups() did.
struct DuplicateSearch::Grouped {
    std::vector<Group> groups;
    std::vector<quint32> groupOf; // the group of each candidate, in their order
};

// What one thread finds in its part. Items are sorted into buckets by the first bits of their hashes, so
// duplicates end up in the same bucket.
struct DuplicateSearch::Collected {
    // Six bits make 64 buckets, so the bucket is the hash shifted right by 58. findGroups() uses
    // the low bits for its table, so that the items of one bucket still spread over it.
    static constexpr int bucketBits = 6;
    static constexpr size_t buckets = 1 << bucketBits;

    std::vector<Candidate> candidates[buckets];
    // Candidate::key can point into these, so they are kept until all buckets are grouped. Adding
    // to a deque leaves the existing elements where they are.
    std::deque<QByteArray> made; // keys that had to be converted for comparing
    bool hasKeys = false, lacksKeys = false;
};

DuplicateSearch::DuplicateSearch(dupSearchParamBlock what)
    : m_what(std::move(what))
{
}

// Defined here because destroying m_catalogs needs the complete OpenCatalog, which the header only
// declares.
DuplicateSearch::~DuplicateSearch() = default;

int DuplicateSearch::run(Progress &progress)
{
    load(progress);
    // Has to come before collect(), which reads the borrowed keys and the failures noted here.
    lendFindings();
    std::vector<Collected> collected = collect(progress);
    // Each part has its own flags, so they are put together here, before the parts are moved away.
    // Nothing is reported if no wanted item lacked its key.
    if (std::ranges::any_of(collected, &Collected::lacksKeys))
        m_keysMissed =
            std::ranges::any_of(collected, &Collected::hasKeys) ? KeysMissed::Some : KeysMissed::All;
    putInOrder(groupAll(std::move(collected), progress));
    addFurtherEntries();
    // If unique items are wanted, all searched catalogs matter: a change in one that has no listed
    // items can still give an item a duplicate or take it away.
    if (!m_what.uniqueOnly)
        forgetCatalogsWithoutDuplicates();
    // Safe to drop only now: the candidates pointed into these copies and addFurtherEntries() read
    // them, while m_groups holds nothing but IDs.
    m_catalogs.clear();
    return progress.isCancelled() ? Result::Cancelled : Result::Ok;
}

// A mounted path alone isn't enough. Missing folders and file IDs on this disk are taken as facts
// about the catalog, so it must surely be the right one.
static bool isConnected(quint32 catalog)
{
    return !ask<Volumes>()->mountedPath(catalog).isNull() && ask<Volumes>()->volumeIsCertain(catalog, false);
}

// Folders within a gone folder are found too, as their paths fail in the same way. collectFrom()
// relies on that, because it looks only at the direct parent of a file.
static QSet<quint32> findGoneFolders(const CatalogContents &catalog, const Progress &progress)
{
    QSet<quint32> gone;
    memWalkDynArray(catalog.data.items, [&](quint64, const void *entry) {
        const auto &item = *static_cast<const ItemRecord *>(entry);
        const QString path =
            item.isFolder() ? dbGetCatalogItemPath(catalog.block.mCatID, item.id) : QString();
        // Only ENOENT proves that a folder is gone. After any other error, such as a lack of
        // permission, it is treated as still there.
        platform::FileId found;
        if (!path.isNull() && platform::fileId(fileSystemPath(path), &found) == ENOENT)
            gone.insert(item.id);
        return !progress.isCancelled();
    });
    return gone;
}

void DuplicateSearch::load(Progress &progress)
{
    std::vector<quint32> ids = m_what.catalogs;
    // This order carries through all later steps: candidates come by ascending catalog, so the
    // members of a group needn't be sorted.
    std::ranges::sort(ids);
    std::vector<CatalogRef> catalogs;
    quint64 total = 0;
    for (const quint32 id : ids) {
        CatalogRef catalog = CatalogList::singleton().find(id);
        // The disk is there, but the place where the catalog starts isn't found on it. Then the
        // catalog is noted as gone as a whole, and isn't searched.
        if (catalog && m_what.uniqueOnly && isConnected(id)
            && dbGetVolumeStartPath(id, ask<Volumes>()->mountedPath(id)).isNull()) {
            m_goneFolders << FileNote{catalog->name()};
        } else if (catalog) {
            total += catalog->block().mNumberOfItems();
            catalogs.push_back(std::move(catalog));
        }
    }
    progress.setTotal(total);
    // Made in full size beforehand, so each thread can fill its own slot without a lock. Catalogs
    // that can't be loaded, or that weren't reached before a cancel, leave null.
    m_catalogs.resize(catalogs.size());

    std::atomic<size_t> next = 0;
    std::atomic<quint64> done = 0;
    constexpr size_t mostThreads = 8;
    runInParallel(std::min(catalogs.size(), mostThreads), [&](size_t) {
        // The atomic counter gives each index to one thread. With three catalogs, the fourth value
        // drawn is 3, which ends that thread's loop.
        for (size_t i = next++; i < catalogs.size() && !progress.isCancelled(); i = next++) {
            // First reads changes that other computers have made, unless this program is writing the catalog
            // right now.
            CatalogStorage::reload(*catalogs[i], false);
            auto open = std::make_unique<OpenCatalog>(catalogs[i]);
            std::shared_ptr<const ChildrenIndex> unused;
            if (const int error = catalogs[i]->load(&open->contents, &unused)) {
                TavLog(formatText(
                    "Find duplicates: cannot load catalog '%@', error %i", {catalogs[i]->name(), error}));
            } else {
                open->isConnected = m_what.uniqueOnly && isConnected(catalogs[i]->id());
                if (open->isConnected)
                    open->goneFolders = findGoneFolders(open->contents, progress);
                m_catalogs[i] = std::move(open);
            }
            progress.setDone(done += catalogs[i]->block().mNumberOfItems());
        }
    });
    // Must happen before anything refers to catalogs by position, as Candidate::catalog and the
    // results of compareCatalogs() do.
    std::erase(m_catalogs, nullptr);
    std::vector<CatalogRef> loaded;
    for (const auto &catalog : m_catalogs) {
        // The mark is taken from the loaded copy, which is what the results are based on, not from
        // the catalog as it is by now.
        m_groups.catalogs.insert(catalog->contents.block.mCatID, UpdateMark::of(catalog->contents));
        loaded.push_back(catalog->catalog);
        for (const quint32 folder : catalog->goneFolders) {
            // Notes only the topmost gone folder. If "A" and "A/B" are both gone, "A/B" is left
            // out because its parent is in the set.
            if (!catalog->goneFolders.contains(catalog->contents.data.record(folder)->parent))
                m_goneFolders << FileNote{
                    dbGetCatItemPathRef(catalog->catalog->id(), folder, '/', true, true)};
        }
    }
    std::vector<EntriesInCatalog> entries = compareCatalogs(loaded, progress);
    for (size_t i = 0; i < m_catalogs.size(); ++i)
        m_catalogs[i]->entries = std::move(entries[i]);
}

std::vector<DuplicateSearch::Collected> DuplicateSearch::collect(Progress &progress)
{
    // The items of all catalogs are numbered in one sequence, and this tells where each catalog
    // ends in it. Catalogs with 100, 0 and 50 items give {100, 100, 150}.
    std::vector<size_t> ends;
    size_t count = 0;
    for (const auto &catalog : m_catalogs)
        ends.push_back(count += catalog->contents.data.count());
    progress.setCaption(Text::Comparing());
    progress.setTotal(count);
    progress.setDone(0);

    constexpr size_t betweenLooks = 16'384;
    std::atomic<quint64> done = 0;
    // One for each part, so threads needn't lock.
    std::vector<Collected> collected(parallelParts(count));
    runInStretches(count, [&](size_t part, size_t begin, size_t end) {
        // The first catalog that ends after this position. With ends {100, 100, 150}, position 100
        // gives catalog 2, whose first item it is; the empty catalog 1 is passed over.
        auto catalog = size_t(std::ranges::upper_bound(ends, begin) - ends.begin());
        while (begin < end && !progress.isCancelled()) {
            const size_t first = catalog == 0 ? 0 : ends[catalog - 1];
            // Stops at the end of the stretch, at the end of the catalog, or after 16,384 items,
            // whichever comes first, so a cancel is noticed soon even in a large catalog.
            const size_t next = std::min({end, ends[catalog], begin + betweenLooks});
            collectFrom(catalog, begin - first, next - first, collected[part]);
            progress.setDone(done += next - begin);
            begin = next;
            // A loop, because several empty catalogs can end at the same position. The first
            // condition stops it after the last catalog.
            while (catalog < ends.size() && ends[catalog] <= begin)
                ++catalog;
        }
    });
    return collected;
}

// Accents can be stored in two ways, and old catalogs use another encoding.
static QByteArray comparableName(QByteArrayView name, TextEncoding encoding)
{
    // For example, "é" is 8E in Mac Roman, and C3 A9 or 65 CC 81 in UTF-8. All three become C3 A9,
    // so the names can be compared byte by byte.
    const QString text = encoding == TextEncoding::Utf8 ? PMRStringFromUTF8(name) : fromMacRoman(name);
    return text.normalized(QString::NormalizationForm_C).toUtf8();
}

// The result points into the catalog copy or into an element of made, so it is valid only as long
// as these are. Empty means that the item has no such key.
static QByteArrayView keyOf(const FindItem &item, DuplicateKey key, std::deque<QByteArray> &made)
{
    const auto keep = [&](QByteArray &&bytes) { return QByteArrayView(made.emplace_back(std::move(bytes))); };
    switch (key) {
    case DuplicateKey::Name:
    case DuplicateKey::NameNoExtension: {
        // Only files lose their extension: "a.jpg" then matches "a.png", while a folder's name is
        // compared whole, even with a dot in it.
        const bool isCut = key == DuplicateKey::NameNoExtension && item.record().isOneFile();
        const QByteArrayView whole = item.field(ItemField::Name);
        const QByteArrayView name = isCut ? whole.first(extensionStart(whole)) : whole;
        // ASCII has the same bytes in both encodings and in normalized form, so such names need no
        // copy.
        return isAscii(name) ? name : keep(comparableName(name, item.encodingOf(ItemField::Name)));
    }
    case DuplicateKey::Md5:
        return item.field(ItemField::Checksum);
    case DuplicateKey::Isrc:
        return item.field(ItemField::Isrc);
    case DuplicateKey::Bext:
        const QByteArrayView tags = item.field(ItemField::Id3);
        const QString id =
            tags.isEmpty() ? QString() : miBroadcastWaveID(mp3GetStringRef(tags, Id3Text::Comment));
        // An empty ID counts as no key. Otherwise, all files without one would seem to be
        // duplicates of each other.
        return id.isEmpty() ? QByteArrayView() : keep(id.toUtf8());
    }
    return {};
}

// If several catalogs list a file, perhaps only an older one has its checksum, or knows that the file failed
// a check. Then the entry that counts borrows that, as long as the file hasn't changed in between.
void DuplicateSearch::lendFindings()
{
    const bool hasName = m_what.key == DuplicateKey::Name || m_what.key == DuplicateKey::NameNoExtension;
    QHash<quint32, OpenCatalog *> byID;
    for (const auto &catalog : m_catalogs)
        byID.insert(catalog->contents.block.mCatID, catalog.get());
    std::deque<QByteArray> made;
    for (const auto &catalog : m_catalogs) {
        const QHash<quint32, DuplicateMember> &listedAgain = catalog->entries.listedAgain;
        if (listedAgain.isEmpty())
            continue;
        FindItem item(catalog->contents);
        const QSet<quint32> failed = itemsWithFailedCheck(catalog->contents.data);
        std::vector<quint32> items(failed.begin(), failed.end());
        // Each entry has a name of its own, so there is no key to borrow, and only failed checks
        // are worth passing on. For other keys, every entry that is listed again may have one to
        // lend.
        if (hasName)
            std::erase_if(items, [&](quint32 id) { return !listedAgain.contains(id); });
        else
            items.assign(listedAgain.keyBegin(), listedAgain.keyEnd());
        // Hashes have no fixed order. If several entries lend a key to the same item, the last one
        // replaces the others, so sorting makes the outcome the same each time.
        std::ranges::sort(items);
        for (const quint32 id : items) {
            const DuplicateMember member = listedAgain.value(id);
            // Relies on the counting entry being in one of the loaded catalogs, the only ones that
            // compareCatalogs() was given.
            OpenCatalog &other = *byID.value(member.catalog);
            const ItemRecord *record = catalog->contents.data.record(id),
                             *counting = other.contents.data.record(member.item);
            // Items may have been deleted since these copies of the catalogs were taken.
            if (!record || !counting || record->size() != counting->size()
                || record->modified != counting->modified)
                continue;
            if (failed.contains(id))
                other.entries.noCopies.insert(member.item);
            item.moveTo(*record);
            // The key is copied, since made ends with this function but borrowed keys are read in
            // collect().
            if (const QByteArrayView key = keyOf(item, m_what.key, made); !hasName && !key.isEmpty())
                other.borrowedKeys.insert(member.item, key.toByteArray());
        }
    }
}

bool DuplicateSearch::isWanted(const FindItem &item) const
{
    // Equal values mean the wrong kind: a file while folders are wanted (true, true), or a folder
    // while files are wanted (false, false). An item of exactly minSize is accepted.
    if (item.record().isOneFile() == m_what.foldersOnly || item.record().size() < m_what.minSize)
        return false;
    if (m_what.fileKind == DuplicateKind::All)
        return true;
    // A set of bits, so a file can be of several kinds at once; Media accepts any of the three.
    const quint32 kinds = fileKinds(item.nameOnDisk());
    switch (m_what.fileKind) {
    case DuplicateKind::Photos:
        return kinds & FileKind::Photo;
    case DuplicateKind::Movies:
        return kinds & FileKind::Movie;
    case DuplicateKind::Audio:
        return kinds & FileKind::Song;
    default:
        return kinds & (FileKind::Photo | FileKind::Movie | FileKind::Song);
    }
}

DuplicateMember DuplicateSearch::memberFor(const Candidate &candidate) const
{
    return {m_catalogs[candidate.catalog]->contents.block.mCatID, candidate.record->id};
}

// Twins must get equal hashes, or they would land in different buckets and never be compared. So
// whatever areTwins() ignores must not count here either.
quint64 DuplicateSearch::hashOf(const Candidate &candidate) const
{
    const ItemRecord &record = *candidate.record;
    // The same seed throughout the process, so hashes from different threads can be compared.
    const size_t seed = QHashSeed::globalSeed();
    // Hashing the item's identity spreads items without a key over the buckets, instead of piling
    // them up in one.
    if (candidate.keyLength == 0) // it can't be a duplicate of anything
        return qHashMulti(seed, candidate.catalog, record.id);
    // Properties that needn't match go in as 0. Without sameSize, files of 10 and 20 bytes with
    // the same key get the same hash.
    return qHashMulti(qHashBits(candidate.key, candidate.keyLength, seed),
        m_what.sameSize ? record.size() : 0, m_what.sameCreationDate ? record.created : 0,
        m_what.sameModificationDate ? record.modified : 0);
}

void DuplicateSearch::collectFrom(size_t index, size_t begin, size_t end, Collected &found) const
{
    const OpenCatalog &catalog = *m_catalogs[index];
    // If the key is the only thing to compare, items without one are skipped. Otherwise, they are unique.
    const bool needsKey = !m_what.uniqueOnly
        || !(m_what.sameSize || m_what.sameCreationDate || m_what.sameModificationDate || m_what.minSize > 0);
    const SharedBlocks &blocks = catalog.contents.data.items.blocks;
    FindItem item(catalog.contents);
    // Records are read where they are, block by block, so that candidates can point to them
    // instead of holding copies.
    auto place = blocks.placeOf(begin * sizeof(ItemRecord));
    for (size_t left = end - begin; left > 0 && !blocks.atEnd(place); place = blocks.nextBlock(place)) {
        const QByteArray &bytes = blocks.block(place).bytes;
        const auto *record = reinterpret_cast<const ItemRecord *>(bytes.constData() + place.offset);
        const auto *last = reinterpret_cast<const ItemRecord *>(bytes.constData() + bytes.size());
        for (; left > 0 && record < last; ++record, --left) {
            item.moveTo(*record);
            const bool isNoCopy = catalog.entries.noCopies.contains(record->id)
                || (record->flags & ItemFlag::HasDetails && item.details().has(failedFileCheck));
            // An entry that is listed again is left out because another one counts for its file.
            // Damaged files stay in when unique items are wanted, as they may have no good copy. A
            // folder is judged by itself, a file by its parent.
            if (!isWanted(item) || catalog.entries.listedAgain.contains(record->id)
                || (isNoCopy && !m_what.uniqueOnly)
                || catalog.goneFolders.contains(record->isFolder() ? record->id : record->parent))
                continue;
            QByteArrayView key = keyOf(item, m_what.key, found.made);
            // A borrowed key only fills a gap; the item's own key comes first.
            if (const auto borrowed = catalog.borrowedKeys.constFind(record->id);
                key.isEmpty() && borrowed != catalog.borrowedKeys.cend())
                key = *borrowed;
            (key.isEmpty() ? found.lacksKeys : found.hasKeys) = true;
            // Comes after the flags are set, so that keysMissed() also takes account of the items
            // skipped here.
            if (key.isEmpty() && needsKey)
                continue;
            Candidate candidate = {0, record, key.data(), quint32(key.size()), isNoCopy, quint32(index)};
            candidate.hash = hashOf(candidate);
            found.candidates[candidate.hash >> (64 - Collected::bucketBits)].push_back(candidate);
        }
    }
}

// The hash rules out most others quickly, but different items can share one, so everything is
// compared. Without a key, an item isn't even its own twin and ends up alone in a group.
bool DuplicateSearch::areTwins(const Candidate &one, const Candidate &other) const
{
    const ItemRecord &a = *one.record, &b = *other.record;
    return one.hash == other.hash && one.keyLength == other.keyLength && one.keyLength > 0
        && (!m_what.sameSize || a.size() == b.size()) && (!m_what.sameCreationDate || a.created == b.created)
        && (!m_what.sameModificationDate || a.modified == b.modified)
        && memcmp(one.key, other.key, one.keyLength) == 0;
}

// Null if its disk isn't connected.
QString DuplicateSearch::pathOf(const Candidate &candidate) const
{
    const DuplicateMember member = memberFor(candidate);
    return m_catalogs[candidate.catalog]->isConnected ? dbGetCatalogItemPath(member.catalog, member.item)
                                                      : QString();
}

// Two entries on one disk can be two names of the same file (hard links), as in backups that share unchanged
// files. If they are in different catalogs, the file may also have been moved in between. Only the disk
// itself can tell, so while it isn't connected, moved files count once, and hard links count as two files.
bool DuplicateSearch::areTwoFiles(const Candidate &older, const Candidate &newer) const
{
    const bool inOneCatalog = older.catalog == newer.catalog;
    // Hard links share their content, so two sizes in one catalog mean two files without asking
    // the disk. Between catalogs, sizes can differ because the file changed in the meantime.
    if (m_catalogs[older.catalog]->entries.disk != m_catalogs[newer.catalog]->entries.disk
        || (inOneCatalog && older.record->size() != newer.record->size()))
        return true;
    const QString path = pathOf(older);
    platform::FileId file, other;
    // The older path can't be checked or leads nowhere. In one catalog, that leaves two files; in
    // different ones, the file is taken as moved, say from "a/x" to "b/x", and counts once.
    if (path.isNull() || platform::fileId(fileSystemPath(path), &file) != 0)
        return inOneCatalog;
    const QString otherPath = pathOf(newer); // the same for two items in an archive
    return otherPath.isNull() || path == otherPath || platform::fileId(fileSystemPath(otherPath), &other) != 0
        || !file.sameFile(other);
}

// When looking for unique items, only files that others can rely on count, and the second one is enough.
void DuplicateSearch::addTo(Group &group, const Candidate &candidate) const
{
    // All candidates are already twins here, so for duplicates counting them is enough.
    if (!m_what.uniqueOnly) {
        ++group.count;
    } else if (group.count == 0 && !candidate.isNoCopy) {
        // Until now, first may have been a damaged file. The first good one takes its place.
        group = {&candidate, 1};
    } else if (group.count == 1 && !candidate.isNoCopy) {
        // Keeps the entry from the newer catalog. If a moved file is listed with ages 5 and 2, the
        // one with age 2 becomes first, and count stays 1, so only its current place is shown. At
        // equal ages, the earlier candidate stays.
        const auto ageOf = [&](const Candidate &one) { return m_catalogs[one.catalog]->entries.age; };
        const bool isNewer = ageOf(candidate) < ageOf(*group.first);
        const Candidate *newer = isNewer ? &candidate : group.first;
        const Candidate *older = isNewer ? group.first : &candidate;
        group = {newer, areTwoFiles(*older, *newer) ? 2u : 1u};
    }
}

DuplicateSearch::Grouped DuplicateSearch::findGroups(
    const std::vector<Collected> &collected, size_t bucket) const
{
    size_t count = 0;
    for (const Collected &part : collected)
        count += part.candidates[bucket].size();
    constexpr quint32 none = ~0u;
    constexpr size_t usual = 1 << 16; // a larger bucket has many files in few groups
    Grouped found;
    auto &[groups, groupOf] = found;
    groupOf.reserve(count);
    // A power of two, so that a mask can replace the division. 1,000 candidates give 2,002 and
    // thus 2,048 slots; even with no candidates there are two.
    std::vector<quint32> table(std::bit_ceil(2 * std::min(count, usual) + 2), none); // group numbers by hash
    // Gives the slot of the candidate's group, or the free one where a new group belongs. The
    // search ends only because some slots are always free; see the growth below.
    const auto slotOf = [&, &groups = groups](const Candidate &candidate) {
        size_t slot = candidate.hash & (table.size() - 1);
        while (table[slot] != none && !areTwins(*groups[table[slot]].first, candidate))
            slot = (slot + 1) & (table.size() - 1);
        return slot;
    };
    for (const Collected &part : collected) { // sorted, because the parts are
        for (const Candidate &candidate : part.candidates[bucket]) {
            quint32 &group = table[slotOf(candidate)];
            if (group == none) {
                group = quint32(groups.size());
                groups.push_back({&candidate});
            }
            addTo(groups[group], candidate);
            // Has to precede the growth of the table, since group refers to an element of it.
            groupOf.push_back(group);
            // Keeps less than half of the table in use. The largest first table has 262,144 slots
            // and is doubled when the 131,072nd group is added.
            if (2 * groups.size() < table.size())
                continue;
            // Slots depend on the size of the table, so every group is placed anew. Group numbers
            // don't change, so groupOf stays right.
            table.assign(2 * table.size(), none);
            for (quint32 i = 0; i < groups.size(); ++i)
                table[slotOf(*groups[i].first)] = i;
        }
    }
    return found;
}

DuplicateSearch::Bucket DuplicateSearch::group(const std::vector<Collected> &collected, size_t bucket) const
{
    Grouped grouped = findGroups(collected, bucket);
    // Goes through the candidates in the order of findGroups(), so the next element of groupOf
    // belongs to the next candidate.
    const auto visitAll = [&](const auto &visit) {
        auto ofNext = grouped.groupOf.begin();
        for (const Collected &part : collected) {
            for (const Candidate &candidate : part.candidates[bucket])
                visit(grouped.groups[*ofNext++], candidate);
        }
    };
    Bucket found;
    if (m_what.uniqueOnly) {
        found.members.reserve(grouped.groups.size());
        visitAll([&](const Group &group, const Candidate &candidate) {
            // With a count of 0, no good copy exists, so every member is listed. With 1, only the
            // good or newest entry is, and with 2, none.
            if (group.count == 0 || (group.count == 1 && group.first == &candidate))
                found.members.push_back(memberFor(candidate));
        });
        // groupAll() counts groups by their sizes, so unique items need them too.
        found.sizes.assign(found.members.size(), 1);
        return found;
    }
    quint32 place = 0;
    // Gives each group its range in members. Counts of 3, 1 and 2 become places 0 and 3 and sizes
    // {3, 2}; the single item gets count 0, which makes the next pass skip it.
    for (Group &group : grouped.groups) {
        if (group.count == 1) {
            group.count = 0;
            continue;
        }
        group.place = place;
        place += group.count;
        found.sizes.push_back(group.count);
    }
    found.members.resize(place);
    // Candidates arrive in ascending order, and each goes to the next position of its group, so
    // the members are in order as well.
    visitAll([&](Group &group, const Candidate &candidate) {
        if (group.count > 0)
            found.members[group.place++] = memberFor(candidate);
    });
    return found;
}

std::vector<DuplicateSearch::Bucket> DuplicateSearch::groupAll(
    std::vector<Collected> &&collected, Progress &progress)
{
    std::vector<Bucket> found(Collected::buckets);
    std::atomic<size_t> next = 0;
    size_t count = 0;
    for (const Collected &part : collected) {
        for (const std::vector<Candidate> &candidates : part.candidates)
            count += candidates.size();
    }
    runInParallel(parallelParts(count), [&](size_t) {
        // A bucket belongs to one thread, which alone touches its candidates and its result. After
        // a cancel, buckets not yet begun stay empty, so no group is left half done.
        for (size_t i = next++; i < found.size() && !progress.isCancelled(); i = next++) {
            found[i] = group(collected, i);
            // Frees memory as the search goes on. The converted keys must stay, because candidates
            // in other buckets may point to them.
            for (Collected &part : collected)
                part.candidates[i] = {};
            m_found += found[i].sizes.size();
        }
    });
    return found;
}

void DuplicateSearch::putInOrder(const std::vector<Bucket> &buckets)
{
    // The sizes stay empty here, which stands for one member per group.
    if (m_what.uniqueOnly) {
        for (const Bucket &bucket : buckets)
            m_groups.members.insert(m_groups.members.end(), bucket.members.begin(), bucket.members.end());
        std::ranges::sort(m_groups.members);
        return;
    }
    // Views into the buckets, so whole groups can be sorted without moving their members.
    std::vector<std::span<const DuplicateMember>> groups;
    for (const Bucket &bucket : buckets) {
        std::span<const DuplicateMember> left = bucket.members;
        for (const quint32 size : bucket.sizes) {
            groups.push_back(left.first(size));
            left = left.subspan(size);
        }
    }
    // The first member is enough to sort by, as it is the lowest of its group and belongs to no
    // other.
    std::ranges::sort(groups, {}, [](const auto &group) { return group.front(); });
    for (const auto &group : groups) {
        m_groups.members.insert(m_groups.members.end(), group.begin(), group.end());
        m_groups.sizes.push_back(quint32(group.size()));
    }
}

// If they are updated, the list stays as it is.
void DuplicateSearch::forgetCatalogsWithoutDuplicates()
{
    QSet<quint32> listed;
    std::optional<quint32> last; // most members follow others of their catalog
    const auto note = [&](const DuplicateMember &member) {
        // Looks into the set only when the catalog changes: members from catalogs 1, 1, 1, 2 cause
        // two insertions.
        if (std::exchange(last, member.catalog) != member.catalog)
            listed.insert(member.catalog);
    };
    std::ranges::for_each(m_groups.members, note);
    // The first halves of these pairs are members, which are already noted.
    std::ranges::for_each(m_groups.alsoListed | std::views::values, note);
    m_groups.catalogs.removeIf([&](const auto &catalog) { return !listed.contains(catalog.key()); });
}

void DuplicateSearch::addFurtherEntries()
{
    const auto listsAgain = [](const auto &catalog) { return !catalog->entries.listedAgain.isEmpty(); };
    if (std::ranges::none_of(m_catalogs, listsAgain))
        return;
    // A sorted copy for the binary search. The list itself is ordered by group, so a later group
    // can begin with a lower ID than the one before it ends with.
    std::vector<DuplicateMember> members = m_groups.members;
    std::ranges::sort(members);
    for (const auto &catalog : m_catalogs) {
        for (const auto &[item, member] : catalog->entries.listedAgain.asKeyValueRange()) {
            // Entries of files that aren't in the result are of no interest.
            if (std::ranges::binary_search(members, member))
                m_groups.alsoListed.emplace_back(member, DuplicateMember{catalog->catalog->id(), item});
        }
    }
    // The pairs were gathered in the order of hashes, but alsoListed has to be ascending.
    std::ranges::sort(m_groups.alsoListed);
}
