/*
 * Answers from the IDs alone where it can, and compares the versions at most once, when a question
 * first needs it; find() and formerly() then share the stored result.
 */
#include "catalog/versions/itemsafterupdate.h"

ItemsAfterUpdate::ItemsAfterUpdate(
    const ItemData &before, const ItemData &now, quint32 firstNewID, Compare compare)
    : m_now(now)
    , m_firstNewID(firstNewID)
    , m_compare(compare ? std::move(compare) : [=] { return MovedItems(before, now); })
{
}

MovedItems &ItemsAfterUpdate::compared()
{
    return m_compared ? *m_compared : m_compared.emplace(m_compare());
}

quint32 ItemsAfterUpdate::find(quint32 item)
{
    if (item < m_firstNewID && m_now.record(item))
        return item;
    const ItemRecord *last = m_now.count() ? m_now.recordAt(m_now.count() - 1) : nullptr;
    if (!last || last->id < m_firstNewID) // nothing is new
        return 0;
    const quint32 found = compared().find(item);
    return found < m_firstNewID ? 0 : found;
}

quint32 ItemsAfterUpdate::formerly(quint32 item)
{
    if (item < m_firstNewID)
        return item;
    const quint32 former = compared().formerly(item);
    // If the former item still exists under its own ID, this one is an additional item and counts
    // as new.
    return former < m_firstNewID && m_now.record(former) ? 0 : former;
}
