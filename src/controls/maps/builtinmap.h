#pragma once

#include "controls/maps/mapprojection.h"

#include <QImage>
#include <QPolygonF>
#include <QRectF>
#include <memory>
#include <mutex>
#include <vector>

class QPainter;

enum class MapLook {
    Light,
    Dark,
    Satellite, // only the photo
    Borders, // only borders, to draw over a photo
};

// A map of the whole world that needs no network. It uses the shapes, towns and satellite photo of the
// package marble-qt-data. It never changes after it was read, so any thread can draw its tiles.
class BuiltInMap {
public:
    struct Town {
        QString name;
        QPointF place; // in the world's square
        qint64 population = 0;
    };

    // This takes a moment. If a file is missing, its layer is empty; if it's damaged, the layer ends at the
    // damage.
    static std::shared_ptr<const BuiltInMap> read(const QString &folder);
    static QString installedFolder(); // null if the package isn't installed

    bool isEmpty() const { return m_layers.empty(); } // if true, tiles only show a grid
    const std::vector<Town> &towns() const { return m_towns; } // largest first
    QImage tile(const MapTile &tile, MapLook look, double scale) const;

private:
    struct Shape {
        QPolygonF points; // in the world's square
        QRectF bounds;
    };
    struct Layer {
        int kind = 0;
        std::vector<Shape> shapes;
    };

    static std::vector<Shape> readShapes(const QString &path);
    static std::vector<Town> readTowns(const QString &path);
    QImage photo() const;
    void paintShapes(QPainter &painter, const MapTile &tile, MapLook look, double scale) const;

    std::vector<Layer> m_layers;
    std::vector<Town> m_towns;
    QString m_photoPath;
    mutable std::once_flag m_photoIsRead; // the photo is read when first needed, since few people look at it
    mutable QImage m_photo;
};
