/*
 * Draws the wedge as a half-transparent pie whose radius grows with the square.
 */
#include "controls/look/directionwedge.h"

#include <QPainter>

void paintDirectionWedge(
    QPainter &painter, const QPointF &middle, double side, double degrees, int focalLength)
{
    constexpr int fractionsOfDegree = 16;
    constexpr double usualSide = 200; // the size that the numbers are made for
    constexpr double usualAngle = 40, usualRadius = 50, widestAngle = 90, longestRadius = 70;
    // 50 mm gives 200 / 50 * 1.2 + 10 = 14.8 degrees.
    const double angle = focalLength > 0 ? qMin(200.0 / focalLength * 1.2 + 10, widestAngle) : usualAngle;
    const double radius =
        (focalLength > 0 ? qMin(focalLength / 10.0 + 40, longestRadius) : usualRadius) * side / usualSide;
    painter.setBrush(QColor::fromRgbF(0.5f, 0.5f, 0.8f, 0.5f));
    painter.setPen(QColor::fromRgbF(0, 0, 0.9f, 0.7f));
    // QPainter counts counterclockwise from the right, in sixteenths of a degree. Due right with
    // 40 degrees therefore starts at -20.
    painter.drawPie(QRectF(middle.x() - radius, middle.y() - radius, 2 * radius, 2 * radius),
        qRound((90 - degrees - angle / 2) * fractionsOfDegree), qRound(angle * fractionsOfDegree));
}
