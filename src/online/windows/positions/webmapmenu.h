#pragma once

#include "catalog/records/exifrecord.h"

#include <QtGlobal>
#include <limits>

class QMenu;

// Entries that show the position in the first of the maps that open in the browser, and in Google Earth.
void addWebMaps(
    QMenu &menu, const ExifPosition &position, qsizetype most = std::numeric_limits<qsizetype>::max());
