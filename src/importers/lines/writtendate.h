#pragma once

#include <QDateTime>
#include <QStringView>

enum class NumericDate { MonthFirst, DayFirst }; // "03/07/2005"; with points the day is always first

// Reads a date as people and their programs write it, in numbers or with the names of English, German, French
// and Italian: "2005-07-03 14:05", "7/3/05 2:05 PM", "Sonntag, 3. Juli 2005 um 14:05", "3 juil. 2005 14h05".
// Without a time it is midnight. The answer is civil time; a date that states its zone, such as "+0200", is
// converted. Invalid for every other text. A form that is known beforehand is read by scanDate().
QDateTime writtenDate(QStringView text, NumericDate order = NumericDate::MonthFirst);

bool canOnlyBe(NumericDate order, QStringView text); // as "27/03/2005" can only be day first
