#pragma once

#include "core/values/dates.h"

#include <atomic>
#include <vector>

// The same as convDarwinTimeToTamblorTime(), but fast enough for millions of dates on several threads. Asking
// for the time zone is slow and needs a lock, so this does it only once for every few days. Create a new one
// for each run, because the time zone can change.
class LocalMinutes {
public:
    LocalMinutes();
    TMTime operator()(qint64 unixTime) const;

private:
    mutable std::vector<std::atomic<TMTime>> m_starts; // of spans of a few days; 0: not asked yet
};
