#pragma once

#include <QDateTime>

struct KVDateTimeRec;

// Days and the time of day, as date pickers and schedules deal with them. A date stands for what its clock
// shows, and keeps its time spec.
QDateTime dateAtStartOfDay(const QDateTime &date); // 02:00, as stored queries have it
QDateTime dateAtEndOfDay(const QDateTime &date);
int minutesSinceMidnight(const QDateTime &date);
QDateTime createDateWithMinutesSinceMidnight(int minutes); // today, in local time
int compareTimeOnlyOrder(const QDateTime &a, const QDateTime &b); // by the minute; -1, 0 or 1
// To the minute: the seconds stay those of `old`, and all of it for an invalid date.
KVDateTimeRec convNSDateToKVDateTimeRec(const QDateTime &date, const KVDateTimeRec &old);
QString isoDateString(const QDateTime &date); // "2024-03-5 09:07"
