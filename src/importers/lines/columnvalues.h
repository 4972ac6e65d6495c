#pragma once

#include <QStringView>

// What the columns of listings hold.

quint64 listedSize(QStringView text); // "1234567", "1,234,567" or "1.5 GB"; 0 for none

// "/a/b/c" lies in "/a/b/" and is named "c", and so does and is "/a/b/c/".
QStringView folderInPath(QStringView path);
QStringView nameInPath(QStringView path);
