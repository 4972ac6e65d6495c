/*
 * Converts between degrees and the world's square. Latitudes beyond the square are moved to its
 * edge, and x may lie in any copy of the world, since only its fraction counts.
 */
#include "controls/maps/mapprojection.h"

#include <cmath>
#include <numbers>

using std::numbers::pi;

QPointF worldPoint(const MapPosition &position)
{
    constexpr double northernmost = 85.05112877980659; // the edge of the square
    const double latitude = qBound(-northernmost, position.latitude, northernmost) * pi / 180;
    return {position.longitude / 360 + 0.5, 0.5 - std::asinh(std::tan(latitude)) / (2 * pi)};
}

MapPosition positionAt(const QPointF &worldPoint)
{
    return {std::atan(std::sinh((0.5 - worldPoint.y()) * 2 * pi)) * 180 / pi,
        (worldPoint.x() - std::floor(worldPoint.x()) - 0.5) * 360};
}
