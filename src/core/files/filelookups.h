#pragma once

#include <QStringList>

// While a server hangs, QFileInfo and QDir would freeze the window. So on the main thread, use them only for
// names and paths, and ask for files with these functions and those of fileengine.h: they don't wait then, and
// find nothing.

bool feIsLink(const QString &path);
QString feRealPath(const QString &path); // without links; empty if there is nothing
QStringList feFileNames(const QString &folder); // of its files, including hidden ones, sorted by name
