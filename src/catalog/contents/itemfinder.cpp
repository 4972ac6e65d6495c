#include "catalog/contents/itemfinder.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/records/itemdetails.h"
#include "core/text/strings.h"

#include <algorithm>

namespace {
// Whether an item may have been renamed or moved, but not both.
bool looksLike(const ItemRecord &before, const ItemRecord &now, bool sameName)
{
    return before.isFolder() == now.isFolder() && before.created == now.created
        && (before.isFolder() || (before.size() == now.size() && before.type == now.type))
        && (sameName || before.parent == now.parent);
}

// Whether all values are equal that don't change when a file is renamed or moved. A folder's modification
// date changes with its contents, so it doesn't count.
bool hasSameFacts(const ItemRecord &a, const ItemRecord &b)
{
    return a.isFolder() == b.isFolder() && a.created == b.created
        && (a.isFolder() || (a.size() == b.size() && a.modified == b.modified));
}

// Photos of a burst can share their capture date. If another one comes to the disk later, it has its own size
// and creation date, but the same modification date, which an edit would have changed.
bool isAnotherOfItsBurst(const ItemRecord &before, const ItemRecord &now)
{
    return before.created != now.created && before.modified == now.modified && before.size() != now.size();
}

quint32 hashOfFacts(const ItemRecord &item)
{
    return quint32(item.isFolder() ? qHashMulti(0, item.created)
                                   : qHashMulti(1, item.created, item.modified, item.size()));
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

ItemFinder &ItemFinder::backwards()
{
    if (!m_backwards)
        m_backwards = std::make_unique<ItemFinder>(m_now, m_before, true);
    return *m_backwards;
}

const std::vector<ItemFinder::Likeness> &ItemFinder::likenesses()
{
    if (m_likenesses.empty()) {
        m_likenesses.reserve(m_now.count());
        for (quint64 index = 0; index < m_now.count(); ++index)
            m_likenesses.push_back({hashOfFacts(*m_now.recordAt(index)), m_now.recordAt(index)->id});
        std::ranges::sort(m_likenesses);
    }
    return m_likenesses;
}

std::vector<quint32> ItemFinder::newItemsLike(const ItemRecord &before)
{
    constexpr size_t most = 1000;
    std::vector<quint32> found;
    const quint32 hash = hashOfFacts(before);
    for (auto at = std::ranges::lower_bound(likenesses(), Likeness{hash, 0});
         at != m_likenesses.end() && at->hash == hash && found.size() < most; ++at) {
        if (hasSameFacts(before, *m_now.record(at->item)) && backwards().find(at->item) == 0)
            found.push_back(at->item);
    }
    return found;
}

// What usually stays the same when a program edits the metadata of a file: the capture date, which has
// seconds, with the name or with the size in pixels; and the name with the creation date.
QByteArrayList ItemFinder::lastingFacts(const ItemData &data, quint32 item) const
{
    QByteArrayList facts;
    const ItemRecord &record = *data.record(item);
    if (record.isFolder())
        return facts;
    const QByteArray details = fieldOfItem(data, item, ItemField::Details).toByteArray();
    if (const quint64 captured = ItemDetails::decode(details).number(ItemDetail::CaptureDate)) {
        const tmMediaInfo media = miGetCatItemMediaInfo(data, item).value_or(tmMediaInfo());
        facts << QByteArray::number(captured) + ':' + nameIn(data, item);
        facts << QByteArray::number(captured) + ' ' + QByteArray::number(media.tmmiType) + ' '
                + QByteArray::number(media.tmmiSortValue2);
    }
    if (record.created)
        facts << QByteArray::number(record.created) + '/' + nameIn(data, item);
    return facts;
}

std::vector<quint32> ItemFinder::newFilesWith(const QByteArray &lastingFact)
{
    if (!m_edited) {
        m_edited.emplace();
        const std::vector<Likeness> &now = likenesses(), &before = backwards().likenesses();
        for (auto at = now.begin(); at != now.end();) {
            const auto alike = std::ranges::equal_range(at, now.end(), at->hash, {}, &Likeness::hash);
            const auto former = std::ranges::equal_range(before, at->hash, {}, &Likeness::hash);
            if (alike.size() > 1 || former.size() != 1) { // otherwise, its dates and size tell enough
                for (const Likeness &one : alike) {
                    for (const QByteArray &fact : lastingFacts(m_now, one.item))
                        m_edited->insert(fact, one.item);
                }
            }
            at = alike.end();
        }
    }
    std::vector<quint32> found;
    for (const quint32 item : m_edited->values(lastingFact)) {
        if (backwards().find(item) == 0)
            found.push_back(item);
    }
    return found;
}

quint32 ItemFinder::findOnVolume(quint32 item)
{
    if (const auto found = m_foundOnVolume.constFind(item); found != m_foundOnVolume.constEnd())
        return *found;
    m_foundOnVolume.insert(item, 0); // so that loops of folders end
    const quint32 found = lookOnVolume(item);
    m_foundOnVolume.insert(item, found);
    return found;
}

quint32 ItemFinder::lookOnVolume(quint32 item)
{
    const quint32 inItsPlace = find(item);
    const ItemRecord *before = m_before.record(item);
    if (inItsPlace || !before)
        return inItsPlace;
    if (const quint32 unedited = findUnedited(item, *before))
        return unedited;
    for (const QByteArray &fact : lastingFacts(m_before, item)) {
        const std::vector<quint32> found = newFilesWith(fact);
        if (found.size() == 1 && backwards().newFilesWith(fact).size() == 1
            && (nameIn(m_now, found.front()) == nameIn(m_before, item)
                || !isAnotherOfItsBurst(*before, *m_now.record(found.front()))))
            return found.front();
    }
    return 0;
}

quint32 ItemFinder::findUnedited(quint32 item, const ItemRecord &before)
{
    if (!before.created && (before.isFolder() || !before.modified))
        return 0;
    const QByteArray name = nameIn(m_before, item);
    const quint32 folder = before.parent ? findOnVolume(before.parent) : 0;
    std::vector<quint32> namesakes, neighbours;
    for (const quint32 found : newItemsLike(before)) {
        if (nameIn(m_now, found) == name)
            namesakes.push_back(found);
        else if (m_now.record(found)->parent == folder && (folder || !before.parent))
            neighbours.push_back(found);
    }
    if (!namesakes.empty())
        return namesakes.size() == 1 ? namesakes.front() : 0;
    if (neighbours.size() != 1)
        return 0;
    // If several similar items are missing from the folder, we can't tell which of them was renamed.
    const auto wasBeside = [&](quint32 gone) { return m_before.record(gone)->parent == before.parent; };
    const std::vector<quint32> gone = backwards().newItemsLike(*m_now.record(neighbours.front()));
    return std::ranges::count_if(gone, wasBeside) == 1 ? neighbours.front() : 0;
}
