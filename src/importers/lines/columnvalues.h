#pragma once

#include "core/feedback/progress.h"
#include "core/values/dates.h"
#include "importers/lines/writtendate.h"

// What the columns of listings hold.

quint64 listedSize(QStringView text); // "1234567", "1,234,567" or "1.5 GB"; 0 for none
// As writtenDate() reads it; 0 for none.
TMTime listedDate(QStringView text, NumericDate order);

// The order in which a whole list writes its dates: the usual one, unless a date can only be in the other.
// `rows` is read for this alone, up to such a date.
template <typename Rows>
NumericDate orderOfDates(
    Rows &rows, NumericDate usual, std::initializer_list<qsizetype> columns, const Progress &progress)
{
    const NumericDate other =
        usual == NumericDate::DayFirst ? NumericDate::MonthFirst : NumericDate::DayFirst;
    while (!progress.isCancelled() && rows.next()) {
        if (std::ranges::any_of(columns, [&](qsizetype column) { return canOnlyBe(other, rows[column]); }))
            return other;
    }
    return usual;
}

// "/a/b/c" lies in "/a/b/" and is named "c", and so does and is "/a/b/c/".
QStringView folderInPath(QStringView path);
QStringView nameInPath(QStringView path);
