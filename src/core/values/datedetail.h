#pragma once

#include <QDateTime>

// Formats a date for the width of a column. Level 0 is the usual format, 1 leaves out the time, and 2 shows
// just the day in digits.
QString dateWithDetail(const QDateTime &date, int level);
