#include "catalog/versions/itemfinder.h"

#include "catalog/contents/itemvalues.h"

// Whether an item may have been renamed or moved, but not both.
static bool looksLike(const ItemRecord &before, const ItemRecord &now, bool sameName)
{
    return before.isFolder() == now.isFolder() && before.created == now.created
        && (before.isFolder() || (before.size() == now.size() && before.type == now.type))
        && (sameName || before.parent == now.parent);
}

ItemFinder::ItemFinder(const ItemData &before, const ItemData &now, bool updated)
    : m_data(now)
    , m_before(before, {})
    , m_now(now, {})
    , m_updated(updated)
{
}

quint32 ItemFinder::find(quint32 item)
{
    // Find the parent folders first. Until they are found, they count as gone, so that loops of folders end.
    std::vector<quint32> way;
    for (quint32 at = item; at != 0 && !m_found.contains(at);) {
        m_found.insert(at, 0);
        way.push_back(at);
        const ComparedItem before = m_before.item(at);
        at = before ? before->parent : 0;
    }
    for (auto at = way.rbegin(); at != way.rend(); ++at)
        m_found.insert(*at, look(*at));
    return m_found.value(item);
}

quint32 ItemFinder::look(quint32 item)
{
    const ComparedItem before = m_before.item(item), now = m_now.item(item);
    if (!before)
        return 0;
    const bool sameName = now && now.name() == before.name();
    const quint32 folder = m_found.value(before->parent);
    if (folder != 0 || before->parent == 0) {
        if (sameName && now->parent == folder)
            return item;
        // If there was no update, an item whose ID existed before is still the same item, even if it now has
        // this name.
        const ComparedItem found = m_now.childNamed(folder, before.name(), before->isOneFile());
        if (found && (m_updated || !m_before.item(found.id())))
            return found.id();
    }
    if (m_updated)
        return 0;
    return now && looksLike(*before.record, *now.record, sameName) ? item : findRenumbered(item);
}

quint32 ItemFinder::findRenumbered(quint32 item)
{
    if (!m_renumbered) {
        m_renumbered.emplace();
        for (const flexRecord &field : m_data.fields) {
            if (field.field != ItemField::Details || m_before.item(field.id))
                continue;
            if (const quint32 old = blocksOfItem(m_data, field.id))
                m_renumbered->insert(old, field.id);
        }
    }
    return m_renumbered->value(item);
}
