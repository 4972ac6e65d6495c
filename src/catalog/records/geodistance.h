#pragma once

#include "catalog/records/exifrecord.h"

// The distance between two places on a globe with this radius. All angles are in radians.
double metresBetween(
    double latitude1, double longitude1, double latitude2, double longitude2, double earthRadius);

// Whether a photo was taken within this distance of a place. The place's position is in degrees.
bool gpsLocationIsNear(const exifDataRecord &photo, quint32 metres, double latitude, double longitude);
