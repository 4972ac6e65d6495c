#pragma once

#include <QByteArray>

// Earlier versions took the names of Joliet from ISO images, also where a disc has the whole ones beside
// them. Their catalogs are searched for this name too.
constexpr qsizetype longestJolietName = 64; // letters
QByteArray jolietName(QByteArrayView name); // on disk or as catalogs store it
