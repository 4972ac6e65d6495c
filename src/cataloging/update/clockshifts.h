#pragma once

#include "catalog/records/itemrecord.h"

#include <set>
#include <vector>

class LocalMinutes;
class PreviousItems;

// Catalogs store dates as a local clock shows them. After a trip to another time zone, all dates of a volume
// differ by the same few amounts, although no file has changed. This class looks at a sample of files to
// recognize that. If only single files differ by an hour, they were edited.
class ClockShifts {
public:
    ClockShifts(const PreviousItems &items, const QByteArray &top, const LocalMinutes &minutes);

    bool isSameMoment(TMTime before, TMTime now) const;
    bool isSameBirth(TMTime before, TMTime now) const; // also if the disk doesn't know the date any more
    bool isUnchanged(const ItemRecord &before, const ItemRecord &now) const; // by its size and dates
    std::vector<TMTime> earlierReadings(TMTime now) const; // `now`, and the same moment as stored earlier
    qint32 smallest() const { return m_smallest; } // from then to now

private:
    std::set<qint32> m_minutes; // possible differences from now, never 0
    qint32 m_smallest = 0; // of those that files have
};
