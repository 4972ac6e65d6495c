#pragma once

#include <QString>

// Call this for one of people's files in a folder that they chose. Returns the path, with another name if
// this volume refuses the file's own.
QString feAcceptedPath(const QString &path);
