#pragma once

#include <QPointF>

class QPainter;

// Paints a wedge that shows on maps in which direction a photo was taken, starting at the center of a square.
// 0 degrees is up and 90 is to the right. The longer the focal length in millimeters, the narrower the wedge.
// Pass 0 if the focal length is unknown; the wedge is then a quarter as long as the square's side.
void paintDirectionWedge(
    QPainter &painter, const QPointF &middle, double side, double degrees, int focalLength);
