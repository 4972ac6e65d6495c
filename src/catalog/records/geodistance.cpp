/*
 * Tells whether a photo lies within a number of metres of a place: positions go from degrees to
 * radians, the spherical law of cosines gives the angle between them, and that angle times the
 * radius is the distance.
 */
#include "catalog/records/geodistance.h"

#include "catalog/records/exifvalues.h"

#include <QtMath>
#include <algorithm>
#include <cmath>

double metresBetween(
    double latitude1, double longitude1, double latitude2, double longitude2, double earthRadius)
{
    const double cosine = std::sin(latitude1) * std::sin(latitude2)
        + std::cos(latitude1) * std::cos(latitude2) * std::cos(longitude1 - longitude2);
    // Rounding errors can make it larger than 1.
    return std::acos(std::clamp(cosine, -1.0, 1.0)) * earthRadius;
}

bool gpsLocationIsNear(const exifDataRecord &photo, quint32 metres, double latitude, double longitude)
{
    constexpr double equatorialRadius = 6'378'137;
    const double photoLatitude = exifConvertCoordinatesToFloat(photo.exifGPSLattitude);
    const double photoLongitude = exifConvertCoordinatesToFloat(photo.exifGPSLongitude);
    // Without a GPS version, or with a coordinate of exactly 0, the photo counts as having no
    // position.
    if (photo.exifGPSVersion == 0 || photoLatitude == 0 || photoLongitude == 0)
        return false;
    return metresBetween(qDegreesToRadians(photoLatitude), qDegreesToRadians(photoLongitude),
               qDegreesToRadians(latitude), qDegreesToRadians(longitude), equatorialRadius)
        < metres;
}
