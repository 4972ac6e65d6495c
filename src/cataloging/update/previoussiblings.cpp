/*
 * Pairs the entries of a folder with its old items, by their shared order first and by a hash of
 * name keys if that fails. Call leaveOut() before the first take(), since removing items shifts
 * the positions that m_next and m_byKey hold, and missed() after the last one.
 */
#include "cataloging/update/previoussiblings.h"

// Each value exceeds the sum of those after it: a free sibling with the same facts has 3, less
// than the 4 for an equal name.
static constexpr int sameName = 4, sameFacts = 2, isFree = 1, perfect = sameName + sameFacts + isFree;

PreviousSiblings::PreviousSiblings(
    const PreviousItems &items, const ClockShifts &shifts, std::optional<quint32> folder)
    : m_items(items)
    , m_shifts(shifts)
{
    for (const quint32 id : folder ? items.children(*folder) : std::span<const quint32>())
        m_siblings.push_back({items.data().record(id)});
}

const ItemRecord *PreviousSiblings::take(const FoundEntry &entry)
{
    const bool isNext = m_next < m_siblings.size() && likeness(m_next, entry) == perfect;
    const std::optional<size_t> found = isNext ? m_next : search(entry);
    if (!found)
        return nullptr;
    // If a, b, c, d are now a, c, d, only c needs a search, and d is next again.
    m_next = *found + 1;
    m_siblings[*found].isTaken = true;
    return m_siblings[*found].item;
}

void PreviousSiblings::leaveOut(const ItemRecord &item)
{
    std::erase_if(m_siblings, [&](const Sibling &sibling) { return sibling.item == &item; });
}

std::vector<const ItemRecord *> PreviousSiblings::missed(bool folders) const
{
    std::vector<const ItemRecord *> missed;
    for (const Sibling &sibling : m_siblings) {
        if (!sibling.isTaken && sibling.item->isFolder() == folders)
            missed.push_back(sibling.item);
    }
    return missed;
}

// Names that differ on disk can have the same key: two spellings, or bytes that aren't UTF-8.
int PreviousSiblings::likeness(size_t index, const FoundEntry &entry) const
{
    const auto &[item, isTaken] = m_siblings[index];
    return (m_items.diskName(*item) == entry.catalogName() ? sameName : 0)
        + (m_shifts.isUnchanged(*item, entry.record) ? sameFacts : 0) + (isTaken ? 0 : isFree);
}

std::optional<size_t> PreviousSiblings::search(const FoundEntry &entry)
{
    // Fills the hash once, because afterwards it's as large as the list.
    for (size_t index = size_t(m_byKey.size()); index < m_siblings.size(); ++index)
        m_byKey.insert(m_items.nameKey(*m_siblings[index].item), index);
    std::optional<size_t> best;
    for (const size_t index : m_byKey.values(nameKey(entry.catalogName()))) { // in reverse order
        // With equal scores, the one visited last wins, which has the lowest position.
        if (!best || likeness(index, entry) >= likeness(*best, entry))
            best = index;
    }
    return best;
}
