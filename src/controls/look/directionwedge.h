#pragma once

#include <QPointF>

class QPainter;

// Where a photo looks from the middle of a square, for maps: 0 degrees is up, and 90 to the right. The longer
// the focal length in millimetres, the narrower; 0 when it is not known, and then the wedge reaches a quarter
// of the side.
void paintDirectionWedge(
    QPainter &painter, const QPointF &middle, double side, double degrees, int focalLength);
