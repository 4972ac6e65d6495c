#pragma once

#include "core/feedback/progress.h"
#include "core/values/dates.h"
#include "importers/lines/writtendate.h"

// Convert values in the columns of listings.

quint64 listedSize(QStringView text); // from "1234567", "1,234,567" or "1.5 GB"; 0 if there is none
// Reads a date like writtenDate(); 0 if there is none.
TMTime listedDate(QStringView text, NumericDate order);

// Detects how a whole list writes its dates: in the usual order, unless at least one date is possible only in
// the other order. Reads `rows` up to that date, so don't use them for anything else.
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

// Both "/a/b/c" and "/a/b/c/" are in the folder "/a/b/" and have the name "c".
QStringView folderInPath(QStringView path);
QStringView nameInPath(QStringView path);
