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
    : m_tiles(128 << 10) // kilobytes
    , m_finest(finest)
{
}

void MapTileLayer::add(const MapTile &tile, const QImage &image)
{
    m_tiles.insert(
        tile, new QPixmap(QPixmap::fromImage(image)), std::max<qsizetype>(image.sizeInBytes() >> 10, 1));
    Q_EMIT changed();
}

void MapTileLayer::clear()
{
    m_tiles.clear();
    m_covered.clear();
    Q_EMIT changed();
}

bool MapTileLayer::covers(const QPointF &worldPoint) const
{
    const double tiles = std::exp2(m_z);
    return m_covered.contains({m_z, int(worldPoint.x() * tiles), int(worldPoint.y() * tiles)});
}

bool MapTileLayer::paint(QPainter &painter, const MapFrame &frame, double pixelsOfTile)
{
    m_z = std::clamp(qRound(frame.zoom + std::log2(mapTileSide * frame.scale / pixelsOfTile)), 0, m_finest);
    m_covered.clear();
    const int tiles = 1 << m_z;
    const QPointF first = frame.worldPointAt({0, 0}) * tiles;
    const QPointF last = frame.worldPointAt({frame.size.width(), frame.size.height()}) * tiles;
    const auto edge = [&](double point) { return std::round(point * frame.scale) / frame.scale; }; // no seams
    QList<std::pair<double, MapTile>> missing;
    for (int y = std::max(0, int(std::floor(first.y()))); y < std::min<double>(tiles, last.y()); ++y) {
        for (int x = int(std::floor(first.x())); x < last.x(); ++x) {
            const QPointF from = frame.pointOf(QPointF(x, y) / tiles);
            const QPointF to = frame.pointOf(QPointF(x + 1, y + 1) / tiles);
            const QRectF rect(QPointF(edge(from.x()), edge(from.y())), QPointF(edge(to.x()), edge(to.y())));
            const MapTile tile{m_z, ((x % tiles) + tiles) % tiles, y};
            if (!paintTile(painter, rect, tile)) {
                const QPointF away = rect.center() - QPointF(frame.size.width(), frame.size.height()) / 2;
                missing.append({std::hypot(away.x(), away.y()), tile});
            }
        }
    }
    std::ranges::stable_sort(missing, {}, &std::pair<double, MapTile>::first);
    QList<MapTile> wanted;
    for (const auto &[distance, tile] : std::as_const(missing)) {
        if (!wanted.contains(tile))
            wanted << tile;
    }
    want(wanted);
    return wanted.isEmpty();
}

bool MapTileLayer::paintTile(QPainter &painter, const QRectF &rect, const MapTile &tile)
{
    if (const QPixmap *pixmap = m_tiles.object(tile)) {
        painter.drawPixmap(rect, *pixmap, pixmap->rect());
        m_covered.insert(tile);
        return true;
    }
    constexpr int mostEnlarged = 6;
    for (int up = 1; up <= std::min(tile.z, mostEnlarged); ++up) {
        const QPixmap *coarse = m_tiles.object({tile.z - up, tile.x >> up, tile.y >> up});
        if (!coarse)
            continue;
        const double part = double(coarse->width()) / (1 << up);
        const int last = (1 << up) - 1;
        painter.drawPixmap(rect, *coarse, QRectF((tile.x & last) * part, (tile.y & last) * part, part, part));
        m_covered.insert(tile);
        break;
    }
    for (int i = 0; i < 4; ++i) {
        const QPointF half(i % 2 * rect.width() / 2, i / 2 * rect.height() / 2);
        if (const QPixmap *fine = m_tiles.object({tile.z + 1, 2 * tile.x + i % 2, 2 * tile.y + i / 2}))
            painter.drawPixmap(QRectF(rect.topLeft() + half, rect.size() / 2), *fine, fine->rect());
    }
    return false;
}
