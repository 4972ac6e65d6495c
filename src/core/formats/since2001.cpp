/*
 * Converts seconds since 2001 to civil time, rounding fractions down, also before 2001.
 */
#include "core/formats/since2001.h"

#include "core/values/dates.h"

#include <cmath>

QDateTime dateSince2001(double seconds)
{
    constexpr double largest = 1e12;
    // Written with a negation so that NaN is refused too.
    if (!(std::fabs(seconds) < largest))
        return {};
    return civilFromUnixTime(qint64(std::floor(seconds)) + unixTimeOf2001);
}
