#pragma once

#include <QDateTime>
#include <QStringView>

// For dates such as "03/07/2005"; with periods, the day always comes first.
enum class NumericDate { MonthFirst, DayFirst };

// Reads a date as people and programs write it, in numbers or with English, German, French or Italian names:
// "2005-07-03 14:05", "7/3/05 2:05 PM", "Sonntag, 3. Juli 2005 um 14:05", "3 juil. 2005 14h05". If there is
// no time, it is midnight. Returns local time; dates with a time zone such as "+0200" are converted. Invalid
// if the text isn't a date. For a known format, use scanDate().
QDateTime writtenDate(QStringView text, NumericDate order = NumericDate::MonthFirst);

bool canOnlyBe(NumericDate order, QStringView text); // "27/03/2005" can only be day first
