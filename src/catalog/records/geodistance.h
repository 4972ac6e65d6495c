#pragma once

#include "catalog/records/exifrecord.h"

// How far apart two places are on a globe of that radius. All angles in radians.
double metresBetween(
    double latitude1, double longitude1, double latitude2, double longitude2, double earthRadius);

// Whether a photo was taken less than that far from a place, whose degrees are those of a map.
bool gpsLocationIsNear(const exifDataRecord &photo, quint32 metres, double latitude, double longitude);
