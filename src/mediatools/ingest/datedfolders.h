#pragma once

#include <QDate>
#include <QString>

// Subfolders by date, inside the folder that people choose.
namespace DatedFolders {
// These numbers are stored in the settings. 1 is a separator in the menu.
enum Scheme { None = 0, YearMonthDay = 2, Year = 8 };

QString pathFor(int scheme, const QDate &day); // such as "2024/03-05"; null if the scheme or day is invalid
}
