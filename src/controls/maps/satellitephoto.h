#pragma once

#include "controls/maps/mapprojection.h"

#include <QImage>

// Fills a square picture with a tile of the satellite photo. Both are RGB32. The photo has the same number of
// pixels per degree everywhere, in the north as well as at the equator.
void paintSatellitePhoto(QImage &picture, const MapTile &tile, QImage photo);
