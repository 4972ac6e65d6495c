#pragma once

#include <QImage>

class QPainter;

// Where a photo looks from the middle of the picture, for maps: 0 degrees is up, and 90 to the right. The
// longer the focal length in millimetres, the narrower; 0 when it is not known.
QImage wedgeImageForViewDirection(double degrees, int focalLength);
// The same at any size: the wedge in a square of 200 reaches 50 from its middle.
void paintDirectionWedge(
    QPainter &painter, const QPointF &middle, double side, double degrees, int focalLength);
