/*
 * Works with the time part of dates: replaces it, compares it, or turns it into minutes and back.
 * Time zones aren't converted.
 */
#include "core/values/timeofday.h"

#include "core/values/dates.h"

#include <algorithm>

static constexpr int minutesPerHour = 60;

static QDateTime withTime(QDateTime date, QTime time)
{
    date.setTime(time);
    return date;
}

QDateTime dateAtStartOfDay(const QDateTime &date)
{
    return withTime(date, QTime(2, 0));
}

QDateTime dateAtEndOfDay(const QDateTime &date)
{
    // The last whole second, so fractions of a second after it lie outside.
    return withTime(date, QTime(23, 59, 59));
}

int minutesSinceMidnight(const QDateTime &date)
{
    return date.time().hour() * minutesPerHour + date.time().minute();
}

QDateTime createDateWithMinutesSinceMidnight(int minutes)
{
    // The minutes must be from 0 to 1439, as QTime has no hour 24. For example, 570 gives 9:30
    // today.
    return {QDate::currentDate(), QTime(minutes / minutesPerHour, minutes % minutesPerHour)};
}

int compareTimeOnlyOrder(const QDateTime &a, const QDateTime &b)
{
    // Seconds are ignored, so 10:15:05 and 10:15:50 are equal.
    return std::clamp(minutesSinceMidnight(a) - minutesSinceMidnight(b), -1, 1);
}

KVDateTimeRec convNSDateToKVDateTimeRec(const QDateTime &date, const KVDateTimeRec &old)
{
    if (!date.isValid())
        return old;
    const QDate day = date.date();
    const QTime time = date.time();
    // The seconds come from the old record, not from the date.
    return {qint16(day.year()), qint16(day.month()), qint16(day.day()), qint16(time.hour()),
        qint16(time.minute()), old.second};
}

QString isoDateString(const QDateTime &date)
{
    return date.toString("yyyy-MM-d HH:mm");
}
