/*
 * Checks that a photo counts as near only if it has a position and lies within a radius in meters.
 */
#include "catalog/records/geodistance.h"

#include "catalog/records/exifvalues.h"

#include <gtest/gtest.h>

static exifDataRecord photoAt(quint16 latitude, quint16 longitude)
{
    exifDataRecord photo;
    photo.exifGPSVersion = 1;
    photo.exifGPSLattitude = {makeRational(latitude, 1), makeRational(0, 1), makeRational(0, 1), 'N'};
    photo.exifGPSLongitude = {makeRational(longitude, 1), makeRational(0, 1), makeRational(0, 1), 'E'};
    return photo;
}

TEST(GeoDistance, APhotoIsNearWithinTheRadiusOnly)
{
    // The length of one degree along a meridian, about 111319 m. Test points lie due north, so 999
    // m is simply 999 / 111319 degrees of latitude.
    constexpr double degreeInMeters = 6'378'137 * 3.14159265358979 / 180;
    const exifDataRecord photo = photoAt(52, 13);
    EXPECT_TRUE(gpsLocationIsNear(photo, 1000, 52 + 999 / degreeInMeters, 13));
    EXPECT_FALSE(gpsLocationIsNear(photo, 1000, 52 + 1001 / degreeInMeters, 13));
    EXPECT_TRUE(gpsLocationIsNear(photo, 1000, 52, 13));
    // The exact antipode: the latitude is negated and 13 - 180 gives -167.
    EXPECT_FALSE(gpsLocationIsNear(photo, 1000, -52, -167)) << "the other side of the globe";
    EXPECT_FALSE(gpsLocationIsNear(photoAt(0, 13), 1000, 0, 13));
    EXPECT_FALSE(gpsLocationIsNear({}, 1000, 52, 13));
}
