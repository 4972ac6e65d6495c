#pragma once

#include "core/values/dates.h"

#include <vector>

class LocalMinutes;
class PreviousItems;

// Catalogues keep dates as the clock on the wall shows them. After a journey to another time zone, all dates
// of a volume are off by the same few amounts, and none of its files has changed. Whether that is so is seen
// from a sample: single files whose dates moved by an hour were edited.
class ClockShifts {
public:
    ClockShifts(const PreviousItems &items, const QByteArray &top, const LocalMinutes &minutes);

    bool isSameMoment(TMTime before, TMTime now) const;
    std::vector<TMTime> earlierReadings(TMTime now) const; // what the date may have been; itself first

private:
    std::vector<qint32> m_minutes; // never 0
};
