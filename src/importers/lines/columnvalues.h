#pragma once

#include "core/values/dates.h"
#include "importers/lines/writtendate.h"

// What the columns of listings hold.

quint64 listedSize(QStringView text); // "1234567", "1,234,567" or "1.5 GB"; 0 for none
// As writtenDate() reads it; 0 for none.
TMTime listedDate(QStringView text, NumericDate order = NumericDate::MonthFirst);

// "/a/b/c" lies in "/a/b/" and is named "c", and so does and is "/a/b/c/".
QStringView folderInPath(QStringView path);
QStringView nameInPath(QStringView path);
