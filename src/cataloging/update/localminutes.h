#pragma once

#include "core/values/dates.h"

#include <atomic>
#include <vector>

// convDarwinTimeToTamblorTime() for millions of dates and several threads: the time zone, which is slow and
// has a lock, is asked once for every few days. For one run, since the zone can change.
class LocalMinutes {
public:
    LocalMinutes();
    TMTime operator()(qint64 unixTime) const;

private:
    mutable std::vector<std::atomic<TMTime>> m_starts; // of the spans; 0: not asked yet
};
