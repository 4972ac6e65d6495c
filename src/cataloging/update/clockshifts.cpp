/*
 * Works out by how many minutes a catalog's dates differ from those on disk now, and compares
 * dates accordingly. The constructor fills the set of shifts from a sample of files, and the other
 * methods only read it.
 */
#include "cataloging/update/clockshifts.h"

#include "catalog/versions/zonechange.h"
#include "cataloging/update/localminutes.h"
#include "cataloging/update/previousitems.h"
#include "platform/files/attributes.h"
#include "platform/files/files.h"

ClockShifts::ClockShifts(const PreviousItems &items, const QByteArray &top, const LocalMinutes &minutes)
{
    constexpr quint64 sampleSize = 100;
    constexpr qint64 nanoseconds = 1'000'000'000;
    // Gives the item as it would be stored today. Folders and files that can't be read add nothing
    // to the sample.
    const auto onDisk = [&](const ItemRecord &item) -> std::optional<ItemRecord> {
        platform::FileId file;
        const QByteArray path = top + items.pathOf(item);
        if (item.isFolder() || platform::fileId(path, &file) != 0)
            return {};
        ItemRecord now = item;
        now.setSize(file.size);
        now.created = minutes(platform::storedCreationDate(path).value_or(file.birth) / nanoseconds);
        now.modified = minutes(file.modified / nanoseconds);
        return now;
    };
    for (const auto &[date, shift] : zoneShifts(items.data(), onDisk, sampleSize))
        m_minutes.insert(shift);
    // Taken before the neighbouring hours are added: a sampled shift of 120 stays 120 here,
    // although the set then also holds 60 and 180.
    m_smallest = m_minutes.empty() ? 0 : *m_minutes.begin();
    // Few zones change to daylight saving time on the same day, and the sample may have no file from between.
    constexpr qint32 hour = 60;
    // Loops over a copy, because the loop would otherwise reach the shifts it has just inserted
    // and go on from them.
    for (const qint32 shift : std::set(m_minutes))
        m_minutes.insert({shift - hour, shift + hour});
    // A shift of 60 has just added 0, which would make earlierReadings() list `now` twice.
    m_minutes.erase(0);
}

bool ClockShifts::isSameMoment(TMTime before, TMTime now) const
{
    return before == now || m_minutes.contains(zoneShiftBetween(before, now));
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
    // Shifts count from then to now, so they are subtracted: 1000 with a shift of 60 was stored as
    // 940.
    for (const qint32 minutes : m_minutes)
        readings.push_back(now - TMTime(minutes));
    return readings;
}
