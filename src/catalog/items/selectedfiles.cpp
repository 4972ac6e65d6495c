/*
 * Groups items in one pass by a key that says what counts as the same: the file's place, the
 * catalog or the item itself. The functions that return a flat list then take the first item of
 * each group or join the groups.
 */
#include "catalog/items/selectedfiles.h"

#include "catalog/items/fileplaces.h"
#include "catalog/items/realitem.h"

// Items with the same key form a group. The groups are in the order of their first items.
template <typename KeyOf>
static std::vector<ItemList> grouped(const ItemList &items, const KeyOf &keyOf)
{
    const ManyItemReads reads;
    std::vector<ItemList> groups;
    QHash<std::invoke_result_t<KeyOf, const VextalItem &>, size_t> known;
    for (const ItemRef &item : items) {
        const auto key = keyOf(*item);
        // An unknown key gives the index that the next group will get, which is how a new group is
        // noticed. The keys A, B, A give the groups 0, 1, 0.
        const size_t group = known.value(key, groups.size());
        if (group == groups.size()) {
            known.insert(key, group);
            groups.emplace_back();
        }
        groups[group] << item;
    }
    return groups;
}

std::vector<ItemList> selectedFiles(const ItemList &items)
{
    FilePlaces places;
    return grouped(items, [&](const VextalItem &item) { return places.of(item); });
}

std::vector<ItemList> itemsByDisk(const ItemList &items)
{
    return grouped(items, [](const VextalItem &item) {
        const RealItem real(item);
        // All items outside catalogs share the key 0 and so form one group.
        return real.isItem() ? real.catID : 0;
    });
}

static ItemList firstOfEach(const std::vector<ItemList> &groups)
{
    ItemList items;
    // No group is empty, since grouped() makes one only to put an item into it.
    for (const ItemList &group : groups)
        items << group.first();
    return items;
}

ItemList eachFileOnce(const ItemList &items)
{
    return firstOfEach(selectedFiles(items));
}

ItemList eachItemOnce(const ItemList &items)
{
    return firstOfEach(grouped(items, [](const VextalItem &item) {
        const RealItem real(item);
        // Items in catalogs differ by the number, all others by their path.
        return real.isItem() ? std::pair(quint64(real.catID) << 32 | real.catItemID, QString())
                             : std::pair(quint64(0), item.realFinderPath());
    }));
}

ItemList diskByDisk(const ItemList &items)
{
    ItemList ordered;
    for (const ItemList &onDisk : itemsByDisk(items))
        ordered += onDisk;
    return ordered;
}
