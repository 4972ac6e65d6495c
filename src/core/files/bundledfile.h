#pragma once

#include <QString>

// A file that the build puts beside the programs, and installs with them. Null when it is missing.
QString bundledFilePath(const QString &name);
