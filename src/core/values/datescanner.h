#pragma once

#include <QDateTime>
#include <QStringView>

// Reads a date out of outside text by a fixed pattern, whatever the locale:
//   yyyy  yy (two digits: 1950 to 2049)   M MM MMM (English name)   d dd   E (any weekday's name)
//   H HH  h (with a = AM or PM)           m mm   s ss
// Fields that touch each other have as many digits as letters; others may have fewer. A blank stands for
// any number of blanks. What follows the date is ignored. Invalid when the text holds no such date.
QDateTime scanDate(QStringView text, const char *pattern);
