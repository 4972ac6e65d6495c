#pragma once

#include <QDateTime>

// The moments in files of the Mac, as civil time. Invalid for what is none.
inline constexpr qint64 unixTimeOf2001 = 978307200;
QDateTime dateSince2001(double seconds);
