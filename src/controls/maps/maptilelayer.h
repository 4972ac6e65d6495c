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
    double scale = 1; // pixels per point

    double worldWidth() const; // in points
    // The position in the copy of the world that contains the middle.
    QPointF pointOf(const QPointF &worldPoint) const;
    QPointF worldPointAt(const QPointF &point) const;
};

// The tiles of one kind that a map shows. The most recent ones stay in memory. If a tile is missing, an
// enlarged part of a coarser tile or several finer tiles are shown instead.
class MapTileLayer : public QObject {
    Q_OBJECT

public:
    explicit MapTileLayer(int finest);

    void paint(QPainter &painter, const MapFrame &frame, double pixelsOfTile);
    // True if no tile would have to be enlarged.
    bool hasAll(const MapFrame &frame, double pixelsOfTile) const;
    // True if nothing behind this layer would be visible.
    bool hidesAll(const MapFrame &frame, double pixelsOfTile) const;
    bool coversAny() const { return !m_covered.isEmpty(); }
    bool coversAll() const { return m_covered.size() == m_sight.size(); }
    bool covers(const QPointF &worldPoint) const; // true if the last painting covered this point

Q_SIGNALS:
    void changed();

protected:
    // Gets the visible tiles that are missing, starting at the center. Others are no longer wanted.
    virtual void want(const QList<MapTile> &missing) = 0;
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
    QSet<MapTile> m_sight, m_covered; // tiles that were visible or painted at the last painting
    const int m_finest;
    int m_z = 0;
};
