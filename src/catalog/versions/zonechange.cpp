#include "catalog/versions/zonechange.h"

#include <limits>
#include <map>

qint32 zoneShiftBetween(TMTime before, TMTime now)
{
    constexpr qint64 zoneStep = 15, widest = 26 * 60;
    const qint64 minutes = qint64(now) - before;
    return before && now && minutes % zoneStep == 0 && qAbs(minutes) <= widest ? qint32(minutes) : 0;
}

using ZoneShifts = std::map<TMTime, qint32>; // by the old date, because of daylight saving time

// Empty if most items have kept their dates.
static ZoneShifts zoneShifts(const ItemData &before, const ItemData &now,
    const std::function<quint32(quint32)> &counterpart, quint64 sampleSize)
{
    ZoneShifts shifts;
    qint64 balance = 0; // shifted dates minus others
    const auto compare = [&](TMTime old, TMTime current) {
        const qint32 shift = zoneShiftBetween(old, current);
        if (shift)
            shifts.insert_or_assign(old, shift);
        if (old && current)
            balance += shift ? 1 : -1;
    };
    for (quint64 index = 0; index < before.count(); index += before.count() / sampleSize + 1) {
        const ItemRecord &item = *before.recordAt(index);
        const ItemRecord *there = now.record(counterpart(item.id));
        if (!there)
            continue;
        compare(item.created, there->created);
        if (item.isOneFile() && item.size() == there->size())
            compare(item.modified, there->modified);
    }
    return balance > 0 ? shifts : ZoneShifts();
}

std::optional<ItemData> inCurrentZone(const ItemData &before, const ItemData &now,
    const std::function<quint32(quint32)> &counterpart, TMTime *updated)
{
    constexpr quint64 fewItems = 100, allItems = std::numeric_limits<quint64>::max();
    if (zoneShifts(before, now, counterpart, fewItems).empty())
        return {};
    const ZoneShifts shifts = zoneShifts(before, now, counterpart, allItems);
    if (shifts.empty())
        return {};
    const auto shifted = [&](TMTime date) {
        auto nearest = shifts.lower_bound(date);
        if (nearest == shifts.end()
            || (nearest != shifts.begin() && date - std::prev(nearest)->first < nearest->first - date))
            --nearest;
        return date ? date + TMTime(nearest->second) : 0;
    };
    ItemData found = before;
    for (quint64 index = 0; index < before.count(); ++index) {
        ItemRecord item = *before.recordAt(index);
        item.created = shifted(item.created);
        item.modified = shifted(item.modified);
        if (memSetItem(found.items, index, &item))
            return {};
    }
    *updated = shifted(*updated);
    return found;
}
