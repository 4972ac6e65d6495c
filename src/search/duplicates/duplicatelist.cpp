#include "search/duplicates/duplicatelist.h"

#include "catalog/storage/cataloglist.h"

#include <algorithm>
#include <numeric>

DuplicateList::DuplicateList(DuplicateGroups &&groups, const dupSearchParamBlock &what)
    : m_groups(std::move(groups))
    , m_uniqueOnly(what.uniqueOnly)
    , m_foldersOnly(what.foldersOnly)
    , m_gone(m_groups.members.size())
{
    if (m_groups.sizes.empty())
        return;
    m_begins = {0};
    for (const quint32 size : m_groups.sizes)
        m_begins.push_back(m_begins.back() + size);
}

std::vector<DuplicateMember> DuplicateList::membersOf(size_t group) const
{
    std::vector<DuplicateMember> members;
    for (size_t place = begin(group); place < end(group); ++place) {
        if (!m_gone[place])
            members.push_back(m_groups.members[place]);
    }
    return members;
}

bool DuplicateList::hasTwins(size_t group) const
{
    const auto first = m_gone.begin() + qptrdiff(begin(group)), last = m_gone.begin() + qptrdiff(end(group));
    return std::find(first + 1, last, false) != last;
}

std::vector<DuplicateMember> DuplicateList::entriesOf(const DuplicateMember &member) const
{
    std::vector<DuplicateMember> entries = {member};
    for (const auto &[listed, entry] : std::ranges::equal_range(
             m_groups.alsoListed, member, {}, &std::pair<DuplicateMember, DuplicateMember>::first))
        entries.push_back(entry);
    return entries;
}

size_t DuplicateList::placeOf(const DuplicateMember &member)
{
    const std::vector<DuplicateMember> &members = m_groups.members;
    const auto memberAt = [&](quint32 place) { return members[place]; };
    if (m_places.empty()) {
        m_places.resize(members.size());
        std::iota(m_places.begin(), m_places.end(), 0);
        if (!std::ranges::is_sorted(m_places, {}, memberAt)) // unique items usually are
            std::ranges::sort(m_places, {}, memberAt);
    }
    const auto found = std::ranges::lower_bound(m_places, member, {}, memberAt);
    return found != m_places.end() && members[*found] == member ? *found : members.size();
}

DuplicateList::Removed DuplicateList::remove(const DuplicateMember &member)
{
    const size_t place = placeOf(member);
    if (place == m_gone.size() || m_gone[place])
        return Removed::Nothing;
    m_gone[place] = true;
    if (m_begins.empty())
        return Removed::Member;
    const auto next = std::ranges::upper_bound(m_begins, quint32(place));
    const size_t group = size_t(next - m_begins.begin()) - 1;
    return place != begin(group) && !hasTwins(group) ? Removed::LastTwin : Removed::Member;
}

std::vector<quint32> DuplicateList::entriesAmong(quint32 catalog, const std::vector<quint32> &items)
{
    if (!m_groups.catalogs.contains(catalog))
        return {};
    QSet<quint32> otherEntries;
    for (const auto &[member, entry] : m_groups.alsoListed) {
        if (entry.catalog == catalog)
            otherEntries.insert(entry.item);
    }
    std::vector<quint32> entries;
    std::ranges::copy_if(items, std::back_inserter(entries), [&](quint32 item) {
        return placeOf({catalog, item}) < m_gone.size() || otherEntries.contains(item);
    });
    return entries;
}

bool DuplicateList::putBack(const std::map<DuplicateMember, DuplicateMember> &items)
{
    std::vector<std::pair<size_t, DuplicateMember>> places;
    for (const auto &[before, now] : items) {
        const size_t place = placeOf(before);
        if (place < m_gone.size() && (m_gone[place] || before != now))
            places.emplace_back(place, now);
    }
    for (const auto &[place, now] : places) {
        m_groups.members[place] = now;
        m_gone[place] = false;
    }
    m_places.clear(); // because of the new IDs
    const auto renumber = [&](DuplicateMember &entry) {
        if (const auto known = items.find(entry); known != items.end())
            entry = known->second;
    };
    for (auto &[member, entry] : m_groups.alsoListed) {
        renumber(member);
        renumber(entry);
    }
    std::ranges::sort(m_groups.alsoListed);
    return !places.empty();
}

bool DuplicateList::dropVanished(const QSet<quint32> &catalogs)
{
    QHash<quint32, ItemData> loaded;
    for (const quint32 id : catalogs) {
        ItemData data;
        const CatalogRef catalog = CatalogList::singleton().find(id);
        if (m_groups.catalogs.contains(id) && catalog && catalog->load(&data) == Result::Ok)
            loaded.insert(id, data);
    }
    bool any = false;
    for (size_t place = 0; !loaded.isEmpty() && place < m_gone.size(); ++place) {
        const DuplicateMember &member = m_groups.members[place];
        const auto data = m_gone[place] ? loaded.cend() : loaded.constFind(member.catalog);
        if (data != loaded.cend() && !data->record(member.item))
            any = m_gone[place] = true;
    }
    return any;
}

bool DuplicateList::idsHold() const
{
    for (const auto &[id, mark] : m_groups.catalogs.asKeyValueRange()) {
        const CatalogRef catalog = CatalogList::singleton().find(id);
        if (!catalog || UpdateMark::of(catalog->contents()) != mark)
            return false;
    }
    return true;
}
