#pragma once

#include <QString>

// Returns the path of the first file, sorted by name, that matches a pattern such as "*.tiff" in any case, or
// null if there is none. Skips links and names that begin with a dot, such as the "._" files from a Mac.
QString firstFileIn(const QString &folder, const QString &pattern);
