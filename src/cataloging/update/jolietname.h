#pragma once

#include <QByteArray>

// Earlier versions read the names in ISO images from the Joliet directory, which shortens long names, even if
// the disc also has the full ones. This is the shortened name, by which updates find items in old catalogs.
constexpr qsizetype longestJolietName = 64; // in characters
QByteArray jolietName(QByteArrayView name); // takes a name on disk or from a catalog
