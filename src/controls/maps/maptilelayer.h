#pragma once

#include "controls/maps/mapprojection.h"

#include <QCache>
#include <QObject>
#include <QPixmap>
#include <QSet>
#include <QSizeF>

class QPainter;

// The part of the world that a view shows.
struct MapFrame {
    QPointF middle = {0.5, 0.5}; // in the world's square
    double zoom = 1; // the world is 2^zoom tiles wide
    QSizeF size;
    double scale = 1; // pixels in a point

    double worldWidth() const; // in points
    QPointF pointOf(const QPointF &worldPoint) const; // of the copy of the world in which the middle lies
    QPointF worldPointAt(const QPointF &point) const;
};

// The tiles of one kind that a map shows, of which the latest stay in memory. Where one is missing, an
// enlarged coarser one and finer ones stand in.
class MapTileLayer : public QObject {
    Q_OBJECT

public:
    explicit MapTileLayer(int finest);

    void paint(QPainter &painter, const MapFrame &frame, double pixelsOfTile);
    bool hasAll(const MapFrame &frame, double pixelsOfTile) const; // it would paint nothing enlarged
    bool hidesAll(const MapFrame &frame, double pixelsOfTile) const; // nothing behind it would show
    bool coversAny() const { return !m_covered.isEmpty(); }
    bool coversAll() const { return m_covered.size() == m_sight.size(); }
    bool covers(const QPointF &worldPoint) const; // something was painted there the last time

Q_SIGNALS:
    void changed();

protected:
    virtual void want(
        const QList<MapTile> &missing) = 0; // in sight, from the middle outwards; nothing else is
    bool isInSight(const MapTile &tile) const { return m_sight.contains(tile); }
    void add(const MapTile &tile, const QImage &image);
    void clear();

private:
    struct Cell {
        MapTile tile;
        QRectF rect;
    };
    QList<Cell> cells(const MapFrame &frame, double pixelsOfTile) const;
    bool paintTile(QPainter &painter, const QRectF &rect, const MapTile &tile);

    QCache<MapTile, QPixmap> m_tiles;
    QSet<MapTile> m_sight, m_covered; // by the last painting
    const int m_finest;
    int m_z = 0;
};
