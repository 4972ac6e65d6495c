/*
 * Finds the tiles that cover a frame, paints them from a cache and passes the missing ones to
 * want. The questions about a frame and the painting share cells, so they agree on which tiles are
 * needed. Painting also records what was in sight and what was covered, and the other questions
 * are answered from this record until the next painting. A subclass delivers images through add,
 * whose signal lets the view repaint.
 */
#include "controls/maps/maptilelayer.h"

#include <QPainter>
#include <algorithm>
#include <cmath>

double MapFrame::worldWidth() const
{
    return mapTileSide * std::exp2(zoom);
}

QPointF MapFrame::pointOf(const QPointF &worldPoint) const
{
    return (worldPoint - middle) * worldWidth() + QPointF(size.width() / 2, size.height() / 2);
}

QPointF MapFrame::worldPointAt(const QPointF &point) const
{
    return middle + (point - QPointF(size.width() / 2, size.height() / 2)) / worldWidth();
}

MapTileLayer::MapTileLayer(int finest)
    : m_finest(finest)
{
}

void MapTileLayer::add(const MapTile &tile, const QImage &image)
{
    // The cache owns the pixmap and counts kilobytes. The minimum of 1 keeps tiny images from
    // being free.
    m_tiles.insert(
        tile, new QPixmap(QPixmap::fromImage(image)), std::max<qsizetype>(image.sizeInBytes() >> 10, 1));
    Q_EMIT changed();
}

void MapTileLayer::clear()
{
    m_tiles.clear();
    m_sight.clear();
    m_covered.clear();
    Q_EMIT changed();
}

// Expects a point in the world's square itself, not in a repeated copy. Only tiles of the last
// painted level are in the record, so m_z must belong to the same painting.
bool MapTileLayer::covers(const QPointF &worldPoint) const
{
    const double tiles = std::exp2(m_z);
    return m_covered.contains({m_z, int(worldPoint.x() * tiles), int(worldPoint.y() * tiles)});
}

QList<MapTileLayer::Cell> MapTileLayer::cells(const MapFrame &frame, double pixelsOfTile) const
{
    // Tiles with few pixels need a finer level on sharp screens: with 256 pixels and a scale of 2,
    // this is one level above the zoom. With 256 times the scale, it is the zoom itself.
    const double level = frame.zoom + std::log2(mapTileSide * frame.scale / pixelsOfTile);
    const int z = std::clamp(qRound(level), 0, m_finest), tiles = 1 << z;
    const QPointF first = frame.worldPointAt({0, 0}) * tiles;
    const QPointF last = frame.worldPointAt({frame.size.width(), frame.size.height()}) * tiles;
    const auto corner = [&](int x, int y) { // rounded to whole pixels, so that there are no gaps
        const QPointF point = frame.pointOf(QPointF(x, y) / tiles) * frame.scale;
        return QPointF(std::round(point.x()), std::round(point.y())) / frame.scale;
    };
    QList<Cell> cells;
    // Rows end at the poles, but columns go on past the edges and repeat the world. With 4 tiles
    // side by side, column -1 shows tile 3; the second remainder is needed because the first can
    // be negative.
    for (int y = std::max(0, int(std::floor(first.y()))); y < std::min<double>(tiles, last.y()); ++y) {
        for (int x = int(std::floor(first.x())); x < last.x(); ++x)
            cells.append({{z, ((x % tiles) + tiles) % tiles, y}, QRectF(corner(x, y), corner(x + 1, y + 1))});
    }
    return cells;
}

bool MapTileLayer::hasAll(const MapFrame &frame, double pixelsOfTile) const
{
    return std::ranges::all_of(
        cells(frame, pixelsOfTile), [this](const Cell &cell) { return m_tiles.contains(cell.tile); });
}

bool MapTileLayer::hidesAll(const MapFrame &frame, double pixelsOfTile) const
{
    return std::ranges::all_of(cells(frame, pixelsOfTile), [this](const Cell &cell) {
        const QPixmap *pixmap = m_tiles.object(cell.tile);
        return pixmap && !pixmap->hasAlphaChannel();
    });
}

void MapTileLayer::paint(QPainter &painter, const MapFrame &frame, double pixelsOfTile)
{
    // In kilobytes; if a whole view didn't fit, tiles would be loaded again forever.
    constexpr double leastKept = 48 << 10, viewsKept = 4;
    // Four bytes for each pixel. A view of 1000 by 800 at a scale of 2 takes 12500 kilobytes, so
    // four views need 50000, slightly more than the minimum of 49152.
    const double kilobytesOfView =
        frame.size.width() * frame.size.height() * frame.scale * frame.scale * 4 / 1024;
    m_tiles.setMaxCost(qsizetype(std::max(leastKept, viewsKept * kilobytesOfView)));
    QList<Cell> shown = cells(frame, pixelsOfTile);
    const QPointF middle(frame.size.width() / 2, frame.size.height() / 2);
    // Sorted by distance from the center, which also gives the missing tiles their order.
    std::ranges::stable_sort(shown, {}, [&](const Cell &cell) {
        const QPointF away = cell.rect.center() - middle;
        return std::hypot(away.x(), away.y());
    });
    m_z = shown.isEmpty() ? 0 : shown.first().tile.z;
    m_sight.clear();
    m_covered.clear();
    QList<MapTile> missing;
    painter.save();
    // In pixels, because Qt copies pictures faster if it needn't transform them.
    painter.scale(1 / frame.scale, 1 / frame.scale);
    for (const auto &[tile, rect] : std::as_const(shown)) {
        // A tile can appear more than once when the world repeats. It is looked up in m_sight
        // before it is inserted, so it is requested just once.
        if (!paintTile(painter, QRectF(rect.topLeft() * frame.scale, rect.size() * frame.scale), tile)
            && !m_sight.contains(tile))
            missing << tile;
        m_sight.insert(tile);
    }
    painter.restore();
    want(missing);
}

// Returns true only if the tile itself was there. Substitutes are painted too, but the result is
// then false, so that the real tile is still requested.
bool MapTileLayer::paintTile(QPainter &painter, const QRectF &rect, const MapTile &tile)
{
    if (const QPixmap *pixmap = m_tiles.object(tile)) {
        painter.drawPixmap(rect, *pixmap, pixmap->rect());
        m_covered.insert(tile);
        return true;
    }
    constexpr int mostEnlarged = 6;
    for (int up = 1; up <= std::min(tile.z, mostEnlarged); ++up) {
        // Shifting finds the coarser tile, and the remaining bits find the part of it. Two levels
        // up, column 13 lies in tile 3, and 13 & 3 = 1 selects the second of its four columns,
        // which starts at pixel 64 of 256.
        const QPixmap *coarse = m_tiles.object({tile.z - up, tile.x >> up, tile.y >> up});
        if (!coarse)
            continue;
        const double part = double(coarse->width()) / (1 << up);
        const int last = (1 << up) - 1;
        painter.drawPixmap(rect, *coarse, QRectF((tile.x & last) * part, (tile.y & last) * part, part, part));
        m_covered.insert(tile);
        break;
    }
    // Finer tiles go over the enlarged one, each in its quarter. They don't make the tile count as
    // covered, because some of the four may be missing.
    for (int i = 0; i < 4; ++i) {
        const QPointF half(i % 2 * rect.width() / 2, i / 2 * rect.height() / 2);
        if (const QPixmap *fine = m_tiles.object({tile.z + 1, 2 * tile.x + i % 2, 2 * tile.y + i / 2}))
            painter.drawPixmap(QRectF(rect.topLeft() + half, rect.size() / 2), *fine, fine->rect());
    }
    return false;
}
