#pragma once

#include <QString>

// The path of the first file, by name, that matches a pattern such as "*.tiff" in any case; null when there
// is none. Links and names that begin with a dot, as the companions from a Mac do, are passed over.
QString firstFileIn(const QString &folder, const QString &pattern);
