/*
 * Compares the creation or modification date of an item with a chosen date. Before, after and
 * recent days compare minutes since 1904, while the other comparisons split the date into its
 * civil parts for matchesParts(). makeDateMatcher() fixes the limit in advance, so one matcher
 * compares all items with the same moment.
 */
#include "search/matchers/filematchers.h"

#include "search/matchers/civiltime.h"

namespace {
class DateMatcher : public RecordMatcher {
public:
    DateMatcher(const findQueryRow &row, quint32 minutes)
        : m_isCreation(row.kind == FindKind::CreationDate)
        , m_comparison(row.comparison)
        , m_minutes(minutes)
        , m_parts(CivilTime::of(row.packedDate, row.catalogMinutes))
        , m_number(row.number)
    {
    }

    bool matchesRecord(const ItemRecord &record) const override
    {
        const TMTime date = m_isCreation ? record.created : record.modified;
        // Must come before the switch, as a missing date would otherwise count as 0 minutes and be
        // before any later limit.
        if (date == 0)
            return m_comparison == FindDate::IsNot;
        switch (m_comparison) {
        case FindDate::IsBefore:
            // Both limits are strict, and seconds are dropped. With a limit of minute 1000, 999 is
            // before and 1001 is after, but 1000 is neither.
            return minutesSince1904(date) < m_minutes;
        case FindDate::IsAfter:
        case FindDate::InRecentDays:
            return minutesSince1904(date) > m_minutes;
        default:
            return matchesParts(CivilTime::of(date));
        }
    }

private:
    bool matchesParts(const CivilTime &date) const
    {
        switch (m_comparison) {
        case FindDate::Is:
            return date.day == m_parts.day;
        case FindDate::IsNot:
            return date.day != m_parts.day;
        case FindDate::AnyYear:
            return date.isSameDayOfYear(m_parts);
        case FindDate::InYear:
            return date.year() == m_parts.year();
        case FindDate::InMonth:
            return date.month() == m_parts.month();
        case FindDate::InMonthAndYear:
            return date.month() == m_parts.month() && date.year() == m_parts.year();
        case FindDate::OnWeekday:
            return date.weekday() == m_number;
        case FindDate::TimeBefore:
            // m_number is a minute of the day here, such as 510 for 8:30, and 8:30 itself doesn't
            // fit.
            return date.minuteOfDay < m_number;
        case FindDate::TimeAfter:
            return date.minuteOfDay > m_number;
        default:
            return false;
        }
    }

    bool m_isCreation;
    quint16 m_comparison;
    quint32 m_minutes; // since 1904
    CivilTime m_parts;
    qint64 m_number;
};
}

RowMatcherRef makeDateMatcher(const findQueryRow &row, const FindSettings &settings)
{
    if (row.comparison != FindDate::InRecentDays)
        return std::make_unique<DateMatcher>(row, minutesSince1904(row));
    return std::make_unique<DateMatcher>(row, minutesSince1904(settings.beforeRecentDays(row.number)));
}
