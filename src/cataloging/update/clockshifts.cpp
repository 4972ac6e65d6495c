#include "cataloging/update/clockshifts.h"

#include "catalog/versions/zonechange.h"
#include "cataloging/update/localminutes.h"
#include "cataloging/update/previousitems.h"
#include "platform/files/attributes.h"
#include "platform/files/files.h"

#include <algorithm>

ClockShifts::ClockShifts(const PreviousItems &items, const QByteArray &top, const LocalMinutes &minutes)
{
    constexpr quint64 sampleSize = 100;
    constexpr qint64 nanoseconds = 1'000'000'000;
    const ItemData &data = items.data();
    int balance = 0; // shifted files minus unshifted files
    for (quint64 index = 0; index < data.count(); index += data.count() / sampleSize + 1) {
        const ItemRecord &item = *data.recordAt(index);
        platform::FileId file;
        const QByteArray path = top + items.pathOf(item);
        if (item.isFolder() || platform::fileId(path, &file) != 0 || file.size != item.size())
            continue;
        const qint64 birth = platform::storedCreationDate(path).value_or(file.birth);
        const qint32 modified = zoneShiftBetween(item.modified, minutes(file.modified / nanoseconds));
        const qint32 created = zoneShiftBetween(item.created, minutes(birth / nanoseconds));
        const bool isShifted = modified && (created || !item.created || !birth);
        balance += isShifted ? 1 : -1;
        if (isShifted)
            m_minutes.insert(m_minutes.end(), {modified, created ? created : modified});
    }
    if (balance <= 0)
        m_minutes.clear();
    std::sort(m_minutes.begin(), m_minutes.end());
    m_minutes.erase(std::unique(m_minutes.begin(), m_minutes.end()), m_minutes.end());
}

bool ClockShifts::isSameMoment(TMTime before, TMTime now) const
{
    return before == now
        || std::binary_search(m_minutes.begin(), m_minutes.end(), zoneShiftBetween(before, now));
}

bool ClockShifts::isSameBirth(TMTime before, TMTime now) const
{
    return now == 0 || isSameMoment(before, now);
}

bool ClockShifts::isUnchanged(const ItemRecord &before, const ItemRecord &now) const
{
    return (now.isFolder() || before.size() == now.size()) && isSameMoment(before.modified, now.modified)
        && isSameBirth(before.created, now.created);
}

std::vector<TMTime> ClockShifts::earlierReadings(TMTime now) const
{
    std::vector<TMTime> readings{now};
    for (const qint32 minutes : m_minutes)
        readings.push_back(now - TMTime(minutes));
    return readings;
}
