#pragma once

#include <QLocale>

// A locale's patterns for dates and times without a time zone.
QString mediumDateFormat(const QLocale &locale); // with a short month and without the weekday
QString numericDateFormat(const QLocale &locale); // for fields, such as "dd.MM.yyyy"
QString timeFormat(const QLocale &locale, QLocale::FormatType length);
