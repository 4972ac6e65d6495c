#pragma once

#include "core/values/dates.h"

#include <chrono>

// A date in the parts that conditions ask about, made at a fraction of the cost of a QDateTime.
struct CivilTime {
    std::chrono::year_month_day day = {}; // not ok(): there is no date
    int minuteOfDay = 0;

    static CivilTime of(TMTime date)
    {
        constexpr std::chrono::sys_days firstDay = std::chrono::year(1960) / 1 / 1;
        constexpr quint32 minutesADay = 24 * 60;
        if (date == 0)
            return {};
        return {firstDay + std::chrono::days(date / minutesADay), int(date % minutesADay)};
    }

    // The long form also knows the years before 1960; the other counts where there is none.
    static CivilTime of(TMLongDateTime date, TMTime otherwise)
    {
        const auto part = [date](int shift) { return quint8(date >> shift); };
        const CivilTime exact = {
            std::chrono::year(qint16(date)) / int(part(16)) / part(24), part(32) * 60 + part(40)};
        return exact.day.ok() ? exact : of(otherwise);
    }

    int year() const { return int(day.year()); }
    int month() const { return int(unsigned(day.month())); }
    int weekday() const { return int(std::chrono::weekday(day).c_encoding()); } // 0 = Sunday
    bool isSameDayOfYear(const CivilTime &other) const
    {
        return month() == other.month() && day.day() == other.day.day();
    }
    bool operator==(const CivilTime &) const = default;
};
