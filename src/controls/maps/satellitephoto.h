#pragma once

#include "controls/maps/mapprojection.h"

#include <QImage>

// Fills a square picture with a tile of the world. Both are RGB32; the photo has as many pixels for each
// degree in the north as at the equator.
void paintSatellitePhoto(QImage &picture, const MapTile &tile, QImage photo);
