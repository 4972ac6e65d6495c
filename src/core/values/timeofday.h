#pragma once

#include <QDateTime>

struct KVDateTimeRec;

// Days and times of day for date pickers and schedules. A date counts as the time its clock shows, and keeps
// its time spec.
QDateTime dateAtStartOfDay(const QDateTime &date); // 02:00, as in stored searches
QDateTime dateAtEndOfDay(const QDateTime &date);
int minutesSinceMidnight(const QDateTime &date);
QDateTime createDateWithMinutesSinceMidnight(int minutes); // today, in local time
int compareTimeOnlyOrder(const QDateTime &a, const QDateTime &b); // ignores seconds; returns -1, 0 or 1
// Takes everything but the seconds from `date`. The seconds come from `old`. Returns `old` if `date` is
// invalid.
KVDateTimeRec convNSDateToKVDateTimeRec(const QDateTime &date, const KVDateTimeRec &old);
QString isoDateString(const QDateTime &date); // "2024-03-5 09:07"
