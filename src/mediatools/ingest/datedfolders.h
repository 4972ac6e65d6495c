#pragma once

#include <QDate>
#include <QString>

// Folders for the files of a day, below the one that people choose.
namespace DatedFolders {
// The numbers are stored; 1 is a separator in the menu.
enum Scheme { None = 0, YearMonthDay = 2, Year = 8 };

QString pathFor(int scheme, const QDate &day); // "2024/03-05"; null for a scheme or a day that is none
}
