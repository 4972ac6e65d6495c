#include "cataloging/walk/keptids.h"

#include "catalog/contents/itemvalues.h"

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

// Old catalogs can have several values for the same field. Only one stays.
static int store(const ItemValues &values, quint32 item, flexDynArray &fields)
{
    if (itemValues(fields, item) == values
        && qsizetype(memGetFlexFields(fields, item).size()) == values.size())
        return 0; // just in another order
    memDeleteAllFlexData(fields, item);
    int error = 0;
    for (const auto &[field, value] : values.asKeyValueRange()) {
        if (!error)
            error = memAddFlexDataAtEnd(fields, item, field, quint64(value.size()), value.constData());
    }
    return error;
}

// Brings the items into the order of their IDs. Most are as before, so this only changes the others in a copy
// of the old version. Sorting a million items would take longer and need more memory.
static int renumber(const ItemData &before, ItemData &now, const IDs &ids)
{
    dynArray items = before.items;
    flexDynArray fields = before.fields;
    std::vector<bool> isThere(before.nextItemID());
    flexDynArray::const_iterator field = now.fields.begin(), fieldBefore = before.fields.begin();
    quint64 place = 0; // in `before`
    int error = 0;
    memWalkDynArray(now.items, [&](quint64, const void *entry) {
        ItemRecord item = *static_cast<const ItemRecord *>(entry);
        const quint32 number = item.id;
        item.id = ids[number];
        item.parent = ids[item.parent];
        const ItemRecord *old = before.recordAt(place);
        if (!old || old->id != item.id) { // otherwise, both have the same neighbors
            old = memGetItemIndexFromID(before.items, item.id, &place) ? nullptr : before.recordAt(place);
            fieldBefore = before.fields.from(item.id);
        }
        if (!old)
            error = memAppendItem(items, &item);
        else if (memcmp(old, &item, sizeof item) != 0)
            error = memSetItem(items, place, &item);
        if (old)
            isThere[item.id] = true;
        ++place;

        bool areSame = true;
        const auto isNextBefore = [&] {
            return fieldBefore != before.fields.end() && fieldBefore->id == item.id;
        };
        for (; field != now.fields.end() && field->id == number; ++field) {
            areSame = areSame && isNextBefore() && fieldBefore->field == field->field
                && fieldBefore->data == field->data;
            if (areSame)
                ++fieldBefore;
        }
        areSame = areSame && !isNextBefore();
        while (isNextBefore())
            ++fieldBefore;
        if (!areSame && !error)
            error = store(itemValues(now.fields, number), item.id, fields);
        return error == 0;
    });
    memWalkDynArray(before.items, [&](quint64, const void *entry) {
        const quint32 id = static_cast<const ItemRecord *>(entry)->id;
        if (!error && !isThere[id] && (error = memGetItemIndexFromID(items, id, &place)) == 0) {
            error = memDeleteOneItem(items, place);
            memDeleteAllFlexData(fields, id);
        }
        return error == 0;
    });
    now.items = items;
    now.fields = fields;
    return error;
}

int keepIDs(const std::vector<quint32> &former, bool isComplete, ScanResult &scan)
{
    ItemData &now = scan.catalog.data;
    const quint32 firstNew = scan.previous.data.nextItemID();
    if (now.count() >= std::numeric_limits<quint32>::max() - firstNew) // no IDs are left, so begin again
        return 0;
    const IDs ids = idsOf(now, former, firstNew);
    scan.catalog.firstNewID = firstNew;
    if (std::ranges::max(ids) < firstNew - 1)
        now.highestUsedID = firstNew - 1;
    scan.knowsAllFormer = isComplete;
    bool areSame = true;
    for (quint32 number = 0; number < ids.size(); ++number) {
        areSame = areSame && ids[number] == number;
        if (former[number] && former[number] != ids[number])
            scan.changedIDs.insert(former[number], ids[number]);
    }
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
    return error ? error : renumber(scan.previous.data, now, ids);
}
