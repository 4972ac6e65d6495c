#include "cataloging/walk/keptids.h"

#include <algorithm>
#include <cstring>
#include <limits>

using IDs = std::vector<quint32>; // new ones, by the number of the item

static IDs idsOf(const ItemData &now, const std::vector<quint32> &former, quint32 firstNew)
{
    IDs ids(now.count() + 1);
    std::vector<bool> isTaken(firstNew);
    quint32 next = firstNew;
    memWalkDynArray(now.items, [&](quint64, const void *entry) {
        const auto &item = *static_cast<const ItemRecord *>(entry);
        const quint32 old = former[item.id];
        const bool isKept = old > ids[item.parent] && !isTaken[old];
        ids[item.id] = isKept ? old : next++;
        if (isKept)
            isTaken[old] = true;
        return true;
    });
    return ids;
}

// Whether nothing has changed, although the items are in another order. Most updates find that, and then
// there is no need to sort a million items.
static bool haveOnlyOtherOrder(const ItemData &before, const ItemData &now, const IDs &ids)
{
    if (before.count() != now.count() || memGetFlexCount(before.fields) != memGetFlexCount(now.fields))
        return false;
    flexDynArray::const_iterator field = now.fields.begin(), fieldBefore = before.fields.begin();
    quint64 place = 0; // in `before`
    bool areSame = true;
    memWalkDynArray(now.items, [&](quint64, const void *entry) {
        ItemRecord item = *static_cast<const ItemRecord *>(entry);
        const quint32 number = item.id;
        item.id = ids[number];
        item.parent = ids[item.parent];
        const ItemRecord *old = before.recordAt(place);
        if (!old || old->id != item.id) { // otherwise, both have the same neighbors
            areSame = memGetItemIndexFromID(before.items, item.id, &place) == 0;
            old = before.recordAt(place);
            fieldBefore = before.fields.from(item.id);
        }
        areSame = areSame && memcmp(old, &item, sizeof item) == 0;
        for (; areSame && field != now.fields.end() && field->id == number; ++field, ++fieldBefore)
            areSame = fieldBefore != before.fields.end() && fieldBefore->id == item.id
                && fieldBefore->field == field->field && fieldBefore->data == field->data;
        ++place;
        return areSame;
    });
    return areSame && field == now.fields.end();
}

// The numbers of the items, in the order of their IDs.
static std::vector<quint32> inOrder(const IDs &ids)
{
    std::vector<std::pair<quint32, quint32>> order;
    order.reserve(ids.size());
    for (quint32 number = 1; number < ids.size(); ++number)
        order.emplace_back(ids[number], number);
    std::ranges::sort(order);
    std::vector<quint32> numbers;
    numbers.reserve(order.size());
    for (const auto &[id, number] : order)
        numbers.push_back(number);
    return numbers;
}

static int renumber(flexDynArray &fields, const IDs &ids, const std::vector<quint32> &order)
{
    flexDynArray sorted;
    int error = memNewFlexDynArray(sorted, memGetFlexCount(fields));
    flexDynArray::const_iterator field = fields.begin();
    quint32 last = 0;
    for (const quint32 number : order) {
        if (number != last + 1) // otherwise, it's the next one already
            field = fields.from(number);
        for (; !error && field != fields.end() && field->id == number; ++field)
            error = memAddFlexDataAtEnd(
                sorted, ids[number], field->field, quint64(field->data.size()), field->data.data());
        last = number;
    }
    fields = sorted;
    return error;
}

static int renumber(ItemData &data, const IDs &ids)
{
    const std::vector<quint32> order = inOrder(ids);
    dynArray sorted;
    int error = memNewDynArrayOf<ItemRecord>(sorted, order.size());
    for (const quint32 number : order) {
        ItemRecord item = *data.recordAt(number - 1);
        item.id = ids[number];
        item.parent = ids[item.parent];
        if (!error)
            error = memAppendItem(sorted, &item);
    }
    data.items = sorted;
    return error ? error : renumber(data.fields, ids, order);
}

int keepIDs(const std::vector<quint32> &former, ScanResult &scan)
{
    ItemData &now = scan.catalog.data;
    const quint32 firstNew = scan.previous.data.nextItemID();
    if (now.count() >= std::numeric_limits<quint32>::max() - firstNew) // no IDs are left, so begin again
        return 0;
    const IDs ids = idsOf(now, former, firstNew);
    scan.catalog.firstNewID = firstNew;
    if (std::ranges::max(ids) < firstNew - 1)
        now.highestUsedID = firstNew - 1;
    bool areSame = true;
    for (quint32 number = 0; areSame && number < ids.size(); ++number)
        areSame = ids[number] == number;
    if (areSame)
        return 0;
    scan.catalog.blocks->renumber(ids);
    flexDynArray sets;
    int error = memNewFlexDynArray(sets, 0);
    for (const flexRecord &set : scan.catalogSets) {
        if (!error)
            error =
                memAddFlexDataAtEnd(sets, ids[set.id], set.field, quint64(set.data.size()), set.data.data());
    }
    scan.catalogSets = sets;
    for (std::vector<quint32> *items : {&scan.missed.emptyFolders, &scan.missed.unclearFiles})
        std::ranges::transform(*items, items->begin(), [&](quint32 item) { return ids[item]; });
    if (error || !haveOnlyOtherOrder(scan.previous.data, now, ids))
        return error ? error : renumber(now, ids);
    now.items = scan.previous.data.items;
    now.fields = scan.previous.data.fields;
    return 0;
}
