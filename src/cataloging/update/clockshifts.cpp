#include "cataloging/update/clockshifts.h"

#include "cataloging/update/localminutes.h"
#include "cataloging/update/previousitems.h"
#include "platform/attributes.h"
#include "platform/files.h"

#include <algorithm>

// Returns 0 if time zones can't explain the difference.
static qint32 shiftBetween(TMTime before, TMTime now)
{
    constexpr qint64 zoneStep = 15, widest = 26 * 60;
    const qint64 minutes = qint64(now) - before;
    return before && now && minutes % zoneStep == 0 && qAbs(minutes) <= widest ? qint32(minutes) : 0;
}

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
        const qint32 modified = shiftBetween(item.modified, minutes(file.modified / nanoseconds));
        const qint32 created = shiftBetween(item.created, minutes(birth / nanoseconds));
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
    return before == now || std::binary_search(m_minutes.begin(), m_minutes.end(), shiftBetween(before, now));
}

std::vector<TMTime> ClockShifts::earlierReadings(TMTime now) const
{
    std::vector<TMTime> readings{now};
    for (const qint32 minutes : m_minutes)
        readings.push_back(now - TMTime(minutes));
    return readings;
}
