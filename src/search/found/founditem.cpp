/*
 * Builds the items that show search results. An item shares ownership of the part that its result
 * came from, so it can give its name and real token without going back to the list. Lists of items
 * are made in parallel from a copy of the list's entries and then joined; later calls continue
 * after the last ID already shown.
 */
#include "search/found/founditem.h"

#include "catalog/items/itemprefetch.h"
#include "core/base/parallel.h"
#include "core/base/sidebyside.h"
#include "search/found/foundlist.h"
#include "search/found/livehit.h"

static ItemRef itemOfHit(const FoundList::PartRef &part, quint32 hit, const ItemRef &parent)
{
    if (part && part->isLive())
        return std::make_shared<VextalItemLiveHit>(part->liveFile(hit), hit, parent);
    return std::make_shared<VextalItemFoundItem>(part, hit, parent);
}

// The base class is initialized first, so `part` is still filled when it is asked for isFolder.
// m_part takes it over afterwards.
VextalItemFoundItem::VextalItemFoundItem(
    std::shared_ptr<const ListedPart> part, quint32 hit, const ItemRef &parent)
    : VextalItem({ItemClass::FoundItem, 0, hit}, parent, part && part->hit(hit).isFolder)
    , m_part(std::move(part))
{
    setCanExpand(false);
}

ItemRef VextalItemFoundItem::itemWithFoundItemItemID(quint32 hit, const ItemRef &parent)
{
    return itemOfHit(FoundList::singleton().partOf(hit), hit, parent);
}

ItemRef VextalItemFoundItem::copyWithParent(const ItemRef &parent) const
{
    return std::make_shared<VextalItemFoundItem>(m_part, itemSubID(), parent);
}

pmrToken VextalItemFoundItem::realToken() const
{
    return m_part ? m_part->realToken(itemSubID()) : pmrToken();
}

QString VextalItemFoundItem::name() const
{
    return m_part ? m_part->name(itemSubID()) : QString();
}

std::optional<float> VextalItemFoundItem::similarity() const
{
    const float similarity = m_part ? m_part->hit(itemSubID()).similarity : 0;
    return similarity != 0 ? std::optional(similarity) : std::nullopt;
}

ItemList fdFoundItemsVextalItemList(const ItemRef &parent, quint32 after)
{
    const std::vector<FoundList::Entry> entries = FoundList::singleton().entries(after);
    if (entries.empty())
        return {};
    const quint32 first = qMax(after + 1, entries.front().part->firstID());
    std::vector<ItemList> lists(parallelParts(entries.back().part->endID() - first));
    runInParallel(lists.size(), [&](size_t number) {
        ItemList items;
        SideBySide<VextalItemFoundItem> found;
        // Tasks split the entries, not the results: 10 entries in 4 lists give 0-1, 2-4, 5-6 and
        // 7-9. Each task writes just its own element of `lists`, so no lock is needed.
        const size_t end = entries.size() * (number + 1) / lists.size();
        for (size_t entry = entries.size() * number / lists.size(); entry < end; ++entry) {
            entries[entry].forEachHit(after, [&](const FoundList::PartRef &part, quint32 hit) {
                items.append(part->isLive() ? itemOfHit(part, hit, parent) : found.make(part, hit, parent));
            });
        }
        lists[number] = std::move(items);
    });
    return joined(std::move(lists));
}

ItemList fdWithNewHits(ItemList hits, const ItemRef &parent)
{
    hits += fdFoundItemsVextalItemList(parent, hits.isEmpty() ? 0 : hits.last()->itemSubID());
    return hits;
}
