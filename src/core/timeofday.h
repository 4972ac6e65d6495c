#pragma once

#include <QDateTime>

// Days and the time of day, as date pickers and schedules deal with them. A date stands for what its clock
// shows, and keeps its time spec.
QDateTime dateAtStartOfDay(const QDateTime &date); // 02:00, as stored queries have it
QDateTime dateAtEndOfDay(const QDateTime &date);
int minutesSinceMidnight(const QDateTime &date);
QDateTime createDateWithMinutesSinceMidnight(int minutes); // today, in local time
int compareTimeOnlyOrder(const QDateTime &a, const QDateTime &b); // by the minute; -1, 0 or 1
QString isoDateString(const QDateTime &date); // "2024-03-5 09:07"
