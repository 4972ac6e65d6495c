#pragma once

#include <QStringView>

// What the columns of listings hold.

quint64 listedBytes(QStringView text); // a number without a unit; 0 for none
quint64 listedSize(QStringView text); // "1.5 GB" as well

// "/a/b/c" lies in "/a/b/" and is named "c", and so does and is "/a/b/c/".
QStringView folderInPath(QStringView path);
QStringView nameInPath(QStringView path);
