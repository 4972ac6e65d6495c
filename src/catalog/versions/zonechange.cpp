#include "catalog/versions/zonechange.h"

#include <QSet>
#include <limits>

qint32 zoneShiftBetween(TMTime before, TMTime now)
{
    constexpr qint64 zoneStep = 15, widest = 26 * 60;
    const qint64 minutes = qint64(now) - before;
    return before && now && minutes % zoneStep == 0 && qAbs(minutes) <= widest ? qint32(minutes) : 0;
}

using SizeAndDate = std::pair<quint64, TMTime>;

static QSet<SizeAndDate> sizesAndDates(const ItemData &data)
{
    QSet<SizeAndDate> found;
    for (quint64 index = 0; index < data.count(); ++index)
        found.insert({data.recordAt(index)->size(), data.recordAt(index)->modified});
    return found;
}

static constexpr quint64 allItems = std::numeric_limits<quint64>::max();

ZoneShifts zoneShifts(const ItemData &before, const CurrentRecord &current, quint64 sampleSize)
{
    ZoneShifts shifts;
    qint64 balance = 0; // shifted dates minus others
    qint64 doubtful = 0; // files that may have been renamed instead
    const auto compare = [&](TMTime old, TMTime now) {
        const qint32 shift = zoneShiftBetween(old, now);
        if (shift)
            shifts.insert_or_assign(old, shift);
        if (old && now)
            balance += shift ? 1 : -1;
    };
    QSet<SizeAndDate> known; // of the old items; filled when first needed
    for (quint64 index = 0; index < before.count(); index += before.count() / sampleSize + 1) {
        const ItemRecord &item = *before.recordAt(index);
        const std::optional<ItemRecord> now = current(item);
        if (!now)
            continue;
        const bool isFile = item.isOneFile() && item.size() == now->size();
        // A recording that was made exactly an hour earlier may have got this name.
        if (isFile && zoneShiftBetween(item.modified, now->modified)) {
            if (known.isEmpty())
                known = sizesAndDates(before);
            if (known.contains({now->size(), now->modified})) {
                ++doubtful;
                continue;
            }
        }
        compare(item.created, now->created);
        if (isFile)
            compare(item.modified, now->modified);
    }
    // In a series of recordings, only the last one isn't doubtful.
    if (balance <= 0 && balance + doubtful > 0 && sampleSize < before.count())
        return zoneShifts(before, current, allItems);
    return balance > 0 ? shifts : ZoneShifts();
}

std::optional<ItemData> inCurrentZone(const ItemData &before, const CurrentRecord &current, TMTime *updated)
{
    constexpr quint64 fewItems = 100;
    if (zoneShifts(before, current, fewItems).empty())
        return {};
    const ZoneShifts shifts = zoneShifts(before, current, allItems);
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
        const std::optional<ItemRecord> now = current(item);
        if (now && now->created == item.created && now->modified == item.modified)
            continue; // cataloged since
        item.created = shifted(item.created);
        item.modified = shifted(item.modified);
        if (memSetItem(found.items, index, &item))
            return {};
    }
    *updated = shifted(*updated);
    return found;
}
