#pragma once

#include "core/values/dates.h"
#include "search/query/findquery.h"

#include <chrono>

// For comparing dates. In catalog time, dates before 1960 are stored as the largest numbers. 0 means no date.
inline quint32 minutesSince1904(TMTime date)
{
    constexpr quint32 secondsAMinute = 60;
    return convTamblorTime2MacTime(date) / secondsAMinute;
}

// The same for a date that people have chosen. Catalog time can't store the first minute of 1960, because it
// is the same number as no date.
inline quint32 minutesSince1904(const findQueryRow &row)
{
    constexpr qint64 secondsAMinute = 60;
    const QDateTime exact = convTMLongDateTimeToNSDate(row.packedDate);
    if (!exact.isValid())
        return minutesSince1904(row.catalogMinutes);
    const qint64 minutes = QDateTime(QDate(1904, 1, 1), QTime(0, 0), Qt::UTC).secsTo(exact) / secondsAMinute;
    return quint32(qBound<qint64>(0, minutes, std::numeric_limits<quint32>::max()));
}

// The parts of a date that conditions ask about. Much faster than a QDateTime.
struct CivilTime {
    std::chrono::year_month_day day = {}; // if this isn't ok(), there is no date
    int minuteOfDay = 0;

    static CivilTime of(TMTime date)
    {
        constexpr std::chrono::sys_days firstDay = std::chrono::year(1904) / 1 / 1;
        constexpr quint32 minutesADay = 24 * 60;
        if (date == 0)
            return {};
        const quint32 minutes = minutesSince1904(date);
        return {firstDay + std::chrono::days(minutes / minutesADay), int(minutes % minutesADay)};
    }

    // The long format can also store years before 1960. If it has no date, `otherwise` is used.
    static CivilTime of(TMLongDateTime date, TMTime otherwise)
    {
        const auto part = [date](int shift) { return quint8(date >> shift); };
        const CivilTime exact = {
            std::chrono::year(qint16(date)) / int(part(16)) / part(24), part(32) * 60 + part(40)};
        return exact.day.ok() ? exact : of(otherwise);
    }

    int year() const { return int(day.year()); }
    int month() const { return int(unsigned(day.month())); }
    int weekday() const { return int(std::chrono::weekday(day).c_encoding()); } // 0 is Sunday
    bool isSameDayOfYear(const CivilTime &other) const
    {
        return month() == other.month() && day.day() == other.day.day();
    }
    bool operator==(const CivilTime &) const = default;
};
