#include "cataloging/update/localminutes.h"

static constexpr qint64 spanMinutes = 4 * 24 * 60; // no clock was ever changed twice within this time
static constexpr qint64 spanSeconds = spanMinutes * 60;
static constexpr qint64 firstSpan = 300; // in 1973; before that, some zones had offsets with seconds
static constexpr qint64 spanCount = 6400; // until the end of catalog time
static constexpr TMTime uneven = ~TMTime(0); // the clocks were changed within this span

LocalMinutes::LocalMinutes()
    : m_starts(spanCount)
{
}

TMTime LocalMinutes::operator()(qint64 unixTime) const
{
    const qint64 span = unixTime / spanSeconds;
    if (span < firstSpan || span >= spanCount)
        return convDarwinTimeToTamblorTime(unixTime);
    std::atomic<TMTime> &known = m_starts[size_t(span)];
    TMTime start = known.load(std::memory_order_relaxed);
    if (start == 0) {
        start = convDarwinTimeToTamblorTime(span * spanSeconds);
        if (convDarwinTimeToTamblorTime((span + 1) * spanSeconds) != start + spanMinutes)
            start = uneven;
        known.store(start, std::memory_order_relaxed);
    }
    return start == uneven ? convDarwinTimeToTamblorTime(unixTime)
                           : start + TMTime(unixTime % spanSeconds / 60);
}
