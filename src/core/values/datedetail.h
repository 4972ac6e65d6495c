#pragma once

#include <QDateTime>

// A date for a column of some width: 0 with weekday, month's name and time; 1 without the weekday; 2 with the
// month's short name; 3 in digits; 4 in digits and without the time.
QString dateWithDetail(const QDateTime &date, int level);
