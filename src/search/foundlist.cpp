/*
 * Stores hits in parts, just as they were handed over, and gives them consecutive IDs. An ID is
 * found by a binary search for its part and then by its distance from the part's first ID. Removed
 * hits therefore stay in place and are only marked. The list of all IDs and the index by item are
 * made on demand and dropped when they no longer fit.
 */
#include "search/foundlist.h"

#include <algorithm>

FoundList &FoundList::singleton()
{
    static FoundList list;
    return list;
}

static quint64 itemKey(quint32 catalog, quint32 item)
{
    // Catalogue 2 and item 5 give 2 * 4294967296 + 5 = 8589934597. The cast must come first, as a
    // 32-bit number can't be shifted by 32.
    return quint64(catalog) << 32 | item;
}

void FoundList::add(FoundPart &&part)
{
    if (part.hits.empty())
        return;
    const quint32 firstID = m_nextID;
    // Three hits in an empty new list get 1 to 3, and the next part starts at 4. The size is read
    // before the part is moved away.
    m_nextID += quint32(part.hits.size());
    m_count += part.hits.size();
    m_parts.push_back({firstID, std::move(part)});
    m_all.reset();
    m_byItem.reset();
}

void FoundList::remove(quint32 hit)
{
    FoundHit *found = find(hit);
    if (!found)
        return;
    if (m_byItem)
        m_byItem->remove(itemKey(found->catalog, found->record.id));
    found->kind = FoundHit::Removed;
    --m_count;
    m_all.reset();
}

void FoundList::clear()
{
    m_parts.clear();
    m_count = 0;
    m_newNames.clear();
    m_all.reset();
    m_byItem.reset();
}

FoundList::Part *FoundList::partOf(quint32 hit)
{
    // Finds the first part that starts behind the hit; the one before it is the candidate. With
    // parts that start at 1, 4 and 10, hit 5 leads to the one at 4. Hit 0 has none.
    const auto behind = std::upper_bound(
        m_parts.begin(), m_parts.end(), hit, [](quint32 id, const Part &part) { return id < part.firstID; });
    return behind == m_parts.begin() ? nullptr : &*std::prev(behind);
}

FoundHit *FoundList::find(quint32 hit)
{
    Part *part = partOf(hit);
    // partOf() only checks the start, so an ID behind the end of the part must be refused here.
    if (!part || hit - part->firstID >= part->found.hits.size())
        return nullptr;
    FoundHit &found = part->found.hits[hit - part->firstID];
    return found.kind == FoundHit::Removed ? nullptr : &found;
}

const FoundHit *FoundList::last() const
{
    return m_parts.empty() ? nullptr : &m_parts.back().found.hits.back();
}

QString FoundList::name(quint32 hit)
{
    if (!find(hit))
        return {};
    const auto changed = m_newNames.constFind(hit);
    if (changed != m_newNames.constEnd())
        return *changed;
    const Part &part = *partOf(hit);
    return QString::fromUtf8(part.found.nameOf(hit - part.firstID));
}

void FoundList::setName(quint32 hit, const QString &name)
{
    if (find(hit))
        m_newNames.insert(hit, name);
}

template <typename Visitor>
void FoundList::forEach(const Visitor &visitor) const
{
    for (const Part &part : m_parts) {
        quint32 id = part.firstID;
        for (const FoundHit &hit : part.found.hits) {
            if (hit.kind != FoundHit::Removed)
                visitor(id, hit);
            // Counts removed hits as well, or all later IDs would be wrong.
            ++id;
        }
    }
}

quint32 FoundList::findItem(quint32 catalog, quint32 item)
{
    if (!m_byItem) {
        m_byItem.emplace();
        m_byItem->reserve(qsizetype(m_count));
        forEach([this](quint32 id, const FoundHit &hit) {
            if (hit.kind == FoundHit::Item)
                m_byItem->insert(itemKey(hit.catalog, hit.record.id), id);
        });
    }
    return m_byItem->value(itemKey(catalog, item));
}

bool FoundList::hasCatalog(quint32 catalog) const
{
    bool found = false;
    forEach([&](quint32, const FoundHit &hit) { found = found || hit.catalog == catalog; });
    return found;
}

FoundList::IDs FoundList::all()
{
    if (!m_all) {
        // Always a new vector, so a caller that still holds the old one can go on reading it.
        auto ids = std::make_shared<std::vector<quint32>>();
        ids->reserve(m_count);
        forEach([&](quint32 id, const FoundHit &) { ids->push_back(id); });
        m_all = ids;
    }
    return m_all;
}
