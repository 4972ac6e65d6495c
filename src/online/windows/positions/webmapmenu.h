#pragma once

#include "catalog/records/exifrecord.h"

#include <QtGlobal>
#include <limits>

class QMenu;

// Adds menu entries that show the position in Google Earth and in up to `most` maps in the browser.
void addWebMaps(
    QMenu &menu, const ExifPosition &position, qsizetype most = std::numeric_limits<qsizetype>::max());
