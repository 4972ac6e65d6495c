#pragma once

#include <QDateTime>

// A date for a column of some width: 0 as everywhere in the window; 1 without the time; 2 the day in digits.
QString dateWithDetail(const QDateTime &date, int level);
