#pragma once

#include <QDateTime>
#include <QStringView>

// Reads a date from outside text with a fixed pattern that doesn't depend on the locale:
//   yyyy  yy (two digits: 1950 to 2049)   M MM MMM (English name)   d dd   E (any weekday's name)
//   H HH  h (with a = AM or PM)           m mm   s ss
// Fields without a separator between them must have as many digits as the pattern has letters; other fields
// can have fewer. A space matches any number of spaces. Text after the date is ignored. Invalid if the text
// doesn't match.
QDateTime scanDate(QStringView text, const char *pattern);
