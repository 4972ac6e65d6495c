/*
 * Stores results as parts with consecutive IDs, under one mutex. Parts are appended and IDs only
 * grow, so the entries stay sorted and a binary search finds the part of a result. Removing a
 * result just sets a flag in its entry, which leaves the shared part unchanged for items and for
 * copies from entries().
 */
#include "search/found/foundlist.h"

#include <algorithm>

FoundList &FoundList::singleton()
{
    static FoundList list;
    return list;
}

quint64 FoundList::count() const
{
    const std::lock_guard lock(m_mutex);
    return m_count;
}

bool FoundList::add(FoundPart &&part, quint64 mostHits)
{
    const std::lock_guard lock(m_mutex);
    const quint64 room = mostHits - m_count;
    const bool hasRoom = part.hits.size() <= room;
    if (!hasRoom) {
        m_lacksSome = true;
        // With 2,999,998 of 3,000,000 results in the list, a part of 5 has room for 2. Then
        // hits[2] is the first to go, and the kept names end where its name starts. The resize
        // would drop that hit, so it comes second.
        part.names.truncate(part.hits[room].nameStart);
        part.hits.resize(room);
    }
    if (!part.hits.empty()) {
        m_count += part.hits.size();
        m_entries.push_back({std::make_shared<ListedPart>(std::move(part), m_nextID), {}});
        m_nextID = m_entries.back().part->endID();
    }
    return hasRoom;
}

bool FoundList::lacksSome() const
{
    const std::lock_guard lock(m_mutex);
    return m_lacksSome;
}

bool FoundList::remove(quint32 hit)
{
    const std::lock_guard lock(m_mutex);
    const size_t place = placeOf(hit);
    if (!has(place, hit))
        return false;
    Entry &entry = m_entries[place];
    // The first removal creates the flags, all false; later ones keep the size. In a part with IDs
    // 11 to 14, removing 13 sets flag 2 of 4.
    entry.removed.resize(entry.part->endID() - entry.part->firstID());
    entry.removed[hit - entry.part->firstID()] = true;
    --m_count;
    return true;
}

void FoundList::clear()
{
    const std::lock_guard lock(m_mutex);
    m_entries.clear();
    m_count = 0;
    m_lacksSome = false;
}

size_t FoundList::placeOf(quint32 hit) const
{
    const auto endOf = [](const Entry &entry) { return entry.part->endID(); };
    // With parts 1-3 and 4-9, whose ends are 4 and 10, result 4 gives place 1, and result 10 gives
    // 2, which is past the last entry.
    return size_t(std::ranges::upper_bound(m_entries, hit, {}, endOf) - m_entries.begin());
}

bool FoundList::has(size_t place, quint32 hit) const
{
    // After clear(), an older ID leads to place 0 but lies below the first ID there.
    return place < m_entries.size() && hit >= m_entries[place].part->firstID() && m_entries[place].has(hit);
}

FoundList::PartRef FoundList::partOf(quint32 hit) const
{
    const std::lock_guard lock(m_mutex);
    const size_t place = placeOf(hit);
    return has(place, hit) ? m_entries[place].part : nullptr;
}

quint32 FoundList::hitOf(const pmrToken &real) const
{
    if (real.theClass != ItemClass::Item && real.theClass != ItemClass::Catalog)
        return 0;
    const std::lock_guard lock(m_mutex);
    for (const Entry &entry : m_entries) {
        const quint32 hit = entry.part->catalog() == real.catID ? entry.part->hitOf(real.catItemID) : 0;
        if (hit != 0 && entry.has(hit))
            return hit;
    }
    return 0;
}

pmrToken FoundList::lastRealToken() const
{
    const std::lock_guard lock(m_mutex);
    const quint32 last = m_nextID - 1;
    // If the newest result was removed, this gives an empty token, not the result before it.
    return has(placeOf(last), last) ? m_entries.back().part->realToken(last) : pmrToken();
}

bool FoundList::hasCatalog(quint32 catalog) const
{
    const std::lock_guard lock(m_mutex);
    return std::ranges::any_of(m_entries, [catalog](const Entry &entry) {
        return entry.part->catalog() == catalog
            && (entry.removed.empty() || std::ranges::count(entry.removed, false) > 0);
    });
}

bool FoundList::hasHad(quint32 hit) const
{
    const std::lock_guard lock(m_mutex);
    const size_t place = placeOf(hit);
    return place < m_entries.size() && hit >= m_entries[place].part->firstID();
}

std::vector<FoundList::Entry> FoundList::entries(quint32 after) const
{
    const std::lock_guard lock(m_mutex);
    // The first part may begin before `after`, so callers have to pass `after` to forEachHit() as
    // well.
    return {m_entries.begin() + qptrdiff(placeOf(after + 1)), m_entries.end()};
}
