#pragma once

#include <QPointF>

// Latitude and longitude in degrees.
struct MapPosition {
    double latitude = 0;
    double longitude = 0;

    bool operator==(const MapPosition &) const = default;
};

// Web Mercator projection: the world is a square with sides of 1, and its upper left corner is in the
// northwest.
QPointF worldPoint(const MapPosition &position);
MapPosition positionAt(const QPointF &worldPoint);

// A tile of a map service, identified by the usual numbers: at zoom level z there are 2^z tiles side by side,
// counted from the northwest.
struct MapTile {
    int z = 0, x = 0, y = 0;

    bool operator==(const MapTile &) const = default;
};
inline size_t qHash(const MapTile &tile, size_t seed = 0)
{
    return qHashMulti(seed, tile.z, tile.x, tile.y);
}
inline constexpr int mapTileSide = 256; // in points
