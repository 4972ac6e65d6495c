#pragma once

#include <QImage>

// Where a photo looks from the middle of the picture, for maps: 0 degrees is up, and 90 to the right. The
// longer the focal length in millimetres, the narrower; 0 when it is not known.
QImage wedgeImageForViewDirection(double degrees, int focalLength);
