#pragma once

#include <QDateTime>

// Converts the dates in files of the Mac to civil time. Invalid if `seconds` isn't a date.
inline constexpr qint64 unixTimeOf2001 = 978307200;
QDateTime dateSince2001(double seconds);
