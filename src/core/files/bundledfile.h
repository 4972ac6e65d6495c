#pragma once

#include <QString>

// The path of a file that the build puts next to the programs and installs with them. Null if it is missing.
QString bundledFilePath(const QString &name);
