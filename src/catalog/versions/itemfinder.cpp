#include "catalog/versions/itemfinder.h"

#include "catalog/contents/itemvalues.h"
#include "core/text/strings.h"

namespace {
// Whether an item may have been renamed or moved, but not both.
bool looksLike(const ItemRecord &before, const ItemRecord &now, bool sameName)
{
    return before.isFolder() == now.isFolder() && before.created == now.created
        && (before.isFolder() || (before.size() == now.size() && before.type == now.type))
        && (sameName || before.parent == now.parent);
}
}

ItemFinder::ItemFinder(const ItemData &before, const ItemData &now, bool updated)
    : m_before(before)
    , m_now(now)
    , m_children(now.items)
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
        const ItemRecord *record = m_before.record(at);
        at = record ? record->parent : 0;
    }
    for (auto at = way.rbegin(); at != way.rend(); ++at)
        m_found.insert(*at, look(*at));
    return m_found.value(item);
}

QByteArray ItemFinder::nameIn(const ItemData &data, quint32 item) const
{
    if (!m_updated)
        return itemName(data, item);
    // An update converts the MacRoman names of old catalogs to UTF-8.
    const QByteArray name = itemNameOnDisk(data, item);
    return isValidUtf8(name) ? name : PMRStringFromMacRoman(name).toUtf8();
}

quint32 ItemFinder::look(quint32 item)
{
    const ItemRecord *before = m_before.record(item);
    if (!before)
        return 0;
    const ItemRecord *now = m_now.record(item);
    const QByteArray name = nameIn(m_before, item);
    const bool sameName = now && nameIn(m_now, item) == name;
    const quint32 folder = m_found.value(before->parent);
    if (folder != 0 || before->parent == 0) {
        if (sameName && now->parent == folder)
            return item;
        // If there was no update, an item whose ID existed before is still the same item, even if it now has
        // this name.
        const quint32 found = findByName(folder, name);
        if (found != 0 && (m_updated || !m_before.record(found)))
            return found;
    }
    if (m_updated)
        return 0;
    return now && looksLike(*before, *now, sameName) ? item : findRenumbered(item);
}

quint32 ItemFinder::findByName(quint32 folder, const QByteArray &name)
{
    auto names = m_names.find(folder);
    if (names == m_names.end()) {
        names = m_names.insert(folder, {});
        for (quint32 child : m_children.children(folder))
            names->insert(nameIn(m_now, child), child);
    }
    return names->value(name);
}

quint32 ItemFinder::findRenumbered(quint32 item)
{
    if (!m_renumbered) {
        m_renumbered.emplace();
        for (const flexRecord &field : m_now.fields) {
            if (field.field != ItemField::Details || m_before.record(field.id))
                continue;
            if (const quint32 old = blocksOfItem(m_now, field.id))
                m_renumbered->insert(old, field.id);
        }
    }
    return m_renumbered->value(item);
}
