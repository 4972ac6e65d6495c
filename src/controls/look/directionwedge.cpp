#include "controls/look/directionwedge.h"

#include <QPainter>

QImage wedgeImageForViewDirection(double degrees, int focalLength)
{
    constexpr int side = 200, fractionsOfDegree = 16;
    constexpr double usualAngle = 40, usualRadius = 50, widestAngle = 90, longestRadius = 70;
    const double angle = focalLength > 0 ? qMin(200.0 / focalLength * 1.2 + 10, widestAngle) : usualAngle;
    const double radius = focalLength > 0 ? qMin(focalLength / 10.0 + 40, longestRadius) : usualRadius;
    QImage image(side, side, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(QColor::fromRgbF(0.5f, 0.5f, 0.8f, 0.5f));
    painter.setPen(QColor::fromRgbF(0, 0, 0.9f, 0.7f));
    constexpr double middle = side / 2.0;
    painter.drawPie(QRectF(middle - radius, middle - radius, 2 * radius, 2 * radius),
        qRound((90 - degrees - angle / 2) * fractionsOfDegree), qRound(angle * fractionsOfDegree));
    return image;
}
