#pragma once

#include <QLocale>

// The patterns in which a locale writes civil time, which has no zone.
QString mediumDateFormat(const QLocale &locale); // with a short month and without the weekday
QString timeFormat(const QLocale &locale, QLocale::FormatType length);
