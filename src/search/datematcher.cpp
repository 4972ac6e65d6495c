#include "search/filematchers.h"

#include <chrono>

namespace {
using Days = std::chrono::sys_days;
constexpr Days firstDay = std::chrono::year(1960) / 1 / 1; // of catalogue time
constexpr quint32 minutesADay = 24 * 60;

Days dayOf(TMTime date)
{
    return firstDay + std::chrono::days(date / minutesADay);
}

class DateMatcher : public RecordMatcher {
public:
    DateMatcher(const findQueryRow &row, TMTime date)
        : m_isCreation(row.kind == FindKind::CreationDate)
        , m_comparison(row.comparison)
        , m_date(date)
        , m_day(dayOf(date))
        , m_number(row.number)
    {
    }

    bool matchesRecord(const ItemRecord &record) const override
    {
        const TMTime date = m_isCreation ? record.created : record.modified;
        return date != 0 && (matchesTime(date) || matchesDay(dayOf(date)));
    }

private:
    bool matchesTime(TMTime date) const
    {
        switch (m_comparison) {
        case FindDate::IsBefore:
            return date < m_date;
        case FindDate::IsAfter:
        case FindDate::InRecentDays:
            return date > m_date;
        case FindDate::TimeBefore:
            return date % minutesADay < m_number;
        case FindDate::TimeAfter:
            return date % minutesADay > m_number;
        default:
            return false;
        }
    }

    bool matchesDay(const std::chrono::year_month_day &day) const
    {
        switch (m_comparison) {
        case FindDate::Is:
            return day == m_day;
        case FindDate::IsNot:
            return day != m_day;
        case FindDate::AnyYear:
            return day.month() == m_day.month() && day.day() == m_day.day();
        case FindDate::InYear:
            return day.year() == m_day.year();
        case FindDate::InMonth:
            return day.month() == m_day.month();
        case FindDate::InMonthAndYear:
            return day.month() == m_day.month() && day.year() == m_day.year();
        case FindDate::OnWeekday:
            return std::chrono::weekday(Days(day)).c_encoding() == m_number;
        default:
            return false;
        }
    }

    bool m_isCreation;
    quint16 m_comparison;
    TMTime m_date;
    std::chrono::year_month_day m_day;
    qint64 m_number;
};
}

RowMatcherRef makeDateMatcher(const findQueryRow &row, const FindSettings &settings)
{
    // Dates that are told as a number of days also count the day that has just begun.
    const TMTime date = row.comparison == FindDate::InRecentDays
        ? convCFDateRefToTamblorTime(settings.now.addDays(-row.number - 1))
        : row.catalogMinutes;
    return std::make_unique<DateMatcher>(row, date);
}
