/*
 * Answers questions about a catalog's items from contents that were fetched once, so later edits
 * don't show. Parents and ancestors are read directly from the records while these are sound and
 * no index exists; everything else about the tree goes through an index that is built or fetched
 * on first use. ItemReader looks up single items in such a snapshot: its own, a given one, or the
 * one that ManyItemReads shares on the thread.
 */
#include "catalog/storage/snapshot.h"

#include "catalog/contents/childrenindex.h"
#include "catalog/storage/cataloglist.h"
#include "core/text/strings.h"

#include <QSet>
#include <algorithm>
#include <unordered_map>

CatalogSnapshot::CatalogSnapshot(quint32 catalog)
    : CatalogSnapshot(CatalogList::singleton().find(catalog))
{
}

CatalogSnapshot::CatalogSnapshot(const CatalogRef &catalog)
    : m_catalog(catalog)
{
    // For a null catalog, the result stays NotFound and the contents stay empty.
    if (catalog)
        m_result = catalog->load(&m_contents, &m_index);
}

QString CatalogSnapshot::text(QByteArrayView bytes) const
{
    return usesUtf8() ? PMRStringFromUTF8(bytes) : PMRStringFromMacRoman(bytes);
}

CatalogSnapshot::CatalogSnapshot(const CatalogRef &catalog, const CatalogContents &earlier)
    : m_catalog(catalog)
    , m_contents(earlier)
    , m_result(Result::Ok)
{
}

const ChildrenIndex &CatalogSnapshot::index() const
{
    // This writes to a member of a const object without a lock, which is why threads must not
    // share a snapshot.
    if (!m_index)
        m_index =
            m_sharesIndex ? m_catalog->children(data()) : std::make_shared<const ChildrenIndex>(data().items);
    return *m_index;
}

std::span<const quint32> CatalogSnapshot::children(quint32 folder) const
{
    // After a failed load the catalog may be null, so the index must not be asked for.
    return m_result ? std::span<const quint32>() : index().children(folder);
}

std::vector<quint32> CatalogSnapshot::descendants(quint32 folder) const
{
    std::vector<quint32> found;
    const auto add = [&](quint32 id) {
        const std::span<const quint32> inside = children(id);
        found.insert(found.end(), inside.begin(), inside.end());
    };
    add(folder);
    // The list grows while the loop runs, so it goes by position; iterators would become invalid.
    // If folder 0 holds 2 and 5, and 2 holds 7, the list is 2, 5, then 2, 5, 7.
    for (size_t i = 0; i < found.size(); ++i)
        add(found[i]);
    std::sort(found.begin(), found.end());
    return found;
}

// In an undamaged catalog, every parent is a folder with a lower ID. Checking this needs no index, so
// deleting and moving many items, which discard the index, don't have to rebuild it for each one.
static bool isSoundlyPlaced(const ItemData &data, const ItemRecord *record)
{
    // Each step must lead to a lower ID, so this ends even if damaged records point at each other.
    while (record->parent != 0) {
        record = record->parent < record->id ? data.record(record->parent) : nullptr;
        if (!record || !record->isFolder())
            return false;
    }
    return true;
}

quint32 CatalogSnapshot::parent(const ItemRecord &record) const
{
    // The index gets the stored parent too, but may answer with another one for items that can't
    // be reached from the top.
    return !m_index && isSoundlyPlaced(data(), &record) ? record.parent
                                                        : index().parent(record.id, record.parent);
}

std::vector<quint32> CatalogSnapshot::ancestors(quint32 item) const
{
    std::vector<quint32> found;
    const ItemRecord *at = data().record(item);
    // One check is enough for the whole way up, because it has already visited every folder on it.
    const bool isSound = at && !m_index && isSoundlyPlaced(data(), at);
    while (at && (at = data().record(isSound ? at->parent : index().parent(at->id, at->parent))))
        found.push_back(at->id);
    return found;
}

std::vector<quint32> CatalogSnapshot::outermost(const std::vector<quint32> &items) const
{
    const QSet<quint32> all(items.begin(), items.end());
    std::vector<quint32> found(all.begin(), all.end());
    std::ranges::sort(found);
    const auto isAmongThem = [&](quint32 id) { return all.contains(id); };
    quint32 folder = 0;
    bool goesWithFolder = false;
    // Relies on the sorted order only for speed: the answer for one folder is reused until the
    // folder changes. From 5, 7 and 9, where 7 is in 5 and 9 is in 7, only 5 remains. Unknown
    // items count as being at the top and stay.
    std::erase_if(found, [&](quint32 item) {
        const ItemRecord *record = data().record(item);
        const quint32 itsFolder = record ? parent(*record) : 0;
        if (itsFolder != folder) { // most items have the same folder as the one before
            folder = itsFolder;
            goesWithFolder =
                folder != 0 && (isAmongThem(folder) || std::ranges::any_of(ancestors(folder), isAmongThem));
        }
        return goesWithFolder;
    });
    return found;
}

struct ManyItemReads::Snapshots {
    std::unordered_map<quint32, CatalogSnapshot> byID;
};
thread_local ManyItemReads::Snapshots *ManyItemReads::current = nullptr;

ManyItemReads::ManyItemReads()
{
    // Only the outermost object on a thread creates the snapshots. Nested ones use them and leave
    // them alone when they end.
    if (!current) {
        m_own = std::make_unique<Snapshots>();
        current = m_own.get();
    }
}

ManyItemReads::~ManyItemReads()
{
    if (m_own)
        current = nullptr;
}

ItemReader::ItemReader(quint32 catalog, quint32 item)
{
    // The snapshot is taken at the first read of each catalog. Elements of an unordered_map keep
    // their address when it grows, so pointers in earlier readers stay valid.
    m_snapshot = ManyItemReads::current
        ? &ManyItemReads::current->byID.try_emplace(catalog, catalog).first->second
        : &m_own.emplace(catalog);
    find(item);
}

ItemReader::ItemReader(const CatalogSnapshot &snapshot, quint32 item)
    : m_snapshot(&snapshot)
{
    find(item);
}

void ItemReader::find(quint32 item)
{
    // The record is never null, so readers of unknown items can still be asked for flags or a
    // parent. Its ID of 0 makes them false.
    static constexpr ItemRecord none;
    const ItemRecord *found = m_snapshot->data().record(item);
    m_record = found ? found : &none;
}

QByteArrayView ItemReader::field(quint32 code) const
{
    quint64 length = 0;
    const char *bytes = nullptr;
    if (!*this || memGetFlexDataInfo(m_snapshot->data().fields, id(), code, &length, &bytes) != Result::Ok)
        return {};
    return {bytes, qsizetype(length)};
}

QString ItemReader::text(quint32 code) const
{
    // Fields up to SecondVersion are in the catalog's own encoding, which can be Mac Roman. Those
    // with higher codes are UTF-8 in every catalog.
    return code <= ItemField::SecondVersion ? m_snapshot->text(field(code)) : PMRStringFromUTF8(field(code));
}

QString ItemReader::nameOnDisk() const
{
    const QString kept = text(ItemField::NameOnDisk);
    return kept.isEmpty() ? name() : m_snapshot->shownName(kept);
}

ItemDetails ItemReader::details() const
{
    return ItemDetails::decode(field(ItemField::Details).toByteArray());
}
